/*
 * Feeds the loading screen, the bar and the panel of a visit with values that can change while
 * they are shown. Each view model subscribes to its sources and answers a change with a property
 * notification; the getters then read the current value. The two that show the host's name share
 * tokenOf().
 */
#include "game/social/visit_views.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/ui/text/markup.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/records/currencies.h"
#include "game/play/hud/hud_screens.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/social/chat_row.h"
#include "game/social/emoji_handle.h"

namespace game {

static sdk::localization::TokenPtr tokenOf(const Observable<std::string>* name) {
  // The name is a player's own text, so its markup is escaped. Before a name has been set,
  // "Unknown" stands in, and without a localization package there is no token.
  LocalizationPackage* words = Localization();
  return words ? words->Translator().TN(name ? engine::escapeMarkup(name->Value()) : "Unknown") : nullptr;
}

void LoadingScreenViewModel::Initialize(const Observable<std::string>& hostName, const Observable<float>& progress) {
  // Only the addresses are kept, so both values must outlive their use here.
  hostName_ = &hostName;
  progress_ = &progress;
  ViewModelBase::Initialize();
  listen(hostName.Changed, [this] { NotifyPropertyChanged("GetHostName"); });
  listen(progress.Changed, [this] { NotifyPropertyChanged("GetProgress"); });
  NotifyAllPropertiesChanged();
}
sdk::localization::TokenPtr LoadingScreenViewModel::GetHostName() const { return tokenOf(hostName_); }

void VisitBarViewModel::SetHost(int64_t host, const Observable<std::string>& hostName) {
  // The bar can be given one host after another: it is initialized once, and the subscription
  // below replaces the one to the former name.
  if (!IsInitialized()) Initialize();
  hostName_ = &hostName;
  figure_ = PersonModelOf(host);
  nameSubscription_ = hostName.Changed.on(engine::safely([this] { NotifyPropertyChanged("GetHostName"); }));
  NotifyAllPropertiesChanged();
}
sdk::localization::TokenPtr VisitBarViewModel::GetHostName() const { return tokenOf(hostName_); }

void VisitBarViewModel::GoHome() { LeaveVisit(); }

void VisitBarViewModel::onEnabled() {
  ViewModelBase::onEnabled();
  start(shine());
}

// Glows from dark to bright and back, `GlowFrequency` times a second.
engine::Routine VisitBarViewModel::shine() {
  for (float elapsed = 0;; elapsed += engine::frameSeconds()) {
    const float a = elapsed * GlowFrequency - std::floor(elapsed * GlowFrequency);
    // A parabola over the fraction of the cycle: 0 gives 0, 0.25 gives 0.75, 0.5 gives the full 1,
    // and towards 1 it falls back to 0.
    glow_ = 4 * a * (1 - a);
    NotifyPropertyChanged("GetGlow");
    co_yield engine::NextFrame{};
  }
}

// Null while there is no model; the panel's getters then return 0.
static GameboardModel* board() {
  const ModelRoot* root = ModelRoot::Current();
  return root ? root->GameboardModel : nullptr;
}

void VisitPanelViewModel::Initialize(const CityRoot& root, int64_t host) {
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
  if (auto* emoji = object().below<EmojiHandleViewModel>(engine::Search::All)) emoji->Initialize(root, host);
}
int32_t VisitPanelViewModel::GetCityScore() const { return board() ? board()->CityScore.Value() : 0; }
int32_t VisitPanelViewModel::GetPopulation() const { return board() ? board()->Population.Value() : 0; }
int32_t VisitPanelViewModel::GetCoinsPerHour() const {
  return board() ? static_cast<int32_t>(board()->GetAverageCurrencyPerHourObservable(kCoin).Value()) : 0;
}

void VisitPanelViewModel::onEnabled() {
  ViewModelBase::onEnabled();
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->GameboardModel) return;
  const auto follow = [this](const INotifyOnChanged& value, const char* name) {
    subscriptions_ += value.Changed.on(engine::safely([this, name] { NotifyPropertyChanged(name); }));
    // Notifies once straight away, because the value may have changed while the panel was disabled
    // and not subscribed.
    NotifyPropertyChanged(name);
  };
  follow(root->GameboardModel->CityScore, "GetCityScore");
  follow(root->GameboardModel->Population, "GetPopulation");
  follow(root->GameboardModel->GetAverageCurrencyPerHourObservable(kCoin), "GetCoinsPerHour");
}

void VisitPanelViewModel::onDisabled() {
  // Pairs with onEnabled(), which would otherwise add a second set of subscriptions each time the
  // panel returns.
  subscriptions_.end();
  ViewModelBase::onDisabled();
}

}  // namespace game
