// Asks for a name that neighbours may see, until it is allowed:
//
//   AskForName({.screen = "ParkNameDialog", .currentName = park.name, .accepted = [](const std::string& name) {…}});
//
// For other texts, a screen has its own template, which changes those of `Interface/NameChangeDialog`: "Title", "Body",
// "Hint" and the labels of both buttons.
//
//   {"use": "Interface/NameChangeDialog", "children": [{"at": "Title", "UILocLabelBinder": {"locKey": "Park_Title"}},
//   …]}
#pragma once

#include <functional>
#include <string>

#include "game/transactions/actions/change_name_helper.h"

namespace game {

struct NameQuestion {
  std::string screen;       // the id of its record in content/records/interface.json
  std::string currentName;  // already in the field
  std::function<void(const std::string& name)> accepted;
  std::function<void()> closed = {};  // whether or not a name was accepted
  bool isRequired = false;            // stays open until there is a name: choose a screen without "Close"
  ChangeNameHelper::NameCategory category = ChangeNameHelper::NameCategory::PlayerName;
};
void AskForName(const NameQuestion& question);

}  // namespace game
