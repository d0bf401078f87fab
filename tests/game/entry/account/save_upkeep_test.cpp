// What the save takes over from its player and from the latest content.
#include <gtest/gtest.h>

#include "engine/scene/messages.h"
#include "engine/ui/widgets/text_field.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/ensure_ftue_flags_set.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/start/start.h"

namespace game {
namespace {

// The members depend on each other in this order: the device starts the game, root is what it
// returns, and blob is the live save inside it, not a copy.
struct PlayersSave : testing::Test {
  kit::Start device;
  ModelRoot& root = device.play();
  PlayerBlob& blob = root.TransactionProcessor->PrimaryPlayerBlob;
};

TEST_F(PlayersSave, GetsTheLanguageAndMissingFlags) {
  // Waits for the first language to arrive, so that the German one below is a real change.
  device.run([&] { return blob.Locale.Value() == "en_US"; });
  auto& languages = Localization()->LocaleSelector();
  languages.RegisterLocale(std::make_shared<const sdk::localization::Locale>("de_DE"));
  languages.ChangeLocale("de_DE");
  device.run([&] { return blob.Locale.Value() == "de_DE"; });

  // A save from a time when these quests gave less.
  root.TransactionProcessor->Batcher.Clear();
  // Written into the blob directly, so the flags that belong to this quest stay unset. The
  // assertion below makes sure of that before the repair is awaited.
  blob.CompletedQuest.SetValue("Quest020");
  kit::acceptSave(*root.TransactionProcessor);
  ASSERT_TRUE(EnsureFTUEFlagsSet::AreFlagsMissing(*root.ProtoDB, blob));
  // The callback leaves the definitions as they are: loading content is enough to have the flags
  // completed.
  root.ProtoDB->LoadCustom([](ProtoDatabase::DataMap&) { return true; });
  device.run([&] { return !EnsureFTUEFlagsSet::AreFlagsMissing(*root.ProtoDB, blob); });

  // Another save replaces this one.
  ClientTransactionProcessor& processor = *root.TransactionProcessor;
  // Either event alone must lead to the repair, so language and flags are spoiled again before
  // each one is raised.
  for (const base::Event<>* event : {&processor.Owner.Changed, &processor.CityReturned}) {
    processor.Batcher.Clear();
    // Differs from the chosen de_DE, so the wait below can't succeed on the old value.
    blob.Locale.SetValue("fr_FR");
    blob.Flags.Clear();
    kit::acceptSave(processor);
    ASSERT_TRUE(EnsureFTUEFlagsSet::AreFlagsMissing(*root.ProtoDB, blob));
    event->raise();
    device.run(
        [&] { return blob.Locale.Value() == "de_DE" && !EnsureFTUEFlagsSet::AreFlagsMissing(*root.ProtoDB, blob); });
  }
}

TEST_F(PlayersSave, TakesNoReservedName) {
  ShowNameChange();
  engine::TextField* field = nullptr;
  device.run([&] {
    const auto fields = engine::World::current().all<engine::TextField>();
    return !fields.empty() && (field = fields.front());
  });
  const auto submit = [&](const char* name) {
    field->setText(name);
    // Climbs from the field through its parents until an object answers OnSubmit, and ends quietly
    // if none does.
    for (auto* object = &field->object(); object && engine::callByName(object, "OnSubmit") == 0;)
      object = object->parent();
    device.stage.frames(20);
    return PlayerPrefsManager::PreferredName.Value();
  };
  // The spaces must not hide the reserved word, and a refused name leaves the preference empty.
  ASSERT_EQ(submit("A d m i n"), "");  // otherwise the dialog is closed, and the field is gone
  EXPECT_EQ(submit("Ann"), "Ann");
  // The save gets the name later than the preferences do, so this waits instead of comparing at
  // once.
  device.run([&] { return blob.PlayerName.Value() == "Ann"; });
}

}  // namespace
}  // namespace game
