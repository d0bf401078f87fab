// Every built-in file can be read, and each field, function, picture and text that it names exists: a misspelt one
// would otherwise only show when a player opens that screen.
#include <gtest/gtest.h>

#include <filesystem>

#include "base/data/json.h"
#include "base/io/files.h"
#include "base/text/text.h"
#include "engine/scene/faults.h"
#include "engine/ui/picture.h"
#include "engine/ui/sprite_asset.h"
#include "engine/ui/theme.h"
#include "game/entry/entry_types.h"
#include "game/ui/binding/binder.h"
#include "game/ui/binding/state_binders.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/widgets/tooltip.h"
#include "tests/kit/scene/stage.h"

namespace {

using game::BoundKind;
using game::UIBinderBase;

// Walks up the parents first and then adds names on the way back, so the root stands first: an
// object "Icon" inside "Buy" inside "Shop" gives "Shop/Buy/Icon". The failure messages use it to
// point at one widget in a large template.
std::string pathOf(const engine::SceneObject& object) {
  return object.parent() ? pathOf(*object.parent()) + "/" + object.name() : object.name();
}

// What a widget names can be read, or called without arguments.
void checkBoundNames(const std::string& file, const UIBinderBase& binder) {
  // A view model set on the binder itself goes before the one that is looked up from its object.
  const game::ViewModelBase* host =
      binder.hostViewModel ? binder.hostViewModel.get() : UIBinderBase::HostOf(binder.object());
  if (!host) return;  // a piece that is used inside other screens
  const base::Record* record = host->type().record;
  // EachBoundName wants an address that is not const, hence the cast. The callback below only
  // reads what it is given.
  game::EachBoundName(*binder.type().record, binder.type().recordAddress(const_cast<UIBinderBase&>(binder)),
                      [&](BoundKind kind, const std::string& name) {
                        // An empty name counts as not bound and passes. With a name but without a
                        // record for the host's type, there is no member, and the check fails.
                        const base::Record::Member* member = record && !name.empty() ? record->find(name) : nullptr;
                        // A name that is called needs a function whose entry has no type, since
                        // the binder has no argument to hand over. The other kinds need a member
                        // that can be read.
                        const bool fits = name.empty() || (member && (kind == BoundKind::Called
                                                                          ? member->entry->call && !member->entry->type
                                                                          : member->entry->read != nullptr));
                        EXPECT_TRUE(fits) << file << ": " << pathOf(binder.object()) << " binds \"" << name
                                          << "\", which " << host->type().name << " lacks";
                      });
}

// A text is either plain words or a record with the words under "text"; anything else counts as
// empty. "{who} has {count}" gives "who" and "count". Other wordings under "forms" are not looked
// at.
std::vector<std::string> placeholdersOf(const base::Value& text) {
  const std::string words(text.isText() ? text.asText() : text["text"].isText() ? text["text"].asText() : "");
  std::vector<std::string> names;
  for (size_t from = 0; (from = words.find('{', from)) != std::string::npos; ++from)
    names.push_back(words.substr(from + 1, words.find('}', from) - from - 1));
  return names;
}

// Names of sounds stand under keys such as "sound", "soundIds" or "_paintSwapSound".
void checkSounds(const base::Value& value, const std::string& file, const base::Value& sounds, bool isSound = false) {
  // An empty sound name passes, as a template may leave a sound out.
  EXPECT_TRUE(!isSound || !value.isText() || value.asText().empty() || sounds.find(value.asText()))
      << file << ": there is no sound " << base::writeJson(value);
  // Items of a list inherit the flag, so both names in "soundIds": ["a", "b"] are looked up.
  if (value.isList())
    for (const base::Value& item : value.asList()) checkSounds(item, file, sounds, isSound);
  // In a map each key decides anew, whatever the map itself stood under. Keys are lowered first,
  // so that "_paintSwapSound" counts as well as "sound".
  if (value.isMap())
    for (const auto& [key, item] : value.asMap())
      checkSounds(item, file, sounds, base::lowerInvariant(key.view()).find("sound") != std::string::npos);
}

// Goes through the built-in paths twice over: the authored source is checked for its sounds, and
// the loaded object for what its widgets bind, show and say.
TEST(Templates, CanAllBeReadAndBindWhatThereIs) {
  // The link leads to the running test program. Taking off the file name and then its folder
  // leaves the build folder, so the content is found wherever the test is started.
  const std::string build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  kit::Stage stage;
  // Faults that the engine would otherwise just report while it loads something become failures of
  // this test.
  engine::sendFaultsTo({[](const std::string& text, std::exception_ptr) { ADD_FAILURE() << text; }});
  game::RegisterGameTypes();
  for (const char* folder : {"built-in", "clips", "painted"})
    stage.app->assets().addFolder(build + "/content/" + folder);
  engine::Theme::use("ui/theme");
  // These paths are relative, unlike the build folder above: the sources are read from the working
  // directory, which has to be the root of the project.
  const auto read = [](const std::string& file) { return base::parseAuthoredJson(base::readText(file), file); };
  const base::Value texts = read("content/text/en_US.json"), sounds = read("content/records/sounds.json");
  int count = 0;
  for (const std::string& path : stage.app->assets().builtInPaths()) {
    // The try stands inside the loop, so a file that cannot be read is noted and the ones after it
    // are still checked.
    try {
      const std::string source = "content/templates/" + path + ".json";
      // Some built-in paths may have no template source of that name; they skip the sounds but are
      // loaded like the others.
      if (base::fileExists(source)) checkSounds(read(source), source, sounds);
      const auto asset = engine::load<engine::Asset>(path);
      EXPECT_TRUE(asset) << path;
      ++count;
      const auto original = engine::load<engine::SceneObject>(path);
      // An asset that is no scene object has no widgets, so loading it was its whole check.
      if (!original) continue;
      original->each<UIBinderBase>([&](UIBinderBase& binder) { checkBoundNames(path, binder); }, engine::Search::All);
      original->each<engine::Picture>(
          [&](engine::Picture& picture) {
            const std::string& name = picture.sprite;
            // A picture may have no sprite yet, so an empty name passes.
            EXPECT_TRUE(name.empty() || engine::load<engine::SpriteAsset>(name))
                << path << ": " << pathOf(picture.object()) << " shows \"" << name << "\", which does not exist";
          },
          engine::Search::All);
      // Looks the key up in the English texts; an empty key passes. The label is given only where
      // its replacements can be compared with the placeholders of the text.
      const auto checkText = [&](const engine::Component& component, const std::string& package, const std::string& key,
                                 const game::UILocLabelBinder* label = nullptr) {
        EXPECT_TRUE(key.empty() || !texts[package][key].isNull())
            << path << ": " << pathOf(component.object()) << " shows the text \"" << key << "\" of " << package
            << ", which does not exist";
        // For "Hello {who}" one of the label's replacements must have the key "who". Replacements
        // that the text does not use are no failure.
        for (const std::string& name : label ? placeholdersOf(texts[package][key]) : std::vector<std::string>()) {
          EXPECT_TRUE(std::ranges::any_of(
              label->bindProperties, [&](const game::LocReplacement& value) { return value.replacementKey == name; }))
              << path << ": " << pathOf(component.object()) << " has no value for {" << name << "} in the text \""
              << key << "\"";
        }
      };
      original->each<game::UILocLabelBinder>(
          [&](game::UILocLabelBinder& label) { checkText(label, label.locPackage, label.locKey, &label); },
          engine::Search::All);
      original->each<game::UILocKeySwitchBinder>(
          [&](game::UILocKeySwitchBinder& states) {
            // The switch hands its keys to its target label, so the package and the replacements
            // of that label count. Without a target the package is "Dialogs", and placeholders are
            // not compared.
            for (const auto& text : states.locKeys)
              checkText(states, states.target ? states.target->locPackage : "Dialogs", text.locKeyString,
                        states.target ? &*states.target : nullptr);
          },
          engine::Search::All);
      original->each<game::TooltipButton>(
          [&](game::TooltipButton& button) {
            for (const std::string& key : {button.headerKey, button.locKey}) checkText(button, "Dialogs", key);
          },
          engine::Search::All);
    } catch (const base::Error& error) {
      // The error names the copy in the build folder; the message is turned back to the source,
      // which is the file to edit.
      ADD_FAILURE() << base::replaceAll(error.message(), build + "/content/built-in/", "content/templates/");
    }
  }
  // Without a single path the loop would check nothing and the test would still pass.
  EXPECT_GT(count, 0);
}

}  // namespace
