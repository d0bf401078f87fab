// The dark overlay behind open dialogs. They share it: it fades in with the first dialog and out with the last.
#pragma once

#include "base/data/hold.h"
#include "engine/scene/object.h"
#include "game/data/observable/observable.h"
#include "game/data/records/i_proto_database.h"
#include "game/ui/binding/view_model.h"

namespace game {

// The city also loses colour while it is darkened: darkness alone would turn lawns brown.
enum class DesaturationReason { Dialog, Lesson, Diagram };
void DesaturateCity(DesaturationReason reason, float share);

class DialogScrimSystem {
 public:
  enum class State : int32_t { NoDialogs, Dialogs };

  static DialogScrimSystem& Instance();
  static base::Hold GetHandle() { return Instance().holds_.take(); }
  // Almost clears the dark behind an open dialog, to show what arrives at the counters there.
  static base::Hold Lighten() { return Instance().lightHolds_.take(); }

  DialogScrimSystem(engine::SceneObject& host, const IProtoDatabase& db) : host_(host), db_(db) {}
  ~DialogScrimSystem() { fading_.stop(); }

  Observable<State> ScrimState{State::NoDialogs};  // `Dialogs` from the first dialog until the overlay is gone
  Observable<float> ScrimRatio{0};                 // how dark, 0 to 1
  Observable<bool> TakesTouches{false};            // while a dialog is open; the fade out lets them through

 private:
  void updateTarget();
  engine::Routine fade();

  engine::SceneObject& host_;
  const IProtoDatabase& db_;
  float targetOpacity_ = 0;
  double releasedAt_ = 0;
  bool isFading_ = false;
  engine::RoutineRef fading_;
  base::HoldCounter holds_{[this](bool) { updateTarget(); }}, lightHolds_{[this](bool) { updateTarget(); }};
};

// Its view model.
class DialogScrim final : public ViewModelBase {
 public:
  DialogScrimSystem::State GetState() const;
  float GetRatio() const;
  void onStarted() override;
};

}  // namespace game

template <>
struct base::Names<game::DialogScrimSystem::State> {
  using S = game::DialogScrimSystem::State;
  static constexpr EnumName list[] = {{"NoDialogs", S::NoDialogs}, {"Dialogs", S::Dialogs}};
};
BINDABLE(DialogScrim, ViewModelBase, GetState, GetRatio);
