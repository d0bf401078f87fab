// Assigns players to the variants of experiments. The variant follows from the player's id, so it never changes, and
// device and game server get the same one.
#pragma once

#include "backend/front/service.h"

namespace backend {

class Experiments : public Service {
 public:
  // The file's format:
  //   {"dearRoads":{"variants":["A","B"]},"shop":{"variants":["old","new"],"variables":{"new":{"colour":"red"}}}}
  explicit Experiments(Backend& backend);

  // The player's variants of all experiments, in the form that definitions take; empty if there are none.
  base::OptText variantsOf(const std::string& player) const;

 private:
  Response assign(const Call& call) const;
  Response log(const Call& call);
  std::string variantOf(const std::string& player, std::string_view experiment) const;  // empty: there is none
  static std::string payloadFor(const std::string& player, std::string_view experiment);

  Backend& backend_;
  base::Value experiments_;
};

}  // namespace backend
