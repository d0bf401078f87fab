// Which player tries which variant of an experiment. A variant is drawn from the player's number, so he keeps it, and
// device and game server are told the same.
#pragma once

#include "backend/front/service.h"

namespace backend {

class Experiments : public Service {
 public:
  // {"dearRoads":{"variants":["A","B"]},"shop":{"variants":["old","new"],"variables":{"new":{"colour":"red"}}}}
  explicit Experiments(Backend& backend);

  // The variants of all experiments, as definitions take them; none when there are no experiments.
  base::OptText VariantsOf(const std::string& player) const;

 private:
  Reply assign(const Call& call) const;
  Reply log(const Call& call);
  std::string variantOf(const std::string& player, std::string_view experiment) const;  // empty: there is none
  static std::string payloadFor(const std::string& player, std::string_view experiment);

  Backend& backend_;
  base::Value experiments_;
};

}  // namespace backend
