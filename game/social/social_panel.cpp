/*
 * Shows the neighbours' panel through the to-do list and connects its view model with the chat.
 * ShowSocialPanel adds a controller, whose Initialize reserves the screen's room and passes the
 * wanted page to Open. Open binds the chat, the input field and the social button's view model.
 * The latter keeps the last page and the unsent text between two openings, so select and
 * OnInputChanged write to it.
 */
#include "game/social/social_panel.h"

#include "base/data/guid.h"
#include "base/text/text.h"
#include "engine/ui/pointer/event_system.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/hud/hud_room.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/social/social_screens.h"
#include "game/ui/widgets/button_groups.h"

namespace game {

class SocialPanelController final : public PanelController {
 public:
  explicit SocialPanelController(std::optional<SocialPage> page) : PanelController("SocialPanel", MID), page_(page) {}

  void Exit() override {
    // Without a hold Initialize has not changed the room, and the bottom bar is left as it is.
    if (roomHold_) ButtonGroupViewModel::Force("BottomBar", "CityPanel");
    PanelController::Exit();
  }

 protected:
  void Initialize(engine::SceneObject& object) override {
    roomHold_ = HoldRoom({.alsoHidden = {pieces::kTopBar, pieces::kDebugButton},
                          .shownInstead = {pieces::kDebugButtonAlt},
                          .panel = pieces::kNoPanel,
                          .pausesQuests = true,
                          .hidesQuestCard = true});
    auto* panel = object.below<SocialPanelViewModel>(engine::Search::All);
    if (!panel) return Exit();
    panel->Controller = std::static_pointer_cast<ModalController>(shared_from_this());
    panel->Open(page_);
  }

 private:
  const std::optional<SocialPage> page_;
};

void ShowSocialPanel(std::optional<SocialPage> page) {
  ToDoList::Instance().Add(std::make_shared<SocialPanelController>(page));
}
// Looks at the list's current controller only; a panel that still waits in the list does not
// count.
bool IsSocialPanelOnTop() { return dynamic_cast<SocialPanelController*>(ToDoList::Instance().Controller()) != nullptr; }

void SocialPanelViewModel::Open(std::optional<SocialPage> page) {
  const ModelRoot& root = ModelRoot::Instance();
  chat_ = root.ChatManager->GetChat(ChatManager::kTempTallmastConversationId);
  button_ = engine::Ref<SocialButtonViewModel>(SocialButtonViewModel::Instance());
  Initialize();
  if (chat_)
    listen(chat_->ChatDataFetched, [this] { SetProperty(hasUnsentText_, false, "HasUnsentText"); });  // connected again
  if (Input) {
    listen(Input->edited, [this] { OnInputChanged(); });
  }
  if (button_) {
    const auto badges = [this] {
      NotifyPropertiesChanged({"HasChatBadge", "GetChatBadge", "HasGameBadge", "HasContestBadge"});
    };
    listen(button_->UnreadMessageCount.Changed, badges);
    listen(button_->NewMinigame.Changed, badges);
    listen(button_->NewRank.Changed, badges);
    listen(button_->HasMinigameToPlay.Changed, [this] { NotifyPropertyChanged("HasMinigameToPlay"); });
    selected_ = button_->LastPanel();
    if (Input) Input->setText(button_->UnsentMessage);
  }
  // A page that was asked for goes before the last one. Either way select stores it in the button
  // and so clears that page's mark.
  select(page.value_or(selected_));
  if (Chat) Chat->Initialize(*this, chat_, root.MinigameSystem);  // knows by now whether it is in sight
  NotifyAllPropertiesChanged();
}

void SocialPanelViewModel::select(SocialPage page) {
  selected_ = page;
  if (button_) button_->SetLastPanel(page);
  NotifyPropertyChanged("SelectedPanel");
}

void SocialPanelViewModel::OnChatSubmit() {
  if (!Input) return;
  // Copied before the field is cleared, as OnInputChanged then empties the button's UnsentMessage
  // too. Text of blanks alone is cleared as well, but not sent.
  const std::string text = Input->text();
  Input->setText("");
  engine::EventSystem::current().select(&Input->object());  // the button has taken the keyboard from it
  OnInputChanged();
  if (base::trim(text).empty() || !chat_) return;
  // Text that could not be sent keeps its mark: the services may have it, and only their answer was lost.
  const std::string guid = text == unsentText_ ? unsentGuid_ : base::Guid::random().text();
  base::Value about = ChatMessage::Meta(ChatMessage::MessageType::Chat);
  about.asMap().set(ChatMessage::kMetadataKeyGuid, guid);
  // Has to follow the choice of guid, which compares with the old text. Once empty it matches no
  // later message, since blank text has returned above, so the old unsentGuid_ is not used again.
  unsentText_.clear();
  const auto sendTask = chat_->SendMessage(text, about, PlayersCulture().language());
  // The answer may come after the panel has gone, so the button is captured on its own and takes
  // the text if it holds no other draft. In an open panel the text returns only to an empty field,
  // never over what has been typed since.
  sendTask.onEnd([self = engine::Ref<SocialPanelViewModel>(this), button = button_, text, guid, sendTask] {
    (void)sendTask.errors();
    if (sendTask.succeeded() && sendTask.value().IsSuccessful()) return;
    if (!self && button && button->UnsentMessage.empty())
      button->UnsentMessage = text;  // shown when the panel opens again
    if (!self || !self->Input->text().empty()) return;
    self->unsentText_ = text;
    self->unsentGuid_ = guid;
    self->Input->setText(text);
    self->OnInputChanged();
    // Must come after OnInputChanged, which sets the same property to false.
    self->SetProperty(self->hasUnsentText_, true, "HasUnsentText");
    if (self->Chat) self->Chat->ShowNewest();  // the notice has taken some of the list's room
  });
}

}  // namespace game
