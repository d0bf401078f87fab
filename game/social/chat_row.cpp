/*
 * Turns one message, or one contest entry, into the values that a row in the social panel shows.
 * Initialize stores the message and its surroundings and subscribes to the sender's name and
 * minigame flag. After that the getters work out their results afresh on each call, and the
 * notifications tell the view which of them to read again. Initialize has to run before getters
 * that go through root_, such as IsSelf, are used on a row with a message. A countdown routine
 * refreshes the cooldown while it lasts.
 */
#include "game/social/chat_row.h"

#include <algorithm>

#include "base/tasks/clock.h"
#include "base/text/format.h"
#include "engine/scene/safely.h"
#include "engine/ui/text/markup.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/records/presentation.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/minigame/minigame_day.h"
#include "game/play/minigame/minigame_system.h"
#include "game/play/tasks/delivery.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/social/social_panel.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/set_minigame_result.h"

// The notifications below pass these names as strings, so a renamed member has to be changed in
// both places.
BINDABLE(ChatMessageViewModel, ViewModelBase, BeginsNews, Name, GetOwnName, NameToken, Time, GetAge, GetAgeKey, Message,
         IsSelf, GetSide, HasMinigame, CanVisit, GetFigure, GetMinigameId, GetMinigameBuilding, GetMinigameIcon,
         PlayButtonIcons, GetTeamGameCooldown, IsTeamGameCooldown, GetRank, GetContestRank, GetMedal, GetRankOrdinal,
         GetRankLocKey, GetRep, GetQuestsUntilContest, OnEditPressed, PlayTeamGame);

namespace game {

// Nobody else looks like the player.
std::string PersonModelOf(int64_t player) {
  if (ModelRoot::Instance().LocalPlayerInfo->Pid.Value().Value() == player) return "models/person_teal";
  constexpr const char* kFigures[] = {"person_plum",   "person_green", "person_pink", "person_red",
                                      "person_orange", "person_blue",  "person_gold"};
  // The id picks the figure, so a neighbour looks the same in each row: id 15 gives 15 % 7 = 1,
  // person_green. The unsigned cast keeps a negative id from giving a negative index.
  return std::string("models/") + kFigures[static_cast<uint64_t>(player) % std::size(kFigures)];
}

// The row keeps plain pointers to the root, the contest and the two cached values, so these must
// outlive it or be replaced by another call.
void ChatMessageViewModel::Initialize(const ModelRoot& root, ViewModelBase& owner, ChatMessagePtr message,
                                      const Contest* contest) {
  root_ = &root;
  // This comes before the lookups below, because sender() reads message_.
  message_ = std::move(message);
  contest_ = contest;
  playerName_ = &root.PlayerNameCache->GetPlayerName(sender());
  hasMinigame_ = &root.PlayerNameCache->GetPlayerMinigame(sender(), root.GameboardModel->CityId.Value());
  ViewModelBase::Initialize(&owner);
  // Ends the subscriptions of an earlier call, so a row that is initialized again no longer reacts
  // to its former sender.
  subscriptions_.end();
  subscriptions_ += playerName_->Changed.on(engine::safely([this] {
    NotifyPropertiesChanged({"Name", "GetOwnName", "NameToken"});
  }));
  // Both properties depend on this one flag, with opposite results for a neighbour.
  subscriptions_ += hasMinigame_->Changed.on(engine::safely([this] {
    NotifyPropertyChanged("HasMinigame");
    NotifyPropertyChanged("CanVisit");
  }));
  NotifyAllPropertiesChanged();
  startCooldown();
}

// Rows are also made on hidden pages; the countdown starts once they are visible.
void ChatMessageViewModel::onEnabled() {
  ViewModelBase::onEnabled();
  startCooldown();
}
void ChatMessageViewModel::startCooldown() {
  // The message is tested first: a row enabled before Initialize has no root_ yet, and reading the
  // cooldown would dereference it. The running check prevents a second countdown, since both
  // Initialize and onEnabled come here.
  if (message_ && object().active() && !cooldownRoutine_.running() && GetTeamGameCooldown() > 0)
    cooldownRoutine_ = start(runCooldown());
}

void ChatMessageViewModel::MinigameDataChanged() {
  NotifyPropertiesChanged({"GetMinigameId", "GetMinigameBuilding", "GetMinigameIcon", "PlayButtonIcons",
                           "GetTeamGameCooldown", "IsTeamGameCooldown"});
}

engine::Routine ChatMessageViewModel::runCooldown() {
  // The remaining time is read again each round instead of being counted down here, so the row
  // follows the minigame system. IsTeamGameCooldown stays true throughout the loop and is
  // announced only at its end.
  while (GetTeamGameCooldown() > 0) {
    NotifyPropertyChanged("GetTeamGameCooldown");
    co_yield engine::Seconds{0.33};
  }
  NotifyPropertyChanged("IsTeamGameCooldown");
}

// ---- who, when and what --------------------------------------------------------------------------------------------

std::string ChatMessageViewModel::GetOwnName() const {
  // A name equal to the default one for this id counts as not chosen yet.
  return Name() == PlayerNameCache::GetDefaultName(sender()) ? T("MainScreen", "Default_Wizard_Name") : Name();
}

sdk::localization::TokenPtr ChatMessageViewModel::NameToken() const {
  LocalizationPackage* words = Localization();
  // Players choose their names, so markup characters in them must show as text and not act as
  // formatting.
  return words ? words->Translator().TN(engine::escapeMarkup(Name())) : nullptr;
}

// The clocks of phones differ: a neighbour's message can't be from the future.
int32_t ChatMessageViewModel::GetAge() const {
  if (!message_) return 0;
  const int64_t seconds = (base::utcNow() - message_->CreationTime).ticks / base::TimeSpan::kSecond;
  // The upper limit keeps the cast to 32 bits from overflowing.
  return static_cast<int32_t>(std::clamp<int64_t>(seconds, 0, INT32_MAX));
}

std::string ChatMessageViewModel::Time() const {
  const int64_t age = GetAge();
  // Only the largest unit is shown and the rest is dropped: 7325 seconds are 2 hours, 2 minutes
  // and 5 seconds, and give "(2h ago)".
  const int64_t days = age / 86400, hours = age / 3600 % 24, minutes = age / 60 % 60;
  if (days >= 1) return base::format("({0}d ago)", days);
  if (hours >= 1) return base::format("({0}h ago)", hours);
  return minutes < 1 ? base::format("({0}s ago)", age % 60) : base::format("({0}m ago)", minutes);
}

bool ChatMessageViewModel::IsSelf() const {
  return message_ && root_->LocalPlayerInfo->IsLocalPlayer(message_->Sender);
}

ChatMessageViewModel::Side ChatMessageViewModel::GetSide() const {
  const base::Value failed(static_cast<int32_t>(ChatMessage::MessageType::ConnectFailed));
  const bool isFromHere = message_ && message_->Id == 0;
  // Tested before IsSelf, so a failed connection is shown as trouble whoever the sender is.
  if (isFromHere && message_->Metadata[ChatMessage::kMetadataKeyType] == failed) return Side::TROUBLE;
  return IsSelf() ? Side::OWN : Side::THEIRS;
}

std::string ChatMessageViewModel::GetFigure() const { return PersonModelOf(sender()); }

// ---- the neighbour's game of the day -------------------------------------------------------------------------------

static int32_t seedOf(int64_t player) { return MinigameDay::Seed(MinigameDay::Today(), player); }

// Derived from today's date and the sender, not stored in the message, so the same row can name
// another game after the day changes.
std::string ChatMessageViewModel::GetMinigameId() const { return MinigameDay::GetMinigameForPlayer(seedOf(sender())); }

std::string ChatMessageViewModel::GetMinigameBuilding() const {
  // Every id except BasketballVisit falls to the stadium.
  return GetMinigameId() == "BasketballVisit" ? "Basketball Arena" : "Soccer Stadium";
}

std::string ChatMessageViewModel::GetMinigameIcon() const {
  const auto* record = root_->ProtoDB->GetDataByTypeAndId<ProtoMinigame>(GetMinigameId());
  return record ? record->Icon : "";
}

// A game that the player has left at another neighbour's continues here, with the prizes that it began with.
int32_t ChatMessageViewModel::prizeSeed() const {
  const std::string minigame = GetMinigameId();
  const auto cityData = root_->GameboardModel->City();
  // 0 means that this game was not left at anyone's, and the start day is then not looked up.
  const int64_t host = cityData ? cityData->MinigameHosts.valueOr(minigame, 0) : 0;
  const auto* winnings = root_->LocalPlayerInfo->Blob.Minigames.TryGetValue(minigame);
  const auto* day = host > 0 && winnings ? (*winnings)->find(SetMinigameResult::kStartDayId) : nullptr;
  // A game begun on day 100 at host 42 keeps the seed of (100, 42), even in the row of neighbour
  // 57 on day 101.
  return day ? MinigameDay::Seed(day->Value(), host) : seedOf(sender());
}

std::vector<std::string> ChatMessageViewModel::PlayButtonIcons() const {
  std::vector<std::string> icons;
  for (const std::string& currency : MinigameDay::GetCurrenciesForPlayer(prizeSeed())) {
    const auto* item = root_->ProtoDB->GetDataByTypeAndId<ProtoCityItem>(currency);
    // An unknown currency still adds an empty entry, so the icons keep the positions of their
    // currencies.
    icons.push_back(item ? item->FontSprite : "");
  }
  return icons;
}

int32_t ChatMessageViewModel::GetTeamGameCooldown() const {
  const MinigameSystem* games = root_->MinigameSystem;
  // The cooldown belongs to the game, not the neighbour: rows with the same minigame share it.
  return games ? static_cast<int32_t>(games->GetCooldownSeconds(GetMinigameId())) : 0;
}

void ChatMessageViewModel::PlayTeamGame() {
  // A sender of 0 means that there is no message or no known player, so there is no city to visit.
  if (IsSelf() || sender() < 1) return;
  ShowVisit(sender(), "0", GetMinigameId());
  if (auto* panel = object().above<SocialPanelViewModel>()) panel->CloseDialog();
}

void ChatMessageViewModel::OnEditPressed() {
  if (auto* chat = object().above<ChatPanelViewModel>()) chat->OpenNameChangeDialog();
}

// ---- the neighbour's place in the contest --------------------------------------------------------------------------

ChatMessageViewModel::RankState ChatMessageViewModel::OrdinalOf(int32_t rank) {
  const int32_t last = rank % 10, teens = rank % 100;
  // 21 ends in 1 and gives FIRST, while 112 has 12 as its last two digits and gives OTHER. Ranks
  // ending in 0 are OTHER too.
  if (last < 1 || last > 3 || (teens >= 11 && teens <= 13)) return RankState::OTHER;
  // Relies on FIRST, SECOND and THIRD being 0, 1 and 2.
  return static_cast<RankState>(last - 1);
}

int32_t ChatMessageViewModel::GetRank() const { return contest_ ? contest_->GetRank(sender()) : 1; }

std::string ChatMessageViewModel::GetRankLocKey() const {
  // Indexed by RankState, so the order must match that enum.
  constexpr const char* kRankKeys[] = {"ChatRankFirst", "ChatRankSecond", "ChatRankThird", "ChatRankOther"};
  return kRankKeys[static_cast<int32_t>(GetRankOrdinal())];
}

// The player's own points need no services.
int32_t ChatMessageViewModel::GetRep() const {
  if (!contest_) return 0;
  return IsSelf() ? root_->LocalPlayerInfo->Blob.Rep[contest_->contestNum] : contest_->GetScore(sender());
}

int32_t ChatMessageViewModel::GetMedal() const {
  // Points are required as well: rank 2 with 0 points earns nothing. This also keeps rows without
  // a contest free of medals, as GetRank gives 1 there but GetRep gives 0.
  const bool hasMedal = GetRep() > 0 && GetRank() <= 3;
  return hasMedal && root_->ChatManager->AreFetched() ? GetRank() : 0;  // until then, the neighbours are unknown
}

int32_t ChatMessageViewModel::GetQuestsUntilContest() const {
  return contest_ && IsSelf() ? Deliveries::QuestsUntilUnlocked(*root_->Systems) : 0;
}

void RegisterChatRow() { engine::registerComponent<ChatMessageViewModel>(); }

}  // namespace game
