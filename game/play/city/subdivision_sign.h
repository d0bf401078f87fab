// The sign of a piece of land that can be opened: it shines from the moment when the city's score is high enough, and
// shrinks away under the counters and buttons, and under what the player has opened.
#pragma once

#include "engine/motion/particles.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/overlay_place.h"

namespace game {

class GameboardModel;
struct ProtoSubdivision;

class SubdivisionSign final : public ViewModelBase {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // the camera has moved by then
  enum class SignState : int32_t { Locked, Unlocked, Newly_Unlocked, Purchase };

  engine::Ref<engine::ParticleSystem> ReadyVFX;
  SignState GetState() const { return state_; }  // "State" in templates
  std::string GetSignText() const;               // "SignText": its price, or that it is for sale
  void Show(SignState state);

  void onStarted() override;
  void onEnabled() override;
  void onLateUpdate() override;

 private:
  enum class Cause : uint8_t { Appearance, Score };
  void updateState(const GameboardModel& board, Cause cause);
  void updateShine();

  const ProtoSubdivision* land_ = nullptr;
  SignState state_ = SignState::Locked;
  float fullScale_ = 1;  // where nothing covers it
  float shownScale_ = 1;
  float shownShare_ = 0;   // share of its size that fits beside other things; a new sign grows from nothing
  float freeSeconds_ = 0;  // for which there has been room
  OverlayPlace overlayPlace_;
};

}  // namespace game

template <>
struct base::Names<game::SubdivisionSign::SignState> {
  using enum game::SubdivisionSign::SignState;
  static constexpr EnumName list[] = {
      {"Locked", Locked}, {"Unlocked", Unlocked}, {"Newly_Unlocked", Newly_Unlocked}, {"Purchase", Purchase}};
};
template <>
struct base::Fields<game::SubdivisionSign> {
  using Base = game::ViewModelBase;
  using T = game::SubdivisionSign;
  static constexpr Entry list[] = {field<&T::ReadyVFX>("ReadyVFX"), prop<&T::GetState>("State"),
                                   prop<&T::GetSignText>("SignText")};
};
