/*
 * Adds up what waits on one building per currency for its bubble, and plays the departure when it
 * is collected. Each change of the waiting items makes the bubble push fresh sums to the icons
 * below it, and an icon whose sum differs pops up again. Collecting first ends that subscription,
 * then a routine sends the icons off in turn and lets the bubble leave last.
 */
#include "game/play/markers/collect_bubble.h"

#include "base/data/saturating_add.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/currencies.h"
#include "game/data/records/loot.h"
#include "game/play/markers/guitar_pick.h"
#include "game/shell/model_root.h"
#include "game/ui/pickups/flyoff.h"

namespace game {

static const ProtoCityItem* itemOf(std::string_view id) {
  return ModelRoot::Instance().ProtoDB->GetDataByTypeAndId<ProtoCityItem>(id);
}

// ---- the bubble

void BuildingCollectViewModel::Initialize(const BoardWallet::WaitingItems& waitingItems) {
  // Kept as a pointer, so the collection must outlive its use here. It is set before the inherited
  // Initialize, so bindings read there find the amounts.
  waitingItems_ = &waitingItems;
  waitingSubscription_ =
      waitingItems.CollectionModified.on(engine::safely([this](const auto&) { onWaitingModified(); }));
  Initialize();
  onWaitingModified();
}

void BuildingCollectViewModel::onDestroyed() {
  waitingSubscription_.end();
  ViewModelBase::onDestroyed();
}

void BuildingCollectViewModel::onWaitingModified() {
  NotifyAllPropertiesChanged();
  object().each<BuildingCollectIconViewModel>(
      [this](BuildingCollectIconViewModel& icon) { icon.SetAmount(AmountOf(icon.Item())); }, engine::Search::All);
}

std::vector<std::string> BuildingCollectViewModel::GetItems() const {
  std::vector<std::string> items;
  for (const Currency& currency : kCurrencies) {
    if (AmountOf(currency.id) > 0) items.emplace_back(currency.id);
  }
  return items;
}

// Sums by picture, not by id: 30 coins plus 12 of another item with the same Icon give 42. Unknown
// ids count as 0.
int32_t BuildingCollectViewModel::AmountOf(std::string_view currency) const {
  const ProtoCityItem* currencyItem = itemOf(currency);
  int32_t sum = 0;
  if (!waitingItems_ || !currencyItem) return sum;
  for (const auto& [id, amount] : waitingItems_->Items()) {
    const ProtoCityItem* item = itemOf(id);
    if (item && item->Icon == currencyItem->Icon) sum = base::saturatingAdd(sum, amount);
  }
  return sum;
}

// One icon gives 92, three give 92 + 2 * 66 = 224. An empty bubble counts as one icon, which also
// keeps the unsigned size from wrapping below 0.
float BuildingCollectViewModel::GetWidth() const {
  constexpr float kOneItemWidth = 92, kNextItemWidth = 66;
  return kOneItemWidth + kNextItemWidth * static_cast<float>(std::max<size_t>(GetItems().size(), 1) - 1);
}

// Asks isFirst for all icons now, as the answers may change once the save is updated, while the
// icons leave over many frames.
void BuildingCollectViewModel::Collect(const std::function<bool(const std::string& item)>& isFirst) {
  waitingSubscription_.end();  // later earnings belong to the next bubble
  Icons icons;
  std::vector<bool> areDiscoveries;
  object().each<BuildingCollectIconViewModel>([&](BuildingCollectIconViewModel& icon) {
    icons.emplace_back(&icon);
    areDiscoveries.push_back(isFirst(icon.Item()));
  });
  start(collectIcons(engine::Ref<BuildingCollectViewModel>(this), std::move(icons), std::move(areDiscoveries)));
}

// Takes its arguments by value and checks the references after each wait, because the bubble or an
// icon may be destroyed meanwhile.
engine::Routine BuildingCollectViewModel::collectIcons(engine::Ref<BuildingCollectViewModel> self, Icons icons,
                                                       std::vector<bool> areDiscoveries) {
  const Flyoff::DialogDelay dialogDelay(false);  // the player sees what they have found before it is celebrated
  for (size_t i = 0; i < icons.size(); ++i) {
    if (i > 0) co_yield engine::Seconds{self->secondsBetweenFlyoffs};
    if (!self) co_return;
    if (icons[i]) icons[i]->Collect(areDiscoveries[i]);
  }
  // Only fading icons count as leaving; the others were hidden at once and hold nothing up.
  while (std::ranges::any_of(icons, [](const auto& icon) { return icon && icon->IsLeaving(); }))
    co_yield engine::NextFrame{};
  if (auto* bubble = self ? self->object().get<GuitarPick>() : nullptr) bubble->Leave();
}

// ---- its icons

void BuildingCollectIconViewModel::Initialize(ViewModelBase* parent, std::span<const base::Any> models) {
  if (const auto* item = models.empty() ? nullptr : models.front().as<std::string>()) itemId_ = *item;
  ViewModelBase::Initialize(parent, models);
  if (const auto* bubble = dynamic_cast<const BuildingCollectViewModel*>(parent)) amount_ = bubble->AmountOf(itemId_);
  NotifyAllPropertiesChanged();
}

std::string BuildingCollectIconViewModel::GetIcon() const {
  const ProtoCityItem* item = itemOf(itemId_);
  return item ? item->Icon : "";
}

void BuildingCollectIconViewModel::SetAmount(int32_t amount) {
  // Without this, a change in one currency would make the icons of all the others pop up too.
  if (amount == amount_) return;
  amount_ = amount;
  popUpSeconds_ = 0;
  NotifyPropertyChanged("GetAmount");
}

void BuildingCollectIconViewModel::onUpdate() {
  const float duration = ScaleInCurve.lastTime();
  if (popUpSeconds_ >= duration) return;
  // Clamped to the duration, so the last step sets a scale of exactly 1 and later frames return
  // early.
  popUpSeconds_ = std::min(popUpSeconds_ + engine::frameSeconds(), duration);
  transform().setLocalScale(glm::vec3(popUpSeconds_ < duration ? ScaleInCurve.at(popUpSeconds_) : 1));
}

void BuildingCollectIconViewModel::Collect(bool isFirst) {
  // An inactive icon is hidden at once even if it is a discovery, so the bubble doesn't wait for
  // it.
  if (!isFirst || !object().active()) return SetProperty(iconAlpha_, 0.0f, "GetIconAlpha");
  if (LabelParent) LabelParent->setActive(false);
  fadeRoutine_ = start(fade());
}

engine::Routine BuildingCollectIconViewModel::fade() {
  // Both curves share one clock: with 0.5 and 0.8 seconds the fade lasts 0.8.
  const float duration = std::max(YOut.lastTime(), IconAlphaOut.lastTime());
  for (float elapsedSeconds = 0; elapsedSeconds < duration;) {
    elapsedSeconds += engine::frameSeconds();
    SetProperty(yHeight_, YOut.at(elapsedSeconds), "GetYHeight");
    SetProperty(iconAlpha_, IconAlphaOut.at(elapsedSeconds), "GetIconAlpha");
    co_yield engine::NextFrame{};
  }
}

}  // namespace game
