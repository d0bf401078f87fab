/*
 * Shows a short message over the city when saving runs into trouble. Show subscribes to the
 * transaction processor's trouble event; the handler picks a text by the name of the trouble and
 * passes it to say, which fills the toast and sets its end time. onUpdate hides the toast once
 * that time has passed.
 */
#include "game/screens/city_screen.h"

#include "base/tasks/clock.h"
#include "base/text/format.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "engine/ui/card.h"
#include "engine/ui/label.h"
#include "engine/ui/picture.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

namespace {
constexpr double kToastSeconds = 3;

}  // namespace

void CityScreen::Show(ModelRoot& root, const GameTexts& texts) {
  root_ = &root;
  texts_ = &texts;
  following_ += root.TransactionProcessor->InTrouble.on(
      [this](SaveTrouble trouble) { say((*texts_)("SaveTrouble" + base::nameOf(trouble))); });
}

void CityScreen::write(const char* label, const std::string& text) {
  engine::SceneObject* found = object().find(label);
  if (auto* shown = found ? found->get<engine::Label>() : nullptr) shown->setText(text);
}

void CityScreen::say(const std::string& text) {
  engine::SceneObject* toast = object().find("Toast");
  if (!toast) return;
  toast->setActive(true);
  write("Toast/Label", text);
  toastEnds_ = engine::frameTime().realNow + kToastSeconds;
}

void CityScreen::onUpdate() {
  // Zero means that no toast waits to be hidden. A message at 10 s sets the end to 13; another at
  // 12 s moves it to 15, so the newer text gets its full time.
  if (toastEnds_ == 0 || engine::frameTime().realNow < toastEnds_) return;
  toastEnds_ = 0;
  if (engine::SceneObject* toast = object().find("Toast")) toast->setActive(false);
}

void registerScreens() { engine::registerComponent<CityScreen>(); }

}  // namespace game
