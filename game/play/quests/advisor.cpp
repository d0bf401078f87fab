// Advisors explain what they want done, and say thanks afterwards.
#include "game/play/quests/advisor.h"

#include "base/text/text.h"
#include "engine/motion/animator.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_payout.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/screen.h"

namespace game {

// A quest with a locKey takes its texts from there, so several quests can share them; otherwise
// its id is used. Quest "q7" without a locKey and the suffix "intro" give "q7_intro".
std::string QuestKey(const ProtoQuest& quest, std::string_view suffix) {
  return (quest.locKey.empty() ? quest.id : quest.locKey) + "_" + std::string(suffix);
}

std::string AdvisorPicture(const IProtoDatabase& db, const std::string& advisorId) {
  const auto* advisor = db.GetDataByTypeAndId<ProtoAdvisor>(advisorId);
  // An unknown advisor gives an empty picture, which AdvisorModelOf passes on as an empty model.
  return advisor ? advisor->UIVisual : "";
}

std::string AdvisorModelOf(const std::string& picture, bool isGlad) {
  // The picture "baker" becomes "models/baker", or "models/baker_glad" when glad. Without a
  // picture the path stays empty, so that no bare folder name is looked up.
  return picture.empty() ? "" : "models/" + picture + (isGlad ? "_glad" : "");
}

static std::string nameKey(const IProtoDatabase& db, const ProtoQuest& quest) {
  const auto* advisor = db.GetDataByTypeAndId<ProtoAdvisor>(quest.Advisor);
  return advisor ? advisor->Name : "";
}

// ---- a line above the city -----------------------------------------------------------------------------------------

void AdvisorPopViewModel::Initialize(const IProtoDatabase& db, const ProtoQuest& quest, std::string param,
                                     bool isIntro) {
  // Only pointers are kept, so the database and the quest must outlive this line of text.
  db_ = &db;
  quest_ = &quest;
  textKey_ = std::move(param);
  isIntro_ = isIntro;
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

std::string AdvisorPopViewModel::AdvisorImage() const { return quest_ ? AdvisorPicture(*db_, quest_->Advisor) : ""; }
std::string AdvisorPopViewModel::AdvisorName() const { return quest_ ? nameKey(*db_, *quest_) : ""; }

std::string AdvisorPopViewModel::Text() const {
  if (!quest_) return "";
  const char* suffix = isIntro_ ? "intro" : "outro";
  // A text key that was passed in replaces the quest's own: "rain" gives "rain_intro" or
  // "rain_outro".
  return textKey_.empty() ? QuestKey(*quest_, suffix) : textKey_ + "_" + suffix;
}

void AdvisorPopViewModel::onEnabled() {
  ViewModelBase::onEnabled();
  // Set at each enabling, so a line that is shown again also moves in again.
  object().each<engine::Animator>([](engine::Animator& animator) { animator.setTrigger("in_from_down"); },
                                  engine::Search::All);
}

// ---- a scene -------------------------------------------------------------------------------------------------------

class AdvisorSceneViewModel final : public ScreenModel {
 public:
  const CityRoot* root = nullptr;
  const ProtoQuest* quest = nullptr;
  // Chooses the texts and the kind of scene: "outro" makes it the thanks, with a glad advisor and
  // the gifts; any other value counts as not done.
  std::string suffix;
  engine::Ref<engine::SceneObject> RewardAnchor;
  RewardCells cells;

  std::string AdvisorImage() const { return quest ? AdvisorPicture(*root->ProtoDB, quest->Advisor) : ""; }
  std::string AdvisorModel() const { return AdvisorModelOf(AdvisorImage(), IsDone()); }
  std::string AdvisorName() const { return quest ? nameKey(*root->ProtoDB, *quest) : ""; }
  std::string Directive() const { return key("directive"); }
  std::string Text() const { return key(suffix); }
  std::string ButtonText() const { return key(suffix + "_cta"); }
  bool IsDone() const { return suffix == "outro"; }
  // The gifts of quests that were fulfilled at the same time are shown together, in a copy of the first one's record.
  std::string DoneKey() const {
    // Such a copy keeps the first quest's id but has a later nextQuestId. If q1 leads to q2 and q2
    // to q3, a copy with id q1 and next q3 differs from the stored q1, whose next is q2, and the
    // plural is used.
    const auto* record = quest ? root->ProtoDB->GetDataByTypeAndId<ProtoQuest>(quest->id) : nullptr;
    return record && record->nextQuestId != quest->nextQuestId ? "QuestsDone" : "QuestDone";
  }
  // Also names the quests that were fulfilled before the player was told about them.
  std::string Praise() const {
    if (!quest) return "";
    const auto directiveOf = [](const ProtoQuest& record) { return T("Dialogs", QuestKey(record, "directive")); };
    const auto quests = root->ProtoDB->GetDataByType<ProtoQuest>();
    const ProtoQuest* doneQuest = quests.find(quest->id);
    const QuestStory* story = root->QuestStory;
    // True if the player was never told about the first quest; its directive then opens the list.
    const bool isNews = IsDone() && doneQuest && story && !story->WasIntroduced(*quest);
    std::vector<std::string> untold;
    if (isNews) untold.push_back(directiveOf(*doneQuest));
    // Follows the stored chain from the first quest until it reaches the successor of the merged
    // one. For q1 with next q3, this adds q2 and stops, as q2 leads to q3 as well. A quest missing
    // from the database also ends it.
    while (doneQuest && doneQuest->nextQuestId != quest->nextQuestId) {
      doneQuest = quests.find(doneQuest->nextQuestId);
      if (doneQuest) untold.push_back(directiveOf(*doneQuest));
    }
    const std::string praise = T("Dialogs", Text());
    // A single quest that had been introduced needs no list.
    if (untold.empty()) return praise;
    const char* words = isNews ? "QuestsDoneUnasked" : "QuestsAlsoDone";
    return praise + "\n" + T("Dialogs", words, {{"quests", base::Any(base::join(untold, ", "))}});
  }
  bool IsTooMuch() const {
    return quest && IsDone() && MustSurplusWait(*root->ProtoDB, root->LocalPlayerInfo->Blob, *quest);
  }
  void OnButtonPressed() { Close(); }
  void CloseDialog() { Close(); }

 private:
  std::string key(const std::string& part) const { return quest ? QuestKey(*quest, part) : ""; }
};

namespace {

class AdvisorSceneController final : public Screen<AdvisorSceneViewModel> {
 public:
  // The lambda captures this before isOutro_ is set, because the base is constructed first. It may
  // therefore run only after construction, as takeRoom reads that member.
  AdvisorSceneController(const CityRoot& root, const ProtoQuest& quest, const std::string& suffix)
      : Screen({.id = screens::kAdvisor, .makeRoom = [this] { return takeRoom(); }},
               [&root, &quest, suffix](AdvisorSceneViewModel& model) {
                 model.root = &root;
                 model.quest = &quest;
                 // Must be set before IsDone is asked, which reads it to decide whether the gifts
                 // are shown.
                 model.suffix = suffix;
                 if (model.IsDone() && model.RewardAnchor)
                   model.cells.Show(*root.ProtoDB, *root.GameboardModel, *model.RewardAnchor, quest.Rewards,
                                    RewardState::Granted);
               }),
        root_(root),
        isOutro_(suffix == "outro") {}

  // The panel is requested only if this scene still holds its room.
  void Exit() override {
    // With the first project books, if the quest has brought them.
    if (roomHold_) root_.ScreenRequests->CityPanelRequested.raise();
    Screen::Exit();
  }

 protected:
  bool Darkens() const override { return !isOutro_; }
  void WhenDialogLeaves() override {
    // Both steps read the cells on the sheet, so they come before the base lets the dialog go. The
    // start of the coins is set first, then the other gifts fly.
    if (isOutro_ && dialog()) {
      startCoinsFrom(dialog()->object());
      LetGiftsFly(dialog()->object());
    }
    Screen::WhenDialogLeaves();
  }

 private:
  base::Hold takeRoom() const {
    // The card may not exist. In an intro it is left as it is, and only the hold below hides it.
    QuestViewModel* card = QuestViewModel::Instance();
    if (isOutro_ && card) card->SetState(QuestViewModel::State::OFFSCREEN);  // a quest that is done does not come back
    return HoldRoom({.alsoHidden = {pieces::kTopBar},
                     .panel = isOutro_ ? pieces::kNoPanel : "",
                     .pausesQuests = true,
                     .hidesQuestCard = true});
  }
  // The story starts their flight once this is closed.
  static void startCoinsFrom(const engine::SceneObject& sheet) {
    const QuestViewModel* card = QuestViewModel::Instance();
    const auto* coins = sheet.below<QuestRewardCellItem>();
    // Moves the anchor to the first reward cell on the sheet, so that the coins set off from where
    // the player saw them. Without a card, an anchor or a cell, the anchor stays where it was.
    if (card && card->DooberAnchor && coins) card->DooberAnchor->transform().setPosition(coins->transform().position());
  }
  const CityRoot& root_;
  const bool isOutro_;
};

}  // namespace

void ShowAdvisorScene(const ProtoQuest& quest, std::string suffix) {
  // Goes through the to-do list and is not opened here directly. The suffix is copied, but the
  // quest is held by reference and must live until the scene has closed.
  ToDoList::Instance().Add(std::make_shared<AdvisorSceneController>(ModelRoot::Instance(), quest, suffix));
}

}  // namespace game

BINDABLE(AdvisorSceneViewModel, ScreenModel, RewardAnchor, cells, AdvisorImage, AdvisorModel, AdvisorName, Directive,
         Text, Praise, ButtonText, DoneKey, IsDone, IsTooMuch, OnButtonPressed, CloseDialog);

namespace game {

void RegisterAdvisor() { engine::registerComponents<AdvisorPopViewModel, AdvisorSceneViewModel>(); }

}  // namespace game
