/*
 * Writes small asset files, bundles and scenes into a temporary folder and checks what the loader
 * makes of them. The component and asset types at the top exist to have one field of each kind a
 * file can hold; their Fields lists connect the names in the text with the members. Tests in
 * folders write files, mount the folder and load by path without an ending; bundles and scenes
 * load in the background and need frames to arrive. Faults that don't stop a load collect in
 * `warnings`, while the others are thrown as BadFormat.
 */
#include "engine/scene/assets.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/data/hold.h"
#include "base/data/per_run.h"
#include "base/io/files.h"
#include "base/tasks/pool.h"
#include "engine/scene/asset_file.h"
#include "engine/scene/faults.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

enum class Mood { Calm, Busy };

// A plain struct inside a list: it shows that references to nodes are also filled in below the
// level of a component's own fields.
struct Tap {
  Ref<SceneObject> node;
  std::string call;
};

class Goal : public Asset {
 public:
  int weight = 0;
};
class Brain : public Asset {
 public:
  // An entry may be written out in place or name another file; both end up as the same kind of
  // reference.
  std::vector<Ref<Goal>> goals;
  base::OrderedMap<std::string, double> costs;
};

// Its title also serves the tests as a label that tells which file had the last word on a panel.
class Panel : public Component {
 public:
  float seconds = 1;
  // The narrow type lets 200 be refused, since 127 is the most it holds.
  int8_t small = 0;
  Mood mood = Mood::Calm;
  glm::vec3 offset{0};
  // Can point to a node of the same file or to another file, and gets the Panel found there.
  Ref<Panel> next;
  Ref<Brain> brain;
  std::vector<Tap> taps;
  std::optional<std::string> title;
  // Stores twice the value, so that a 1 in `doubled` proves that a volume of 0.5 went through the
  // setter.
  void setVolume(double volume) { doubled = volume * 2; }
  double volume() const { return doubled / 2; }
  double doubled = 0;
};

class Shade : public Component {};

}  // namespace
}  // namespace engine

template <>
struct base::Names<engine::Mood> {
  static constexpr EnumName list[] = {{"Calm", engine::Mood::Calm}, {"Busy", engine::Mood::Busy}};
};
template <>
struct base::Fields<engine::Tap> {
  static constexpr Entry list[] = {field<&engine::Tap::node>("node"), field<&engine::Tap::call>("call")};
};
template <>
struct base::Fields<engine::Goal> {
  static constexpr Entry list[] = {field<&engine::Goal::weight>("weight")};
};
template <>
struct base::Fields<engine::Brain> {
  static constexpr Entry list[] = {field<&engine::Brain::goals>("goals"), field<&engine::Brain::costs>("costs")};
};
template <>
struct base::Fields<engine::Shade> {
  // A class without fields needs an empty span, because C++ has no arrays of length zero.
  static constexpr std::span<const Entry> list{};
};
template <>
struct base::Fields<engine::Panel> {
  // `volume` has a getter and a setter; `loudness` uses the same getter alone, so a file that sets
  // it is refused.
  static constexpr Entry list[] = {field<&engine::Panel::seconds>("seconds"),
                                   field<&engine::Panel::small>("small"),
                                   field<&engine::Panel::mood>("mood"),
                                   field<&engine::Panel::offset>("offset"),
                                   field<&engine::Panel::next>("next"),
                                   field<&engine::Panel::brain>("brain"),
                                   field<&engine::Panel::taps>("taps"),
                                   field<&engine::Panel::title>("title"),
                                   prop<&engine::Panel::volume, &engine::Panel::setVolume>("volume"),
                                   prop<&engine::Panel::volume>("loudness")};
};

namespace engine {
namespace {

class AssetFiles : public testing::Test {
 protected:
  AssetFiles() {
    registerComponent<Panel>();
    registerComponent<Shade>();
    registerAsset<Goal>();
    registerAsset<Brain>();
    // Keeps reports for the tests to count. The function holds this fixture, which is why the
    // destructor takes it back before the members go.
    sendFaultsTo({[this](const std::string& text, std::exception_ptr) { warnings.push_back(text); }});
  }
  ~AssetFiles() override { sendFaultsTo({}); }

  void writeAsset(const std::string& file, const std::string& text) {
    // Paths such as "data/brain.json" need their folder made before the file can be written.
    base::makeFolder(folder.file(std::string(base::folderOf(file))));
    base::writeFile(folder.file(file), text);
  }
  // Called after the files are written, and once more after each restart of the stage.
  void mountFolder() { stage.app->assets().addFolder(folder.path()); }

  base::TempFolder folder;
  std::vector<std::string> warnings;
  kit::Stage stage;
};

TEST_F(AssetFiles, BecomeObjectsThatPointIntoTheirCopy) {
  writeAsset(
      "data/brain.json",
      R"({"type": "Brain", "costs": {"walk": 1.5}, "goals": [{"type": "Goal", "weight": 3}, {"asset": "data/rest"}]})");
  writeAsset("data/rest.json", R"({"type": "Goal", "weight": 1})");
  writeAsset(
      "ui/button.json",
      R"({"components": [{"type": "Shade"}, {"type": "Panel", "seconds": 2, "title": "Plain"}, {"type": "Panel"}],
            "children": [{"name": "Label"}]})");
  writeAsset("ui/screen.json", R"({
    // designers may explain themselves
    "layer": "Interface",
    "components": [{"type": "Panel", "mood": "Busy", "offset": [1, 2, 3], "next": {"node": 7}, "brain": {"asset": "data/brain"},
                    "taps": [{"node": {"node": "Ok/Label"}, "call": "Close"}], "volume": 0.5}],
    "children": [{"id": 7, "name": "Ok", "use": "ui/button", "active": false, "position": [0, 5, 0],
                  "components": [{"type": "Panel", "title": "Ok"}, {"type": "Panel", "title": "Second"}],
                  "children": [{"at": "Label", "scale": [2, 2, 2]}]}]})");
  mountFolder();
  // Asking for a component gives the one on the root of the file's tree; the next line shows that
  // it belongs to the very object that is loaded under this path.
  const Ref<Panel> original = load<Panel>("ui/screen");
  ASSERT_TRUE(original);
  EXPECT_EQ(load<SceneObject>("ui/screen").get(), &original->object());
  // A file of another kind gives an empty reference just as a missing one does, and neither leaves
  // a warning.
  EXPECT_FALSE(load<Brain>("ui/screen"));
  EXPECT_FALSE(load<SceneObject>("ui/none"));

  // The references checked below must lead to nodes of this copy and no longer to those of the
  // loaded original.
  SceneObject& instance = copy(original->object());
  const Panel& panel = *instance.get<Panel>();
  const SceneObject& ok = *instance.find("Ok");
  EXPECT_EQ(panel.mood, Mood::Busy);
  EXPECT_EQ(panel.offset, glm::vec3(1, 2, 3));
  EXPECT_EQ(panel.doubled, 1);
  EXPECT_EQ(panel.next.get(), ok.get<Panel>());
  EXPECT_EQ(panel.taps.at(0).node.get(), ok.find("Label"));
  // 3 comes from the goal written in place and 1 from the one in data/rest.json.
  EXPECT_EQ(panel.brain->goals.at(0)->weight + panel.brain->goals.at(1)->weight, 4);
  EXPECT_EQ(ok.get<Panel>()->seconds, 2) << "the value of the template that it uses";
  EXPECT_EQ(ok.get<Panel>()->title, "Ok");
  // Components are matched by type and order: the two Panels in the file change the template's
  // first and second Panel, and Shade stays as it is, which makes three.
  EXPECT_EQ(ok.components().size(), 3u) << "each of its components was changed, and none added";
  EXPECT_FALSE(ok.activeSelf());
  // The layer is written only on the root of the screen and reaches a label two levels down that
  // comes from a template.
  EXPECT_EQ(ok.find("Label")->layer(), 5);
  // "at" picks a child that the template already has, where "name" would describe a new one.
  EXPECT_EQ(ok.find("Label")->transform().localScale().x, 2);
  EXPECT_TRUE(warnings.empty());
}

TEST_F(AssetFiles, AreRefusedWithPlaceAndCause) {
  // Each case pairs a file with the part of the message that tells an author where to look: the
  // path to the value, and what is wrong with it.
  const struct {
    const char *text, *expected;
  } cases[] = {
      {R"({"components": [{"type": "Panle"}]})", "components[0]: unknown type \"Panle\""},
      {R"({"components": [{"type": "Panel", "second": 1}]})", "Panel.second: unknown field of Panel"},
      {R"({"components": [{"type": "Panel", "seconds": "1"}]})", "Panel.seconds: expected a number, found text"},
      {R"({"components": [{"type": "Panel", "small": 200}]})", "Panel.small: 200 does not fit"},
      {R"({"components": [{"type": "Panel", "mood": "Angry"}]})", "\"Angry\" is not a Mood"},
      {R"({"components": [{"type": "Panel", "offset": [1, "2", 3]}]})", "Panel.offset[1]: expected a number"},
      {R"({"components": [{"type": "Panel", "next": {"node": 3}}]})", "Panel.next: there is no such node"},
      {R"({"components": [{"type": "Panel", "loudness": 1}]})", "can only be read"},
      {R"({"children": [{"id": 1}, {"id": 1}]})", "children[1].id: a second node"},
      {R"({"childs": []})", "childs: unknown field"},
      {R"({"children": [{"use": "bad"}]})", "children[0]: a template cannot use itself"},
      {R"({"use": "none"})", "the template \"none\" is missing"},
      {R"({"type": "Goal", "weight": 1.5})", "weight: expected a whole number, found double"},
      {R"({"name": "cut off", "chil)", "bad.json"},
      {"{} /* endless", "a comment without end"},
      {"", "bad.json"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.text);
    writeAsset("bad.json", test.text);
    // All cases use the same file name, so the stage starts afresh and can't answer with what it
    // found for the case before.
    stage.restart();
    mountFolder();
    for (int attempt = 0; attempt < 2; ++attempt) {  // nothing half-built is kept
      try {
        load<SceneObject>("bad");
        ADD_FAILURE() << "an invalid file was accepted";
      } catch (const base::BadFormat& error) {
        EXPECT_THAT(error.message(), testing::HasSubstr("bad.json"));
        EXPECT_THAT(error.message(), testing::HasSubstr(test.expected));
      }
    }
  }
  std::string deep = "{}";
  // Wraps the text in 200 levels of children. Such depth has to end in an ordinary error, not in
  // an overflow of the stack.
  for (int i = 0; i < 200; ++i) deep = R"({"children": [)" + deep + "]}";
  writeAsset("deep.json", deep);
  mountFolder();
  EXPECT_THROW(load<SceneObject>("deep"), base::BadFormat);
}

TEST_F(AssetFiles, CannotAskForBillionsOfObjects) {
  writeAsset("part0.json", "{}");
  // Each file has ten children that use the file before it. part3 makes 1 + 10 + 100 + 1000 = 1111
  // nodes; part9 would make over a billion from ten tiny files, so the refusal has to come before
  // they are built.
  for (int i = 1; i < 10; ++i) {
    const std::string part = R"({"use": "part)" + std::to_string(i - 1) + "\"}";
    std::string parts = part;
    for (int count = 1; count < 10; ++count) parts += ", " + part;
    writeAsset("part" + std::to_string(i) + ".json", R"({"children": [)" + parts + "]}");
  }
  mountFolder();
  EXPECT_TRUE(load<SceneObject>("part3"));
  EXPECT_THROW(load<SceneObject>("part9"), base::BadFormat);
}

TEST_F(AssetFiles, MayReferToEachOtherInARing) {
  // The frame of every page has a button to the first page, which uses that frame itself.
  writeAsset("frame.json",
             R"({"components": [{"type": "Panel", "next": {"asset": "first"}, "seconds": 4, "title": "Frame"}]})");
  writeAsset("first.json", R"({"use": "frame", "components": [{"type": "Panel", "title": "First"}],
                          "children": [{"name": "Inner", "use": "second"}]})");
  writeAsset(
      "second.json",
      R"({"children": [{"name": "Body", "use": "frame"}], "components": [{"type": "Panel", "next": {"asset": "first"}}]})");
  // Each file gets its turn to be loaded first, because that decides which of the others is met
  // while it is only half read.
  for (const char* begin : {"frame", "first", "second"}) {
    SCOPED_TRACE(begin);
    stage.restart();
    mountFolder();
    ASSERT_TRUE(load<Panel>(begin));
    const Ref<Panel> frame = load<Panel>("frame"), first = load<Panel>("first"), second = load<Panel>("second");
    EXPECT_EQ(frame->next, first);
    // The link comes from the frame, which `first` uses, and so leads from `first` back to itself.
    EXPECT_EQ(first->next, first);
    EXPECT_EQ(first->seconds, 4);
    EXPECT_EQ(first->title, "First");
    EXPECT_EQ(second->next, first);
    // One body is reached directly and one through the template inside another template; neither
    // may pick up the title that `first` sets for itself.
    for (const Panel* body :
         {&*second->object().find("Body")->get<Panel>(), &*first->object().find("Inner/Body")->get<Panel>()}) {
      EXPECT_EQ(body->title, "Frame");
      EXPECT_EQ(body->next, first);
    }
  }
  // The front is read only if the check fails, and then the list has at least one entry.
  EXPECT_TRUE(warnings.empty()) << warnings.front();
}

TEST_F(AssetFiles, MissingFilesAreNamedAndLeftOut) {
  writeAsset("panel.json", R"({"components": [{"type": "Panel", "brain": {"asset": "data/gone"}}]})");
  mountFolder();
  // The panel itself still loads; only the reference stays empty.
  EXPECT_FALSE(load<Panel>("panel")->brain);
  ASSERT_EQ(warnings.size(), 1u);
  EXPECT_THAT(warnings[0], testing::HasSubstr("\"data/gone\" is missing"));
}

// The game can't start without its first templates, so the release has them twice.
TEST_F(AssetFiles, DamagedFilesHaveASpareCopy) {
  const base::TempFolder spare;
  base::writeFile(folder.file("start.json"), "{\"name\": \"Sta");
  base::writeFile(spare.file("start.json"), "{\"children\": [{\"name\": \"Whole\"}]}");
  mountFolder();
  // The folder that was added first is asked first, so its cut-off file is met before the whole
  // one here.
  stage.app->assets().addFolder(spare.path());
  // The flag is shared by the whole process. The hold turns it off again when the test ends, even
  // if an ASSERT leaves early.
  const base::Hold strict([] { AssetFileReader::toleratesFaults = false; });
  AssetFileReader::toleratesFaults = true;
  const auto start = load<SceneObject>("start");
  ASSERT_TRUE(start);
  EXPECT_TRUE(start->find("Whole"));
}

// Read in every frame while a picture fades in.
TEST_F(AssetFiles, DamagedOnesAreReadAndReportedOnlyOnce) {
  // Static because the reader registered below takes no captures and stays registered after this
  // test has returned.
  static int reads;
  // Starts from 0 again if the test is repeated within one process.
  reads = 0;
  registerAssetFile(".torn", [](const std::string&, std::string) -> std::unique_ptr<Asset> {
    ++reads;
    throw base::BadFormat("cut off");
  });
  writeAsset("picture.torn", "half");
  mountFolder();
  for (int attempt = 0; attempt < 3; ++attempt) EXPECT_FALSE(load<Goal>("picture"));
  // The failure itself has to be remembered, since no asset exists that could be kept.
  EXPECT_EQ(reads, 1);
  EXPECT_EQ(warnings.size(), 1u);
}

// A player may have files from an older or a newer release.
TEST_F(AssetFiles, UnknownNamesAreSkippedAndTheRestIsKept) {
  writeAsset("panel.json",
             R"({"Shine": {}, "components": [{"type": "Glow"}, {"type": "Panel", "depth": 1, "seconds": 4}]})");
  mountFolder();
  const base::Hold strict([] { AssetFileReader::toleratesFaults = false; });
  AssetFileReader::toleratesFaults = true;
  ASSERT_TRUE(load<Panel>("panel"));
  EXPECT_EQ(load<Panel>("panel")->seconds, 4);
  // One each for the field "Shine", the component type "Glow" and the field "depth"; the second
  // load adds none.
  EXPECT_EQ(warnings.size(), 3u);
}

TEST_F(AssetFiles, FilesOfABundleLiveAsLongAsIt) {
  const std::string path = folder.file("city.bundle");
  writeBundle(path, {{"ui/panel.json", R"({"components": [{"type": "Panel", "seconds": 4}]})"},
                     {"goal.json", R"({"type": "Goal", "weight": 9})"}});

  // Opens a bundle and brings the load to its end: the pool does the work, and the frame after it
  // hands over the result. It returns the load and not the bundle, so that a failure can be looked
  // at, too.
  const auto opened = [&](const std::string& file) {
    auto load = stage.app->assets().open(file);
    base::Pool::waitUntilIdle();
    stage.frame();
    EXPECT_TRUE(load->done());
    return load;
  };
  const auto bundle = opened(path)->bundle();
  ASSERT_TRUE(bundle);
  // A file is found by its full path or by its name alone; the name of the bundle is not part of
  // either.
  EXPECT_TRUE(bundle->contains("ui/panel") && bundle->contains("panel") && !bundle->contains("city"));
  Ref<Panel> panel = load<Panel>("panel");
  // Copied before the bundle is closed, and checked again after its originals have been destroyed.
  const Ref<Panel> copied = copy(panel->object()).get<Panel>();
  stage.app->assets().close(bundle, Unload::Keep);
  EXPECT_TRUE(panel);
  EXPECT_EQ(load<Panel>("panel"), panel) << "an asset that was found stays loaded";
  // The goal was not loaded while the bundle was open, so nothing of it was kept.
  EXPECT_FALSE(load<Goal>("goal"));
  // Drops what the cache has found, which leaves the closed bundle's panel without a source.
  stage.app->assets().cache.forget(AssetCache::kTiers);
  EXPECT_FALSE(load<Panel>("panel"));

  const auto reopened = opened(path)->bundle();
  panel = load<Panel>("ui/panel");
  const Ref<Goal> goal = load<Goal>("goal");
  EXPECT_EQ(goal->weight, 9);
  // Destroys the assets that came from the bundle even while references are held; those then read
  // as empty.
  stage.app->assets().close(reopened, Unload::Destroy);
  EXPECT_FALSE(panel || goal);
  EXPECT_EQ(copied->seconds, 4) << "copies stay alive";

  // The next release arrives while the last one is in use: nothing is missing at any time.
  const std::string next = folder.file("next.bundle");
  writeBundle(next, {{"moved/panel.json", R"({"components": [{"type": "Panel", "seconds": 5}]})"}});
  const auto last = opened(path)->bundle();
  // A demoted bundle still answers, but gives way to others: the panel is 4 until the next bundle
  // opens and 5 afterwards.
  stage.app->assets().demote(last);
  EXPECT_EQ(load<Panel>("ui/panel")->seconds, 4);
  // Without this the panel of the old bundle would still be in the cache and could answer again.
  stage.app->assets().cache.forget(AssetCache::kTiers);
  opened(next);
  EXPECT_EQ(load<Panel>("moved/panel")->seconds, 5);
  // The new bundle has no goal, so it still comes from the demoted one.
  EXPECT_TRUE(load<Goal>("goal"));
  stage.app->assets().close(last, Unload::Keep);
  // No bundle has "ui/panel" any more, so the name "panel" alone leads to "moved/panel".
  EXPECT_EQ(load<Panel>("ui/panel")->seconds, 5) << "an old path still finds the panel in its new folder";

  // A bundle that has not changed refers to one that has.
  const std::string plans = folder.file("plans.bundle"), older = folder.file("older.bundle"),
                    newer = folder.file("newer.bundle");
  writeBundle(plans, {{"plan.json", R"({"type": "Brain", "goals": [{"asset": "aim"}]})"}});
  writeBundle(older, {{"aim.json", R"({"type": "Goal", "weight": 1})"}});
  writeBundle(newer, {{"aim.json", R"({"type": "Goal", "weight": 2})"}});
  opened(plans);
  // The plan loads although its goal is in no open bundle yet, and it is kept with the empty
  // place.
  EXPECT_FALSE(load<Brain>("plan")->goals[0]);
  const auto old = opened(older)->bundle();  // brings what was missing
  // The plan has to be read again to pick up its goal, because the kept one still has the gap.
  stage.app->assets().cache.forget(AssetCache::kTiers);
  EXPECT_EQ(load<Brain>("plan")->goals[0]->weight, 1);
  stage.app->assets().demote(old);
  opened(newer);
  stage.app->assets().cache.forget(AssetCache::kTiers);
  // Closed only after the newer one is open, so that there is an aim at every moment of the
  // change.
  stage.app->assets().close(old, Unload::Keep);
  EXPECT_EQ(load<Brain>("plan")->goals[0]->weight, 2);

  // A page without one of its parts gets it, too.
  const base::Hold strict([] { AssetFileReader::toleratesFaults = false; });
  // Lets the page load without the template "sign"; in strict mode a missing template is an error.
  AssetFileReader::toleratesFaults = true;
  const std::string pages = folder.file("pages.bundle"), parts = folder.file("parts.bundle");
  writeBundle(pages, {{"page.json", R"({"children": [{"name": "Sign", "use": "sign"}]})"}});
  writeBundle(parts, {{"sign.json", R"({"components": [{"type": "Panel"}]})"}});
  for (const std::string& file : {pages, parts}) {
    opened(file);
    stage.app->assets().cache.forget(AssetCache::kTiers);
    // In the first round the sign is a bare node without a Panel; in the second, with the parts
    // open, it has one.
    EXPECT_EQ(static_cast<bool>(load<SceneObject>("page")->find("Sign")->get<Panel>()), file == parts);
  }

  std::string bytes = base::readFile(path);
  base::writeFile(path, bytes.substr(0, bytes.size() / 2));
  // A damaged bundle also counts as done, as `opened` checks; it has no bundle and an error that
  // names the file.
  const auto cut = opened(path);
  EXPECT_FALSE(cut->bundle());
  EXPECT_THAT(cut->error(), testing::HasSubstr("city.bundle"));
}

class Entry : public Component {
 public:
  // This order is all that marks the entry object, whose end the scene test expects after that of
  // the others.
  static constexpr int kUpdateOrder = UpdateOrder::Entry;
};
// Holds a subscription, a waiting task and a counted life, so that each thing a component might
// leave behind after its end can be noticed. Its counters are static because they are read when no
// Witness is left.
class Witness : public Component {
 public:
  static inline std::vector<std::string> destroyedNames;
  static inline base::Event<> news;         // lives as long as the process
  static inline base::TaskSource<> answer;  // never comes
  static inline int runningTasks = 0;
  static inline int livingCount = 0;  // without templates
  // Subtracts 0 for a template, on which onCreated never ran, and 1 for the others.
  ~Witness() override { livingCount -= isCounted_; }
  void onCreated() override {
    // Sets the flag first and then adds it as 1, so the destructor takes back exactly what was
    // added.
    livingCount += isCounted_ = true;
    // The function uses `this`, so the subscription is a member and ends with the component.
    newsSubscription_ = news.on([this] { (void)object(); });
    waitFor(life_.ref(), answer.task());
  }
  void onDestroyed() override {
    destroyedNames.push_back(object().name());
    if (object().name() == "Entry") {
      // One is left, the entry's own Witness: the others must have been destructed by now, not
      // only told of their end.
      EXPECT_EQ(livingCount, 1) << "destructors of the others still use the entry object's systems";
    }
  }

 private:
  // Static and given its arguments by value, so the waiting task holds nothing that points into
  // the component.
  static base::Task<> waitFor(base::LifeRef life, base::Task<> answer) {
    // Lives in the coroutine itself, so the count goes down however the task ends, even though the
    // answer never comes.
    struct Counted {
      Counted() { ++runningTasks; }
      ~Counted() { --runningTasks; }
    } const counted;
    auto wait = base::within(life, answer);
    co_await wait;
  }
  bool isCounted_ = false;
  base::Subscription newsSubscription_;
  base::Life life_;
};

}  // namespace
}  // namespace engine

// Witness has no fields either and takes over the empty list.
template <>
struct base::Fields<engine::Witness> : Fields<engine::Shade> {};

namespace engine {
namespace {

TEST_F(AssetFiles, ASceneReplacesTheOldOneCompletely) {
  static base::PerRun<int> perRun;
  registerComponent<Witness>();
  // The list is static and may still have names from an earlier run of the test.
  Witness::destroyedNames.clear();
  writeAsset("scenes/Town.json",
             R"({"children": [{"name": "Street", "components": [{"type": "Witness"}]}, {"name": "Sun"}]})");
  mountFolder();
  // An unknown scene is refused by the call itself, before any frame has run.
  EXPECT_THROW(stage.app->scenes().load("Nowhere"), base::NotFound);
  stage.app->scenes().load("Town");
  stage.frames(2);
  ASSERT_EQ(stage.app->scenes().find("Town").roots().size(), 2u);

  SceneObject& entry = makeObject("Entry");
  entry.add<Entry>();
  entry.add<Witness>();
  // Being persistent doesn't spare the entry object here: it is destroyed by request, and its end
  // must still wait for the others.
  entry.setPersistent(true);
  makeObject("Late").add<Witness>();
  *perRun = 5;
  // The witnesses on Street, Entry and Late each have one.
  EXPECT_EQ(Witness::runningTasks, 3);
  const Ref<SceneObject> street = World::current().find("Street");

  destroy(entry);
  const auto load = stage.app->scenes().load("Town");
  // The request alone changes nothing; the old scene stays whole until the next frame.
  EXPECT_TRUE(World::current().find("Sun"));
  stage.frame();
  EXPECT_EQ(Witness::destroyedNames, std::vector<std::string>({"Street", "Late", "Entry"}))
      << "the other references still point to the entry object";
  // This frame only clears away: the world is empty and the run's values are back at 0 before the
  // new scene is built in the frame after it.
  EXPECT_EQ(World::current().count(), 0u);
  EXPECT_EQ(*perRun, 0);
  EXPECT_TRUE(Witness::news.empty());
  EXPECT_EQ(Witness::runningTasks, 0);
  EXPECT_FALSE(load->done());
  stage.frame();
  EXPECT_TRUE(load->done());
  EXPECT_EQ(World::current().count(), 2u);
  // The new scene has a Street as well, but a reference to the old one must not find it.
  EXPECT_FALSE(street);
  EXPECT_TRUE(World::current().find("Street"));
}

TEST_F(AssetFiles, OfTwoScenesThatReplaceTheWorldOnlyTheLastOneAppears) {
  writeAsset("scenes/Town.json", R"({"children": [{"name": "Street"}]})");
  writeAsset("scenes/Fair.json", R"({"children": [{"name": "Wheel"}]})");
  mountFolder();
  const auto town = stage.app->scenes().load("Town");
  // Requested before any frame has run, so the first load is overtaken while it is still waiting.
  stage.app->scenes().load("Fair");
  stage.frames(3);
  EXPECT_TRUE(town->done()) << "its caller must not wait for ever";
  EXPECT_FALSE(World::current().find("Street"));
  EXPECT_TRUE(World::current().find("Wheel"));
}

// Whatever part of a frame requests both.
TEST_F(AssetFiles, ASecondSceneLoadsTogetherWithTheFirst) {
  writeAsset("scenes/Town.json", R"({"children": [{"name": "Street"}]})");
  writeAsset("scenes/Fair.json", R"({"children": [{"name": "Wheel"}]})");
  mountFolder();
  for (const Phase phase : {Phase::Input, Phase::Update, Phase::Endings, Phase::After}) {
    std::shared_ptr<SceneLoad> fair;
    {
      const base::Subscription subscription = stage.app->at(phase).on([&] {
        // In later rounds this also removes the scenes of the round before.
        stage.app->scenes().load("Town");
        fair = stage.app->scenes().load("Fair", SceneMode::Additive);
      });
      stage.frame();
    }
    stage.frames(3);
    EXPECT_TRUE(fair->done());
    EXPECT_TRUE(World::current().find("Street") && World::current().find("Wheel")) << static_cast<int>(phase);
  }
  World::current().find("Wheel")->setPersistent(true);
  // This time the world is not replaced, and the scenes leave one by one.
  const auto left = stage.app->scenes().unload("Town");
  stage.app->scenes().unload("Fair");
  stage.frames(2);
  EXPECT_TRUE(left->done());
  EXPECT_FALSE(World::current().find("Street"));
  EXPECT_TRUE(World::current().find("Wheel")) << "it outlives its scene";
}

}  // namespace
}  // namespace engine
