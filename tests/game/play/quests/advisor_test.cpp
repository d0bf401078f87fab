// The scenes of the advisors, and the announcements beside them.
#include "game/play/quests/advisor.h"
#include "engine/ui/label.h"
#include "engine/ui/opacity_group.h"
#include "game/city/board/gameboard_model.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/quests/quest_screens.h"
#include "game/shell/translate.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/modal_controller.h"
#include "game/ui/screens/save_dialogs.h"
#include "game/ui/screens/scrim.h"
#include "game/view/audio/sound_system.h"
#include "tests/game/play/quests/quests.h"
#include "tests/kit/scene/fingers.h"

namespace game {
namespace {

using Advisors = Quests;

TEST_F(Advisors, TheFanfareComesWithTheStampAndOnlyOnce) {
  // Asks whether the sound is playing at this moment, so the test can wait first for its start and
  // then for its end.
  const auto fanfare = [&] { return city.root->SoundSystem->IsSoundEventPlaying("QuestComplete"); };
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  until(fanfare);
  until([&] { return !fanfare(); });
  ToDoList::Instance().Controller()->OnBackButton();
  // Completing the quest is the second occasion on which the fanfare could sound. By now the first
  // one has died away, so any that plays must be new.
  until([&] { return card.GetState() == State::COMPLETE; });
  city.stage.frames(2);
  EXPECT_FALSE(fanfare());
}

TEST_F(Advisors, AnAdvisorIsNotDismissedBeforeThePlayerHasNoticed) {
  ShowAdvisorScene(*db.GetDataByTypeAndId<ProtoQuest>("Quest002"), "intro");
  // Taps the button at some distance from its middle and tells whether the scene has begun to
  // close. The cast to a reference throws if another kind of screen is on top, so a wrong screen
  // can't pass as one that stays open.
  const auto tapButton = [&](float fromMiddle) {  // apart, as they are no double click
    const glm::vec3 button = city.find("Begin")->transform().position() + glm::vec3(fromMiddle, 0, 0);
    kit::Fingers(city.stage).tap(UIContext::Instance().UICamera->worldToScreen(button));
    return dynamic_cast<const ModalController&>(*ToDoList::Instance().Controller()).IsClosing();
  };
  city.stage.frames(24);
  EXPECT_FALSE(tapButton(-50));
  // The same button ignored a tap a moment ago. These few frames more must be enough, so the test
  // holds the delay between two limits.
  city.stage.frames(6);
  EXPECT_TRUE(tapButton(50));
}

// Briefly above the city, and gone before the quest card comes.
TEST_F(Advisors, AnAdvisorCanSpeakWithoutInterrupting) {
  auto& intro = kit::editable<ProtoQuest>(db, "Quest002")->Intro;
  // The record in the database is edited in place, so its former sequence is kept and put back at
  // the end; other tests read the same quest.
  const auto before = std::exchange(intro, {{ProtoQuestSequenceType::ADVISOR_POP_OPEN, "", 2, {}},
                                            {ProtoQuestSequenceType::ADVISOR_POP_CLOSE, "", 0, {}},
                                            {ProtoQuestSequenceType::QUEST_ONSCREEN, "", 0, {}}});
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  // This is the advisor who praises the finished quest. The next quest's intro begins only after
  // that scene is closed.
  ToDoList::Instance().Controller()->OnBackButton();
  // The speech is a panel of the HUD and not a dialog, so it is looked for there. That is why it
  // doesn't interrupt.
  until([&] { return HUDPanels::Instance()->GetTopId() == "AdvisorPopPanel"; });
  const auto* speech = HUDPanels::Instance()->Find("AdvisorPopPanel")->object().below<AdvisorPopViewModel>();
  ASSERT_TRUE(speech);
  EXPECT_EQ(speech->object().find("Words/Bubble/Words")->get<engine::Label>()->text(), T("Dialogs", "Quest002_intro"));
  EXPECT_EQ(speech->AdvisorName(), "AdvisorFern_name");
  // First the card opens, then the city's own panel is on top again, so the speech has not been
  // left behind.
  until([&] { return card.GetState() == State::OPEN; });
  until([&] { return HUDPanels::Instance()->GetTopId() == "CityPanel"; });
  intro = before;
}

TEST_F(Advisors, AGreatMomentRightAfterAnAdvisorHasTheScreenToItself) {
  ShowAdvisorScene(*db.GetDataByTypeAndId<ProtoQuest>("Quest002"), "intro");
  // Asked for while the advisor is speaking, so it has to wait; the next line makes sure that the
  // advisor is still on top.
  ShowAnnouncement(AnnouncementType::CityScore);
  ASSERT_EQ(top(), "AdvisorScene");
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() == "ProjectCompleteDialog"; });
  // The button must not flash up between the two dialogs, and must come back after the last one.
  EXPECT_FALSE(HUDTween::Showing("BuildButton"));
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top().empty(); });
  EXPECT_TRUE(HUDTween::Showing("BuildButton"));
}

TEST_F(Advisors, PraiseAppearsOverABrightCityWithoutBubbles) {
  const auto dark = [] {
    return DialogScrimSystem::Instance().ScrimState.Value() == DialogScrimSystem::State::Dialogs;
  };
  // Without an opacity group nothing has been faded yet, which counts as fully visible.
  const auto signs = [] {
    const auto* group = UIContext::Instance().GuitarPickRoot->get<engine::OpacityGroup>();
    return group ? group->alpha : 1.0f;
  };
  const ProtoQuest& quest = *db.GetDataByTypeAndId<ProtoQuest>("Quest002");
  // The intro darkens the city and leaves the bubbles at 1. The outro keeps the city bright and
  // fades them to 0. The scrim is read at once, but the bubbles are waited for, as they fade.
  for (const bool isDone : {false, true}) {
    ShowAdvisorScene(quest, isDone ? "outro" : "intro");
    ASSERT_EQ(top(), "AdvisorScene");
    EXPECT_EQ(dark(), !isDone);
    until([&] { return signs() == (isDone ? 0 : 1); });
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return top().empty() && !dark(); });
    // Whichever scene it was, the bubbles must be back before the next round, or the hidden ones
    // would spoil it.
    until([&] { return signs() == 1; });
  }
}

// As after a new release, when other records hold the same quests.
TEST_F(Advisors, ASingleQuestIsNotPraisedAsSeveral) {
  // A copy has the same id but another address. Code that compares quests by address would take it
  // for a second quest and choose the plural.
  const ProtoQuest old = *db.GetDataByTypeAndId<ProtoQuest>("Quest002");
  ShowAdvisorScene(old, "outro");
  const engine::SceneObject* header = nullptr;
  until([&] { return (header = engine::World::current().find("Done/Header")) != nullptr; });
  EXPECT_EQ(header->get<engine::Label>()->text(), "Quest done!");
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top().empty(); });
}

TEST_F(Advisors, AnAnnouncementNamesWhatIsNew) {
  city.root->GameboardModel->CityScore.SetValue(1234);
  // The score needs no subject and appears with a separator, 1234 as "1,234". A discovered point
  // is named by its title and not by its id.
  for (const auto& [type, subject, name] : {std::tuple(AnnouncementType::CityScore, "", "1,234"),
                                            {AnnouncementType::EPDiscovered, "EPPink", "Rose point"}}) {
    ShowAnnouncement(type, subject);
    until([&] { return top() == "ProjectCompleteDialog"; });
    city.stage.frames(2);
    EXPECT_EQ(city.find("Dialogs")->children().back()->find("Name")->get<engine::Label>()->text(), name);
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return top().empty(); });
  }
}

// Otherwise its button would invite taps beside the other one's.
TEST_F(Advisors, AnInterruptedAdvisorHidesUntilTheOtherDialogCloses) {
  ShowAdvisorScene(*db.GetDataByTypeAndId<ProtoQuest>("Quest002"), "intro");
  until([&] { return top() == "AdvisorScene"; });
  city.stage.frames(60);
  // The scene is kept by reference now, because the last child will be the other dialog
  // afterwards. The same object must be hidden and then shown again, not replaced.
  const engine::SceneObject& scene = *city.find("Dialogs")->children().back();
  ShowLocalSaveFailure();
  until([&] { return top() == "GenericDialog"; });
  city.stage.frames(30);
  EXPECT_FALSE(scene.active());
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top() == "AdvisorScene"; });
  city.stage.frames(30);
  EXPECT_TRUE(scene.active());
}

TEST_F(Advisors, ALatePopulationGiftNamesTheLatestMilestone) {
  blob.PopulationMilestoneIndex.SetValue(1);
  // 60 people lie past the milestone of 40, so the text must name 40 and not the present number.
  // The space at the end keeps "40" from matching the start of a longer number such as 400.
  for (const auto& [people, expected] : {std::pair(60, "first 40 "), {1300, "1,300 "}}) {
    city.root->GameboardModel->Population.SetValue(people);
    ShowAnnouncement(AnnouncementType::CityPopulationMilestone);
    until([&] { return top() == "ProjectCompleteDialog"; });
    city.stage.frames(2);
    bool isFound = false;
    // Searches all the labels, so the test doesn't depend on which of them bears the number.
    city.find("Dialogs")->each<engine::Label>(
        [&, expected = expected](const engine::Label& label) {
          isFound |= label.text().find(expected) != std::string::npos;
        },
        engine::Search::All);
    EXPECT_TRUE(isFound) << people;
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return top().empty(); });
  }
}

}  // namespace
}  // namespace game
