// The lessons of the tutorial, and their steps.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/data/records/proto_data.h"

namespace game {

enum class ProtoFTUEStartState : int32_t { None, Any, Idle, Build };
enum class ProtoFTUEFeature : int32_t { None };

inline constexpr std::string_view kTutorialSteps[] = {
    "ShowArrow",          "ShowDialog",       "ShowFocusRect",
    "ShowTooltip",        "HideArrow",        "HideDialog",
    "HideFocusRect",      "HideTooltip",      "WaitForDurationSeconds",
    "WaitForLocator",     "LimitInteraction", "PlaySoundAction",
    "StatTrackMilestone", "LogMessage",       "ErrorAction"};

struct ProtoAction {
  std::string actionType;  // one of the steps above, or the id of a macro
  bool skip = false;
  std::string protoId;  // id of the record the step uses (a dialog's object template record, a sound)
  std::string locator;  // name of the scene object the step targets
  int32_t integer = 0;  // value sent with a milestone
  float durationSeconds = 0;
  std::string text;
  std::string milestone;
  std::string header;  // tooltip header text
  std::string body;    // tooltip body text
  ProtoAction Clone() const { return *this; }
};

struct ProtoActionSequenceMacro : ProtoData {
  std::vector<ProtoAction> actions;
};

struct ProtoFTUE : ProtoData {
  std::string spawnsFrom;  // id of the lesson that must be completed first
  ProtoFTUEStartState startState = ProtoFTUEStartState::None;
  int32_t startLevel = 0;
  std::string flag;  // player flag that must be set
  std::string job;   // id of the project that must be unlocked, or of the book that must be open at its first page
  bool notSkippable = false;
  ProtoFTUEFeature feature = ProtoFTUEFeature::None;
  std::vector<ProtoAction> actions;

  bool skipped = false;  // never stored
};

}  // namespace game

CITY_FIELDS(ProtoAction);
CITY_FIELDS_DERIVED(ProtoActionSequenceMacro, ProtoData, 324);
CITY_FIELDS_DERIVED(ProtoFTUE, ProtoData, 325);

template <>
struct base::Names<game::ProtoFTUEStartState> {
  using enum game::ProtoFTUEStartState;
  static constexpr EnumName list[] = {{"None", None}, {"Any", Any}, {"Idle", Idle}, {"Build", Build}};
};
template <>
struct base::Names<game::ProtoFTUEFeature> {
  using enum game::ProtoFTUEFeature;
  static constexpr EnumName list[] = {{"None", None}};
};
