// Celebrations: a completed project, a discovery, a larger city.
#include <algorithm>

#include "base/data/hold.h"
#include "base/text/format.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/buff.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/play/hud/city_titles.h"
#include "game/play/hud/hud_room.h"
#include "game/play/quests/advisor.h"
#include "game/play/quests/notice_order.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/quests/reward_cells.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/screen.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"

// base::nameOf() reads these names; track() reports one when a celebration has neither project nor
// subject.
template <>
struct base::Names<game::AnnouncementType> {
  using T = game::AnnouncementType;
  static constexpr EnumName list[] = {{"ProjectComplete", T::ProjectComplete},
                                      {"CityScore", T::CityScore},
                                      {"CritterDiscovered", T::CritterDiscovered},
                                      {"BuildingDiscovered", T::BuildingDiscovered},
                                      {"CityPopulationMilestone", T::CityPopulationMilestone},
                                      {"CityPopulationReward", T::CityPopulationReward},
                                      {"EPDiscovered", T::EPDiscovered},
                                      {"TownSquare", T::TownSquare},
                                      {"CapRaise", T::CapRaise}};
};

namespace game {

using Type = AnnouncementType;

// The data and texts of one celebration. The controller sets the plain fields first, then calls
// Begin(), and on closing Leave() and Finish(). The getters work out their answer from `type`,
// `project` and `subject` at each call, and many go through `root`, so it has to be set before
// they are asked.
class ProjectCompleteViewModel final : public ScreenModel {
 public:
  const CityRoot* root = nullptr;
  Type type = Type::ProjectComplete;
  const ProtoProject* project = nullptr;
  std::string subject;                    // id of the discovery or the buff
  std::shared_ptr<base::Hold> purseHold;  // until the gift of coins has landed
  engine::Ref<engine::SceneObject> _buildingAnchor, _capRaiseAnchor;
  RewardCells cells;

  Type AnnouncementType() const { return type; }
  std::string Package() const { return project ? "Enhancements" : "Dialogs"; }
  std::string Title1() const;
  std::string Title2() const;
  std::string CompletionKey() const;
  std::string CompletionText() const;
  std::string Name() const;   // the headline
  std::string Words() const;  // the sentence below, from either source
  int32_t PopulationMilestoneAmount() const { return milestone() ? milestone()->Population : 0; }
  // Levels count from 0 in the data and from 1 for the player. A subject without levels gives 1.
  int32_t GetDisoveredLevel() const { return level().value_or(0) + 1; }
  std::string GetDiscoveredItem() const { return subject.empty() ? "" : T("Dialogs", subject + "_name"); }
  std::string RewardIcon() const;
  std::string RewardModel() const;    // shown instead of the icon
  std::string RewardPalette() const;  // the palette of the building just made
  bool UseRewardIcon() const { return RewardModel().empty(); }
  std::string ButtonText() const;
  std::string AdvisorImage() const;
  std::string AdvisorModel() const { return AdvisorModelOf(AdvisorImage(), true); }
  void OnButtonPressed() { CloseDialog(); }
  void CloseDialog() { Close(); }

  void Begin();
  void Leave();   // before closing; starts the flight of the coins
  void Finish();  // after closing

 private:
  const ProtoBuilding* building() const { return root->ProtoDB->GetDataByTypeAndId<ProtoBuilding>(subject); }
  // Empty if the subject is not a building or has no levels. The first level is 0 but still a
  // value, so test whether there is one, not whether it is zero.
  std::optional<int32_t> level() const {
    const ProtoBuilding* found = building();
    return found && found->HasLevels() ? std::optional(found->Level(*root->ProtoDB)) : std::nullopt;
  }
  // Types other than the milestone get an empty CityTitles. Name() and RewardIcon() rely on this:
  // they test milestone() before they look at the type.
  CityTitles titles() const {
    return type == Type::CityPopulationMilestone ? CityTitlesOf(*root->ProtoDB, root->LocalPlayerInfo->Blob)
                                                 : CityTitles();
  }
  const ProtoPopulationMilestoneData* milestone() const { return titles().current; }
  int32_t gift() const { return milestone() ? milestone()->GoldReward : 0; }
  bool areCoinsFlying_ = false;  // the celebration ends once they have landed
};

// What each kind of announcement says and shows. `words`, `icon` and `button` of a project are its own.
struct Announcement {
  Type type;
  const char *title, *subtitle, *words, *icon, *button, *sound = "ProjectComplete";
};
// An empty string means that the getter finds the text elsewhere or shows none. A row that names
// no sound, like the one for projects, gets "ProjectComplete".
static constexpr Announcement kAnnouncements[] = {
    {Type::ProjectComplete, "pcd_project", "pcd_complete", "", "", ""},
    {Type::CityScore, "Announcement_CityScore", "Announcement_Achieved", "Announcement_CityScore_Completion",
     "announcement_dialog_circle", "Announcement_CityScore_cta", "StarsWon"},
    {Type::CritterDiscovered, "Announcement_Discovery", "", "Announcement_Discovery_Critter", "ep_reward_image",
     "Awesome", "AnimalFound"},
    {Type::BuildingDiscovered, "Announcement_Building", "", "Announcement_Discovery_Building", "ep_reward_image",
     "Announcement_Building_cta", "BuildingFound"},
    {Type::CityPopulationMilestone, "Announcement_Population_Increase", "", "", "", "Awesome", "PopulationLevelUp"},
    {Type::CityPopulationReward, "Announcement_Population_Reward", "", "Announcement_Population_Reward_Description", "",
     "Awesome", "PopulationLevelUp"},
    {Type::EPDiscovered, "", "", "Announcement_Discovery_EP_", "", "Announcement_EP_cta", "EPDiscovered"},
    {Type::TownSquare, "", "", "Announcement_TownSquare_Completion", "ep_reward_image", "Announcement_TownSquare_cta",
     "TownSquare"},
    {Type::CapRaise, "", "", "Announcement_CapRaise_Completion", "ep_reward_image", "Announcement_CapRaise_cta",
     "LimitRaised"}};

// Each type needs a row in the table: without one, the search returns its end, which must not be
// dereferenced.
static const Announcement& rowOf(Type type) { return *std::ranges::find(kAnnouncements, type, &Announcement::type); }

std::string ProjectCompleteViewModel::Title1() const { return rowOf(type).title; }
std::string ProjectCompleteViewModel::Title2() const {
  // For an animal the second title is built from its id: "X" gives the key "X_name".
  return type == Type::CritterDiscovered ? subject + "_name" : rowOf(type).subtitle;
}

// A project brings its own key. A building with levels takes
// "Announcement_Discovery_Building_Level", one without the same key minus "_Level". For
// EPDiscovered the key in the table is only a beginning, which the subject completes.
std::string ProjectCompleteViewModel::CompletionKey() const {
  if (project) return project->Completion();
  const std::string words = rowOf(type).words;
  if (type == Type::BuildingDiscovered && level()) return words + "_Level";
  return type == Type::EPDiscovered ? words + subject : words;
}

// Only the milestone has numbers to fill in here. The empty text for the other types tells Words()
// to translate CompletionKey() instead.
std::string ProjectCompleteViewModel::CompletionText() const {
  if (type != Type::CityPopulationMilestone) return "";
  const std::string title = milestone() ? T("Dialogs", milestone()->CityTitleLocKey()) : "";
  const int32_t people = root->GameboardModel->Population.Value();
  const auto* next = titles().next;
  // Suppose the current title needs 1,000 people and the next 5,000. With 1,200 people the
  // sentence names 1,000. With 6,200 the next mark is passed as well, so the late sentence is used
  // and names the real 6,200. After the last title there is no next one, and the sentence is never
  // late.
  const bool isLate = next && people >= next->Population;  // the number of this title was passed long ago
  return T(
      "Dialogs", isLate ? "Announcement_Population_Increase_Late" : "Announcement_Population_Increase_Description",
      {{"cityTitle", base::Any(title)},
       {"num", base::Any(base::format(PlayersCulture(), "{0:N0}", isLate ? people : PopulationMilestoneAmount()))}});
}

std::string ProjectCompleteViewModel::Words() const {
  const std::string ownTextKey = subject + "_found";  // only some animals have one
  if (type == Type::CritterDiscovered && Localization() && Localization()->Translator().Exists("Dialogs", ownTextKey))
    return T("Dialogs", ownTextKey);
  const std::string text = CompletionText();
  return text.empty() ? T(Package(), CompletionKey()) : text;
}

// Names are written for use within a sentence: "a town house". Alone they need a capital letter.
std::string ProjectCompleteViewModel::Name() const {
  // The order matters: a project and a milestone have no subject, so they must be answered before
  // the check for an empty one.
  if (project) return T("Enhancements", project->Title());
  if (milestone()) return T("Dialogs", milestone()->CityTitleLocKey());
  if (type == Type::CityScore) return base::format(PlayersCulture(), "{0:N0}", root->GameboardModel->CityScore.Value());
  if (type == Type::TownSquare) return Capitalized(T("Dialogs", "BuildingTownSquare_name"));
  // The subject of a raised cap is the id of a buff, which gets no headline.
  if (type == Type::CapRaise || subject.empty()) return "";
  return Capitalized(T("Dialogs", subject + "_name"));
}

std::string ProjectCompleteViewModel::RewardIcon() const {
  if (project) return project->Icon;
  if (milestone()) return milestone()->Icon;
  // An item that is not found falls back to the icon in the table, which is empty for this type.
  const auto* item = type == Type::EPDiscovered ? root->ProtoDB->GetDataByTypeAndId<ProtoCityItem>(subject) : nullptr;
  return item ? item->Icon : rowOf(type).icon;
}

// A model takes precedence: UseRewardIcon() is true only when this returns an empty string. For
// animals and buildings the id itself names the model.
std::string ProjectCompleteViewModel::RewardModel() const {
  if (project) return project->RewardModel();
  if (type == Type::CityScore) return "models/star";
  if (type == Type::TownSquare) return "BuildingTownSquare";
  return type == Type::CritterDiscovered || type == Type::BuildingDiscovered ? subject : "";
}

// Looks up where the new building stands and then reads the palette of that tile. Empty if the
// building is not on the board or its tile has no palette.
std::string ProjectCompleteViewModel::RewardPalette() const {
  const auto coordinates =
      type == Type::BuildingDiscovered ? root->GameboardModel->TryFindBuilding(subject) : std::nullopt;
  const TilePtr tileData = coordinates ? root->GameboardModel->Get(*coordinates) : nullptr;
  return tileData ? tileData->PaletteId.value_or("") : "";
}

// A project may bring points whose book the player has not got yet: then nothing opens after the celebration.
static bool leadsToLockedBook(const PlayerBlob& blob, const ProtoProject& project) {
  return project.OnComplete == ProtoProjectCompleteAction::ShowNewAdvisor && project.CurrencyReward &&
         !blob.DiscoveredIds.Contains(project.CurrencyReward->ItemId);
}

// A project whose points belong to a book not yet discovered gets the neutral "Awesome", whatever
// text it has of its own. Otherwise project "X" uses "X_cta" if that key exists, and the shared
// "LetsDoIt" if not.
std::string ProjectCompleteViewModel::ButtonText() const {
  if (project && leadsToLockedBook(root->LocalPlayerInfo->Blob, *project)) return T("Dialogs", "Awesome");
  if (project) {
    const std::string key = project->id + "_cta";
    const bool hasOwnText = Localization() && Localization()->Translator().Exists("Enhancements", key);
    return hasOwnText ? T("Enhancements", key) : T("Dialogs", "LetsDoIt");
  }
  // The same idea for a discovery: the button must not promise a book while the project books are
  // closed.
  if (type == Type::EPDiscovered && !root->GameboardModel->AreProjectBooksOpen()) return T("Dialogs", "Awesome");
  return T("Dialogs", rowOf(type).button);
}

// Without a project, or when its schedule is not found, AdvisorFern does the talking.
std::string ProjectCompleteViewModel::AdvisorImage() const {
  const auto* schedule =
      project ? root->ProtoDB->GetDataByTypeAndId<ProtoProjectSchedule>(project->ProjectScheduleId) : nullptr;
  return AdvisorPicture(*root->ProtoDB, schedule ? schedule->Advisor : "AdvisorFern");
}

// Runs once the controller has filled the fields. Both uses of _capRaiseAnchor can stand side by
// side, since gift() is 0 for a raised cap and a milestone has no buff.
void ProjectCompleteViewModel::Begin() {
  // This return also skips the sound at the end.
  if (type == Type::CityPopulationMilestone && !milestone()) return;  // nothing to celebrate after the last one
  const auto* buff = type == Type::CapRaise ? root->ProtoDB->GetDataByTypeAndId<ProtoBuff>(subject) : nullptr;
  if (buff && _capRaiseAnchor) cells.ShowRoom(*root->GameboardModel, *_capRaiseAnchor, *buff);
  if (gift() > 0 && _capRaiseAnchor) {
    ProtoQuestReward coins;
    coins.coinAmount = gift();
    cells.Show(*root->ProtoDB, *root->GameboardModel, *_capRaiseAnchor, {coins}, RewardState::Granted);
  }
  RaiseAudio(rowOf(type).sound);
}

// ---- the end of the celebration -------------------------------------------------------------------------------------

base::Event<>& MilestoneCelebrated() {
  static base::Event<> celebrated;
  return celebrated;
}

// New points fly to their book, coins into the purse.
void ProjectCompleteViewModel::Leave() {
  // The controller takes a hold on the purse for a milestone only, so other types skip this block.
  if (purseHold && gift() > 0 && _capRaiseAnchor) {
    // The coins need a start that does not depend on the sheet, whose anchor goes away with it.
    // This helper object stands in the same spot and removes itself after five seconds.
    engine::SceneObject& from = engine::makeObject("gift", root->UIContext->DooberRoot.get());
    from.transform().setPosition(_capRaiseAnchor->transform().position());  // remains after the sheet is gone
    engine::destroyLater(&from, 5);
    // The hold on the purse moves into the landing callback. So it does not end with this model,
    // but lasts as long as the worker keeps that callback. The start is passed as a Ref and looked
    // up at each call, because the helper object may be gone by then.
    std::make_shared<DooberWorker>(*root->Systems, DooberWorker::Winnings{{kCoin, gift()}})
        ->Run([place = engine::Ref<engine::SceneObject>(&from)](const std::string&) { return place.get(); },
              {.minimum = 1, .after = 1},
              [held = std::exchange(purseHold, nullptr)] { MilestoneCelebrated().raise(); });
    // Tells Finish() to leave the event to the landing callback, so that it is not raised twice.
    areCoinsFlying_ = true;
  }
  if (type != Type::EPDiscovered) return;
  const auto run =
      std::make_shared<DooberWorker>(*root->Systems, DooberWorker::Winnings{{subject, 1}}, subject + "Unlock");
  run->FlyWithoutCounting([this](const std::string&) { return _buildingAnchor.get(); });
}

// The delay object lives in the frame of the coroutine, so it lasts until the wait is over or the
// routine is dropped.
static engine::Routine holdBackDialogs(float seconds) {
  const Flyoff::DialogDelay dialogDelay;
  co_yield engine::Seconds{seconds};
}

// Centres the whole building on the screen, not its door.
static void lookAtBuilding(const CityRoot& root, const std::string& newBuilding) {
  constexpr float kCameraMoveSeconds = 0.6f, kCelebratedSeconds = 4;
  const auto tile = root.GameboardModel->TryFindBuilding(newBuilding);
  const engine::SceneObject* object = tile && root.ShownBoard ? root.ShownBoard->buildings.GetBuilding(*tile) : nullptr;
  const auto& camera = root.UIContext->CityCamera;
  // The building may not be on the shown board, or there may be no camera; then the view stays as
  // it is and no dialogs are held back.
  if (!object || !camera) return;
  const glm::vec3 position = object->transform().position(), ahead = camera->transform().forward();
  const engine::SceneObject* roof = RoofAnchor(object);
  const float middle = roof ? roof->transform().position().y / 2 : 0;
  // The lower limit of 0.3 keeps a nearly level view from dividing by almost zero and sending the
  // camera far away.
  const float behind = middle / std::max(0.3f, -ahead.y);
  root.GameboardCameraSystem->LookAtMe({position.x + ahead.x * behind, position.z + ahead.z * behind},
                                       kCameraMoveSeconds);
  // Holds for 4.6 seconds in all: the move of the camera and the time to look. It runs on the
  // board, because the dialog is closing.
  root.ShownBoard->root.start(holdBackDialogs(kCameraMoveSeconds + kCelebratedSeconds));
}

// Runs after the screen has closed, so it uses the fields of the model and none of the anchors on
// the sheet.
void ProjectCompleteViewModel::Finish() {
  if (type == Type::CityPopulationReward) RaiseAudio("PopulationRewardObtained");
  if (type == Type::CityPopulationMilestone && !areCoinsFlying_) MilestoneCelebrated().raise();
  if (type == Type::BuildingDiscovered) lookAtBuilding(*root, subject);
}

// ---- the screen ----------------------------------------------------------------------------------------------------

namespace {

// One celebration in the to-do list. It is built when something happens, waits there until
// CheckState() says READY, fills the model when the dialog appears, and settles everything in
// Exit(). What must survive the waiting is kept in its own fields.
class ProjectCompleteDialogController final : public Screen<ProjectCompleteViewModel> {
 public:
  ProjectCompleteDialogController(const CityRoot& root, Type type, std::string subject,
                                  const ProtoProject* project = nullptr, std::function<void()> whenShown = {},
                                  std::function<void()> whenClosed = {})
      // The player may ask for the people's gift beside the open tools.
      : Screen({.id = screens::kCelebration, .priority = type == Type::CityPopulationMilestone ? INSPECT : MID},
               [this](ProjectCompleteViewModel& model) {
                 // This function is handed to the base class before the fields below are
                 // initialised, so it must not run during construction. It fills the model first,
                 // since whenShown_ and Begin() come after and may rely on it.
                 model.root = &root_;
                 model.type = type_;
                 model.project = project_;
                 model.subject = subject_;
                 // From here on the model owns the hold, and Leave() can pass it on to the flying
                 // coins.
                 model.purseHold = std::exchange(purseHold_, nullptr);
                 model_ = engine::Ref<ProjectCompleteViewModel>(&model);
                 if (whenShown_) whenShown_();
                 model.Begin();
                 track("view");
                 roomHold_ = HoldRoom({.alsoHidden = {pieces::kTopBar, pieces::kQuestCard},
                                       .panel = pieces::kNoPanel,
                                       .hidesQuestCard = true});
               }),
        root_(root),
        type_(type),
        project_(project),
        subject_(std::move(subject)),
        whenShown_(std::move(whenShown)),
        whenClosed_(std::move(whenClosed)),
        purseHold_(type == Type::CityPopulationMilestone
                       ? std::make_shared<base::Hold>(root.GameboardModel->FreezeInventory({kCoin}))
                       : nullptr) {
    // For the remaining types turn_ stays empty, which CheckState() takes as ready.
    if (type == Type::CritterDiscovered) turn_ = TurnOf(Notice::DiscoveredAnimal, root);
    if (type == Type::EPDiscovered || type == Type::BuildingDiscovered) turn_ = TurnOf(Notice::Discovery, root);
  }

  // Discoveries wait for their turn; the player has asked for the others.
  State CheckState() override { return turn_ && !turn_->ready() ? State::PENDING : State::READY; }

  // The order is fixed. Leave() needs the anchors, so it comes before Screen::Exit(). Finish() and
  // the caller's callback come after it, when the screen is closed. If the dialog was never shown
  // there is no model, and neither of them runs.
  void Exit() override {
    ProjectCompleteViewModel* model = model_.getUntilRemoved();
    if (model) track("close");
    roomHold_.release();  // gifts fly to the counters
    if (model && !hasFinished_) model->Leave();
    Screen::Exit();
    // The flag is set before Finish() and the callback run, so if one of them leads to Exit()
    // again, the second call stops here.
    if (!model || std::exchange(hasFinished_, true)) return;
    model->Finish();
    // Moved into a local first, so the function stays alive while it runs, even if it causes this
    // controller to be removed.
    if (const auto whenClosed = std::move(whenClosed_)) whenClosed();
  }

 protected:
  void WhenDialogLeaves() override {
    // The gift cards must be taken out of the sheet before the base class lets it leave.
    if (dialog()) LetGiftsFly(dialog()->object());
    Screen::WhenDialogLeaves();
  }

 private:
  // Called with "view" when the dialog appears and "close" on leaving. The project is tested first
  // because its celebration has an empty subject. A city score without a subject is counted as
  // "discovery_unique" with the kind "CityScore", and an animal as "discovery" with the kind
  // "non_building".
  void track(const char* phylum) const {
    const auto* building = root_.ProtoDB->GetDataByTypeAndId<ProtoBuilding>(subject_);
    const std::string kind = project_           ? project_->ProjectScheduleId
                             : subject_.empty() ? base::nameOf(type_)
                             : building         ? building->GetZoneTrackingName()
                                                : "non_building";
    TrackCount(
        {.counter = "dialog",
         .kingdom = project_           ? "project_complete"
                    : subject_.empty() ? "discovery_unique"
                                       : "discovery",
         .phylum = phylum,
         .class_ = kind,
         .family = project_ ? project_->id : subject_,
         .genus = std::to_string(DailyTaskHelper::CalculateCityScore(*root_.ProtoDB, root_.LocalPlayerInfo->Blob))});
  }
  const CityRoot& root_;
  const Type type_;
  const ProtoProject* const project_;
  const std::string subject_;
  std::function<void()> whenShown_, whenClosed_;
  // Taken in the constructor, so the coins are already held back while the celebration waits in
  // the list.
  std::shared_ptr<base::Hold> purseHold_;  // until the dialog is shown
  // Empty until the dialog has been shown; Exit() uses this to tell whether there is anything to
  // finish.
  engine::Ref<ProjectCompleteViewModel> model_;
  bool hasFinished_ = false;
  std::optional<engine::Wait> turn_;
};

}  // namespace

// Only puts the celebration in the list; it opens when its turn comes, which may be after this
// returns.
void ShowAnnouncement(Type type, std::string subject) {
  ToDoList::Instance().Add(
      std::make_shared<ProjectCompleteDialogController>(ModelRoot::Instance(), type, std::move(subject)));
}
// The project is kept as a pointer, so it has to outlive the celebration. `whenShown` runs before
// the sound and the gifts of Begin(), `whenClosed` at most once.
void CelebrateProject(const ProtoProject& project, std::function<void()> whenShown, std::function<void()> whenClosed) {
  ToDoList::Instance().Add(std::make_shared<ProjectCompleteDialogController>(
      ModelRoot::Instance(), Type::ProjectComplete, "", &project, std::move(whenShown), std::move(whenClosed)));
}

}  // namespace game

BINDABLE(ProjectCompleteViewModel, ScreenModel, _buildingAnchor, _capRaiseAnchor, cells, AnnouncementType, Package,
         Title1, Title2, CompletionKey, CompletionText, Name, Words, PopulationMilestoneAmount, GetDisoveredLevel,
         GetDiscoveredItem, RewardIcon, RewardModel, RewardPalette, UseRewardIcon, ButtonText, AdvisorImage,
         AdvisorModel, OnButtonPressed, CloseDialog);

namespace game {

void RegisterCelebration() { engine::registerComponents<ProjectCompleteViewModel>(); }

}  // namespace game
