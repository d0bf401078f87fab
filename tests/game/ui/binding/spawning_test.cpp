/*
 * Checks the binders that create, replace and remove pieces of the interface, and those that
 * queue, translate and count. A Shelf on the room answers for the properties they name; most
 * pieces carry a Shelf of their own, whose receivedModels tells with which values it was
 * initialized. A test usually fills in a binder through binder(), which works on a template and
 * returns its copy in the room, then runs frames, changes a field of the shelf and notifies.
 * Templates to spawn from must stay as long as a binder may copy them, so the fixture deletes them
 * at its end.
 */
#include "engine/scene/world.h"
#include "engine/ui/label.h"
#include "engine/ui/layout_groups.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/scroll_view.h"
#include "game/shell/statistics.h"
#include "game/ui/binding/function_binders.h"
#include "game/ui/binding/spawn_binders.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/binding/tween_binders.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/basic_button.h"
#include "tests/kit/screens/screens.h"

namespace game {

class Shelf final : public ViewModelBase {
 public:
  // Texts are appended and not replaced, so a second initialization of the same object shows: a
  // reused row would read "red 1 white 2 ".
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    for (const base::Any& model : models) receivedModels += model.text() + " ";
    ViewModelBase::Initialize(parent, models);
  }
  std::string GetPiece() const { return piece; }
  std::vector<std::string> GetBooks() const { return books; }
  std::optional<int32_t> GetPrice() const { return price; }
  PrefabProvider GetSpecial() const { return special; }
  int32_t GetChosen() const { return chosen; }
  float GetFilled() const { return 1; }
  bool MayAsk() const { return mayAsk; }
  PrefabProvider special;
  int32_t chosen = 10;
  bool mayAsk = false;
  std::string piece = "ui/bar", receivedModels;
  std::vector<std::string> books{"red", "blue", "green"};
  // Empty at first, which holds back the initialization of a piece that is bound to it.
  std::optional<int32_t> price;
};

}  // namespace game
BINDABLE(Shelf, ViewModelBase, GetPiece, GetBooks, GetPrice, GetSpecial, GetChosen, GetFilled, MayAsk);

namespace {

using namespace game;
using engine::Ref;
using engine::SceneObject;

struct Spawning : testing::Test {
  // The body runs while the scene in `shown` still exists, so the templates go before it.
  ~Spawning() override {
    for (SceneObject* original : pieces) engine::World::deleteTemplate(*original);
  }
  // The order matters: the room needs the canvas, and the shelf needs the room.
  kit::Screens shown;
  SceneObject& room = engine::makeObject("Room", shown.canvas);
  Shelf& shelf = room.add<Shelf>();
  std::vector<SceneObject*> pieces;
  void SetUp() override { shelf.Initialize(); }

  // As in templates, everything is set before the binder starts.
  template <class B, class F>
  SceneObject& binder(F&& author) {
    SceneObject& original = engine::World::makeTemplate("Binder");
    original.add<engine::Rect>();
    original.add<engine::Button>();
    author(original.add<B>());
    SceneObject& instance = engine::copy(original, &room);
    engine::World::deleteTemplate(original);
    return instance;
  }
  SceneObject& piece(const char* name) {
    // Kept in `pieces` because binders copy it later, in contrast to the template in binder(),
    // which is deleted at once.
    SceneObject& original = *pieces.emplace_back(&engine::World::makeTemplate(name));
    original.add<engine::Rect>();
    original.add<Shelf>();
    return original;
  }
  void tap(const SceneObject& button) {
    engine::PointerEvent event;
    button.get<engine::Button>()->OnPointerClicked(event);
    shown.stage.frame();
  }
  static std::string childNames(const SceneObject& object) {
    std::string names;
    for (const SceneObject* child : object.children()) {
      // A removed object may still be among the children for a while, and a copy may carry a
      // bracketed addition to its name; without a bracket, find() gives npos and the whole name is
      // taken.
      if (!child->gone()) names += child->name().substr(0, child->name().find('(')) + " ";
    }
    return names;
  }
};

TEST_F(Spawning, WrongModelsAndUnknownNamesAreReported) {
  int32_t number = 7;
  // Missing models give no report, as the list of faults below shows, but a model of the wrong
  // type does. Both leave the number alone.
  EXPECT_FALSE(shelf.ValidateArguments({}, number));
  const base::Any row[] = {2.5};
  EXPECT_FALSE(shelf.ValidateArguments(row, number));
  EXPECT_EQ(number, 7);
  shelf.NotifyPropertyChanged("GetBoosk");
  const auto deaf = shelf.OnProperty("GetBosok", [] {});
  EXPECT_EQ(shown.faults, (std::vector<std::string>{"Shelf.Initialize: WrongType: Expected int, found double.",
                                                    "Shelf.GetBoosk: NotFound: There is no such property.",
                                                    "Shelf.GetBosok: NotFound: There is no such property."}));
  shown.faults.clear();
}

TEST_F(Spawning, ATapBringsAPieceAndTheNextTakesItAway) {
  SceneObject& button = binder<UIPrefabSpawnBinder>([&](UIPrefabSpawnBinder& spawns) {
    spawns.prefabToSpawn = piece("Lamp");
    spawns.spawnEvent = BindEvents::Gesture;
    spawns.BindIsToggle = true;
    // The first model is the fixed number 7, the second the book at index 1, which makes "7 blue
    // ".
    spawns.bindProperties = {{{}, 7}, {{"GetBooks", 1}}};
  });
  shown.stage.frame();
  EXPECT_EQ(childNames(button), "");
  tap(button);
  ASSERT_EQ(childNames(button), "Lamp ");
  EXPECT_EQ(button.children()[0]->get<Shelf>()->receivedModels, "7 blue ");
  tap(button);
  EXPECT_EQ(childNames(button), "");
  // Hiding and showing the button is not a tap, so the toggled piece must not come back by it.
  button.setActive(false);
  button.setActive(true);
  shown.stage.frame();
  EXPECT_EQ(childNames(button), "") << "nobody has tapped it";
}

TEST_F(Spawning, APieceChangesWithItsNameAndComesBackWithItsPlace) {
  SceneObject& spawner = binder<UIPrefabSpawnBinder>([](UIPrefabSpawnBinder& spawns) {
    spawns.bindProperty = {"GetPiece"};
    spawns.spawnEvent = BindEvents::Visible;
    spawns.onlyRespawnOnChange = spawns.destroyOnUnload = true;
  });
  shown.stage.frame();
  ASSERT_EQ(childNames(spawner), "bar ");
  // The reference turns empty when its object is destroyed, so it tells a kept piece from a new
  // one of the same name.
  const Ref<SceneObject> first(spawner.children()[0]);
  shelf.NotifyPropertyChanged("GetPiece");
  EXPECT_TRUE(first) << "the same name must keep the same object";
  shelf.piece = "ui/badge";
  shelf.NotifyPropertyChanged("GetPiece");
  shown.stage.frame();
  EXPECT_EQ(childNames(spawner), "badge ");
  // destroyOnUnload takes the piece away with the visibility, and BindEvents::Visible brings it
  // back under the name that is bound now.
  spawner.setActive(false);
  shown.stage.frame();
  EXPECT_EQ(childNames(spawner), "");
  spawner.setActive(true);
  shown.stage.frame();
  EXPECT_EQ(childNames(spawner), "badge ");
}

TEST_F(Spawning, APieceIsReplacedOnlyIfAnotherIsNamed) {
  const SceneObject& spawner = binder<SimplePrefabSpawnBinder>([](SimplePrefabSpawnBinder& spawns) {
    spawns.PrefabProperty = {"GetPiece"};
    spawns.spawnEvent = BindEvents::Start;
  });
  shown.stage.frame();
  const Ref<SceneObject> first(spawner.children()[0]);
  // The first pass names the piece that is there already and must keep it; the second replaces it,
  // without a frame in between.
  for (const std::string name : {"bar", "badge"}) {
    shelf.piece = "ui/" + name;
    shelf.NotifyPropertyChanged("GetPiece");
    EXPECT_EQ(childNames(spawner), name + " ");
    EXPECT_EQ(first != nullptr, name == "bar");
  }
}

TEST_F(Spawning, APieceWaitsForAllItsValues) {
  const auto spawnWithPrice = [this](SceneObject& prefab) -> SceneObject& {
    SceneObject& spawner = binder<SimplePrefabSpawnBinder>([&](SimplePrefabSpawnBinder& spawns) {
      spawns.prefabToSpawn = prefab;
      spawns.spawnEvent = BindEvents::Start;
      spawns.bindProperties = {{{"GetPrice"}}};
    });
    shown.stage.frame();
    return spawner;
  };
  SceneObject& spawner = spawnWithPrice(piece("Tag"));
  // The piece exists although the price is missing; merely its initialization waits.
  ASSERT_EQ(childNames(spawner), "Tag ");
  const auto& tag = *spawner.children()[0]->get<Shelf>();
  EXPECT_FALSE(tag.IsInitialized());
  shelf.price = 12;
  shelf.NotifyPropertyChanged("GetPrice");
  EXPECT_EQ(tag.receivedModels, "12 ");
  SceneObject& late = spawnWithPrice(piece("Late"));
  ASSERT_EQ(childNames(late), "Late ");
  EXPECT_EQ(late.children()[0]->get<Shelf>()->receivedModels, "12 ") << "all values are there already";

  SceneObject& plainPiece = *pieces.emplace_back(&engine::World::makeTemplate("Plain"));
  SceneObject& other = spawnWithPrice(plainPiece);
  EXPECT_EQ(childNames(other), "Plain ") << "a piece that needs no values";
}

TEST_F(Spawning, AListKeepsWhatStaysInIt) {
  SceneObject& list = binder<UILayoutViewModelBinder>([&](UILayoutViewModelBinder& rows) {
    // This child belongs to the list's own template and must not show up among the rows.
    engine::World::makeTemplate("An example for the designer", &rows.object());
    rows.prefabToSpawn = piece("Book");
    rows.bindProperty = {"GetBooks"};
    rows.reuseObjects = true;
  });
  shown.stage.frame();
  EXPECT_EQ(childNames(list), "Book_01 Book_02 Book_03 ");
  const Ref<SceneObject> green(list.children()[2]);
  // A row gets its value and its position, counted from 1.
  EXPECT_EQ(green->get<Shelf>()->receivedModels, "green 3 ");
  // "green" moves from the third place to the first together with its object, while "white" needs
  // a new one: an object left over from "red" would still have the old text in receivedModels.
  shelf.books = {"green", "white"};
  shelf.NotifyPropertyChanged("GetBooks");
  shown.stage.frame();
  ASSERT_EQ(list.children().size(), 2u);
  EXPECT_EQ(list.children()[0], green.get());
  EXPECT_EQ(list.children()[1]->get<Shelf>()->receivedModels, "white 2 ");
  shelf.books = {"white", "green"};
  shelf.NotifyPropertyChanged("GetBooks");
  shown.stage.frame();
  EXPECT_EQ(list.children()[1], green.get());
}

TEST_F(Spawning, AListLosesNothingThatItsProviderDoesNotKnow) {
  SceneObject& special = piece("Red");
  // An empty reference means that the provider has no piece for this book; the list then falls
  // back on prefabToSpawn.
  shelf.special = [&special](const base::Any& book) {
    return book.text() == "red" ? Ref<SceneObject>(special) : Ref<SceneObject>();
  };
  SceneObject& usualBook = piece("Book");
  // The piece from the provider has neither this scale nor this turn; it has to take them over
  // from the usual one.
  usualBook.transform().setLocalScale(glm::vec3(2));
  usualBook.transform().setLocalEuler({0, 0, 90});
  SceneObject& list = binder<UILayoutViewModelBinder>([&](UILayoutViewModelBinder& rows) {
    rows.prefabToSpawn = usualBook;
    rows.bindProperty = {"GetBooks"};
    rows.prefabProviderProperty = {"GetSpecial"};
  });
  shown.stage.frame();
  EXPECT_EQ(childNames(list), "Red_01 Book_02 Book_03 ");
  EXPECT_EQ(list.children()[0]->transform().localScale(), glm::vec3(2)) << "it must have the same scale as the others";
  EXPECT_NEAR(list.children()[0]->transform().localEuler().z, 90, 0.01f);
}

TEST_F(Spawning, AListScrollsToTheRequestedRow) {
  shelf.books = std::vector<std::string>(20, "grey");
  SceneObject& window = engine::makeObject("Window", &room);
  window.add<engine::Rect>().setSizeDelta({100, 300});
  auto& view = window.add<engine::ScrollView>();
  SceneObject& original = engine::World::makeTemplate("Rows");
  pieces.push_back(&original);
  auto& rect = original.add<engine::Rect>();
  rect.setAnchors("wide top");
  auto& lines = original.add<engine::LineLayout>();
  lines.vertical = true;
  original.add<engine::FitSize>();
  auto& rows = original.add<UILayoutViewModelBinder>();
  rows.prefabToSpawn = piece("Book");
  // 20 rows of 100 make 2,000 units in a window of 300, so the list really has to move to centre
  // row 10.
  rows.prefabToSpawn->add<engine::LayoutWish>().least = {100, 100};
  rows.bindProperty = {"GetBooks"};
  rows.isScrollToTargetIndexPosition = true;
  rows.firstScrollToTarget = false;
  rows.targetIndexToScrollProperty = {"GetChosen"};
  SceneObject& list = engine::copy(original, &window);
  view.content = list.need<engine::Rect>();
  const auto middle = [&](size_t row) {
    shown.stage.frames(3);
    // Height of the row's position relative to the window: 0 is the middle.
    return window.transform().toLocal(list.children()[row]->transform().position()).y;
  };
  EXPECT_NEAR(middle(10), 0, 1);
  shelf.chosen = 0;
  // The number of books is still 20, so the list stays at row 10, and row 0 lies ten rows of 100
  // above it, at 1,000.
  shelf.NotifyPropertyChanged("GetBooks");
  EXPECT_NEAR(middle(0), 1000, 1) << "the player may have scrolled, so only a new number of books moves the list";
}

TEST_F(Spawning, ATapOpensAPageOfWords) {
  SceneObject& help = binder<UIDialogSpawnBinder>([](UIDialogSpawnBinder& opens) {
    opens.dialogName = "OfflineDialog";
    opens.spawnEvent = BindEvents::Gesture;
    opens.enabledProperty = {"MayAsk"};
    opens.OnlyOpenOneAtATime = true;
  });
  shown.stage.frame();
  // MayAsk() is false here. It is asked at the time of the tap, as no notification follows when it
  // changes below.
  tap(help);
  EXPECT_FALSE(ToDoList::Busy()) << "not yet";
  shelf.mayAsk = true;
  tap(help);
  ASSERT_TRUE(ToDoList::Busy());
  EXPECT_EQ(shown.text("Title"), "No connection");
  // With the dialog open this tap must be dropped and not put in line; a waiting dialog would keep
  // the list busy after the first is closed.
  tap(help);
  ToDoList::Instance().Controller()->OnBackButton();
  shown.stage.frames(12);
  EXPECT_FALSE(ToDoList::Busy()) << "a second dialog was waiting behind it";
}

TEST_F(Spawning, AnAuthoredPieceStaysIfNoNameIsBound) {
  shelf.piece = "";
  SceneObject& spawner = binder<UIPrefabSpawnBinder>([&](UIPrefabSpawnBinder& spawns) {
    spawns.prefabToSpawn = piece("Lamp");
    spawns.bindProperty = {"GetPiece"};
    spawns.spawnEvent = BindEvents::Start;
    spawns.onlyRespawnOnChange = true;
  });
  shown.stage.frame();
  EXPECT_EQ(childNames(spawner), "Lamp ");
}

// The second item waits for the bar, however long that takes.
TEST_F(Spawning, AQueueWaitsUntilTheCurrentAnimationHasEnded) {
  SceneObject& bar = binder<UISliderBinder>([](UISliderBinder& fills) {
    fills.bindProperty = {"GetFilled"};
    // The bar does not bind by itself, so its slide of one second begins when the queue reaches
    // it.
    fills.bindEvents = BindEvents::None;
    fills.ease = true;
    fills.duration = 1;
  });
  bar.add<engine::Slider>();
  SceneObject& label = binder<UILabelBinder>([&](UILabelBinder& words) { words.bindProperties = {{"GetBooks", 0}}; });
  auto& text = label.add<engine::Label>();
  shown.stage.frame();
  // The label has bound by itself in the first frame; its words are taken away so that their
  // return shows the work of the queue.
  text.setText("");
  binder<UITimedBindQueueBinder>([&](UITimedBindQueueBinder& queue) {
    queue.BinderQueue = {*bar.get<UISliderBinder>(), *label.get<UILabelBinder>()};
    queue.bindEvents = BindEvents::Start;
  });
  // 0.8 seconds lie within the slide, 1.6 seconds beyond it.
  shown.stage.frames(8, 0.1);
  EXPECT_EQ(text.text(), "");
  shown.stage.frames(8, 0.1);
  EXPECT_EQ(text.text(), "red");
}

TEST_F(Spawning, LabelsAppearOneAfterTheOther) {
  std::vector<Ref<UIBinderBase>> labels;
  for (int i = 0; i < 2; ++i) {
    SceneObject& label = binder<UILabelBinder>([&](UILabelBinder& words) { words.bindProperties = {{"GetBooks", i}}; });
    label.add<engine::Label>();
    labels.emplace_back(label.get<UILabelBinder>());
  }
  shown.stage.frame();
  const auto text = [&](size_t i) { return labels[i]->object().get<engine::Label>()->text(); };
  for (const auto& label : labels) label->object().get<engine::Label>()->setText("");
  binder<UITimedBindQueueBinder>([&](UITimedBindQueueBinder& queue) {
    queue.BinderQueue = labels;
    // The first label holds the queue for one second: after 0.5 seconds "red" stands alone, after
    // 1.5 seconds "blue" has joined it.
    queue.BindDurations = {1};
    queue.bindEvents = BindEvents::Start;
  });
  shown.stage.frames(5, 0.1);
  EXPECT_EQ(text(0) + text(1), "red");
  shown.stage.frames(10, 0.1);
  EXPECT_EQ(text(0) + text(1), "redblue");
}

TEST_F(Spawning, ASentenceWaitsForTheWordInIt) {
  shelf.piece = "";
  SceneObject& label = binder<UILocLabelBinder>([](UILocLabelBinder& words) {
    words.locKey = "InspectNeeds";
    LocReplacement& what = words.bindProperties.emplace_back();
    what.replacementKey = "what";
    // The property yields a token that is itself looked up in the package "Dialogs"; until there
    // is one, the label shows no half-finished sentence.
    what.type = LocReplacement::ReplacementType::LocalizedToken;
    what.propertyName = {"GetPiece"};
    what.localizedTokenPackage = "Dialogs";
  });
  auto& shownText = label.add<engine::Label>();
  shown.stage.frame();
  EXPECT_EQ(shownText.text(), "");
  shelf.piece = "RoutingTag_PARK";
  shelf.NotifyPropertyChanged("GetPiece");
  EXPECT_TRUE(shownText.text().starts_with("Needs ")) << shownText.text();
}

TEST_F(Spawning, ANumberMayBeChangedBeforeItIsWritten) {
  SceneObject& label = engine::makeObject("Price", &room);
  label.add<engine::Rect>();
  label.add<engine::Label>();
  auto& words = label.add<UILocLabelBinder>();
  LocReplacement& price = words.bindProperties.emplace_back();
  price.replacementKey = "price";
  price.type = LocReplacement::ReplacementType::Number;
  price.stringFormat = "N0";
  // The text 1000 takes the place of a property. ConvertNumber doubles it to 2000 before "N0" puts
  // in the comma; under another key it would give 0.
  price.overrideValue = "1000";
  words.ConvertNumber = [](const std::string& key, const base::Any& value) {
    return base::Any(key == "price" ? *NumberIn(value) * 2 : 0.0);
  };
  words.ForceBind();
  EXPECT_EQ(label.get<engine::Label>()->text(), "2,000");
}

TEST_F(Spawning, TapsAreCountedAsTheTemplateSays) {
  std::string events;
  const auto subscription = CountTracked().on([&](const CountStat& stat) {
    events += stat.counter + "/" + stat.kingdom.value_or("") + "/" + stat.genus.value_or("") + "/" +
              std::to_string(stat.value) + " ";
  });
  SceneObject& button = binder<UITouchTrackingBinder>([](UITouchTrackingBinder& counts) {
    // The kingdom comes from the book at index 2, "green"; no value is set, so a tap counts as 1.
    counts.counterToken.stringValue = "hud_click";
    counts.kingdomToken.propertyValue = {"GetBooks", 2};
    counts.genusToken.stringValue = "top";
  });
  shown.stage.frame();
  tap(button);
  tap(button);
  EXPECT_EQ(events, "hud_click/green/top/1 hud_click/green/top/1 ");

  events.clear();
  tap(binder<UITouchTrackingBinder>([](UITouchTrackingBinder& counts) {
    counts.counterToken.propertyValue = {"GetBooks", 0};
    counts.value.propertyValue = {"GetChosen"};
  }));
  // Without a counter there is nothing to count under, so this tap leaves no trace.
  tap(binder<UITouchTrackingBinder>(
      [](UITouchTrackingBinder& counts) { counts.kingdomToken.stringValue = "nameless"; }));
  EXPECT_EQ(events, "red///10 ");

  // A button may name another binder, which then counts alone.
  events.clear();
  SceneObject& elsewhere = binder<UITouchTrackingBinder>(
      [](UITouchTrackingBinder& counts) { counts.counterToken.stringValue = "elsewhere"; });
  SceneObject& original = engine::World::makeTemplate("Button");
  original.add<engine::Rect>();
  // This binder sits on the button itself and must keep quiet, or the tap would be counted twice.
  original.add<UITouchTrackingBinder>().counterToken.stringValue = "beside";
  original.add<BasicButton>().touchTrackingBinder = elsewhere.get<UITouchTrackingBinder>();
  pieces.push_back(&original);
  tap(engine::copy(original, &room));
  EXPECT_EQ(events, "elsewhere///1 ");
}

}  // namespace
