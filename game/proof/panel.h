// What the panel over the street shows and changes.
#pragma once

#include "engine/sound/audio_source.h"
#include "game/proof/binding.h"
#include "game/proof/street.h"

namespace game::proof {

// Bound widgets below this object find it as their model and reach its values and functions by the
// names in the field table at the end.
class StreetPanel : public engine::Component, public Model {
 public:
  std::vector<Line> places;      // what the list offers
  // Visit uses the number of the tapped line as an index here, so both lists must keep the same
  // order.
  std::vector<glm::vec3> spots;  // where each of them is
  std::string streetName = "Maple Street";
  engine::Ref<engine::AudioSource> click;

  int64_t coins() const { return coins_; }
  int64_t cars() const { return cars_; }
  int64_t people() const { return 386; }
  std::string clock() const;
  float day() const;  // how much of it has passed
  float traffic() const;
  void setTraffic(float share);
  void Visit(int place);
  void Toggle();  // shows or hides the list

  void onStarted() override;
  void onUpdate() override;

 private:
  // Both are looked up once in onStarted and may be null; the methods that use them check.
  engine::Ref<StreetLife> street_;
  engine::Ref<SwingingCamera> camera_;
  int64_t coins_ = 1284, cars_ = 0;
  // In seconds since the start; the first coins can come after 2.
  double time_ = 0, nextCoin_ = 2;
  // No real minute is -1, so the first update always raises "clock" and "day".
  int minute_ = -1;
};

void registerProofTypes();

}  // namespace game::proof

template <>
struct base::Fields<game::proof::StreetPanel> {
  using P = game::proof::StreetPanel;
  // These names are what widgets carry in their property or tapped field and what panel.cpp
  // raises, so a renamed entry must be changed there too. Only "traffic" has a setter among the
  // computed values, which is what lets a slider write it.
  static constexpr Entry list[] = {field<&P::places>("places"),
                                   field<&P::spots>("spots"),
                                   field<&P::streetName>("streetName"),
                                   field<&P::click>("click"),
                                   prop<&P::coins>("coins"),
                                   prop<&P::cars>("cars"),
                                   prop<&P::people>("people"),
                                   prop<&P::clock>("clock"),
                                   prop<&P::day>("day"),
                                   prop<&P::traffic, &P::setTraffic>("traffic"),
                                   call<&P::Visit>("Visit"),
                                   call<&P::Toggle>("Toggle")};
};
