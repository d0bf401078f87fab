/*
 * Compares the save with the current language and the content database, and commits a detached
 * action only where they differ, so running a check again changes nothing. Begin runs both checks
 * at once, then repeats them when their input changes or an event reports that the save was
 * replaced.
 */
#include "game/account/save_upkeep.h"

#include "engine/scene/safely.h"
#include "game/data/save/player_blob.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/change_player_locale.h"
#include "game/transactions/actions/ensure_ftue_flags_set.h"
#include "game/transactions/processor/detached.h"
#include "game/transactions/processor/save_replaced.h"

namespace game {

void SaveUpkeep::Begin() {
  saveLanguage();
  if (const LocalizationPackage* words = Localization())
    subscriptions_ += words->LocaleSelector().LocaleChanged.on(engine::safely([this](const auto&) { saveLanguage(); }));
  grantFlags();
  subscriptions_ += db_.IsLoaded().Changed.on(engine::safely([this] { grantFlags(); }));
  for (base::Event<>* event : SaveReplacedEvents(processor_)) {
    subscriptions_ += event->on(engine::safely([this] {
      saveLanguage();
      grantFlags();
    }));
  }
}

void SaveUpkeep::saveLanguage() {
  const LocalizationPackage* words = Localization();
  if (!words) return;
  const std::string& code = words->LocaleSelector().CurrentLocale()->Code;
  if (processor_.PrimaryPlayerBlob.Locale.Value() != code)
    CommitDetached(&processor_, std::make_shared<ChangePlayerLocale>(code));
}

void SaveUpkeep::grantFlags() {
  // Nothing happens before the database is loaded; the IsLoaded subscription made in Begin then
  // repeats the check.
  if (db_.IsLoaded().Value() && EnsureFTUEFlagsSet::AreFlagsMissing(db_, processor_.PrimaryPlayerBlob))
    CommitDetached(&processor_, std::make_shared<EnsureFTUEFlagsSet>());
}

}  // namespace game
