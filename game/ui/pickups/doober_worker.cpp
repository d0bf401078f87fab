#include "game/ui/pickups/doober_worker.h"

#include "base/data/per_run.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/currencies.h"
#include "game/data/records/daily_task.h"
#include "game/shell/city_covered.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/pickups/item_cap.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {

// In the order of the counters: what the city earns, then the player's good deeds.
const std::vector<const char*>& itemsInCounterOrder() {
  static const std::vector<const char*> items = [] {
    std::vector<const char*> ids;
    for (const Currency& currency : kCurrencies) ids.push_back(currency.id);
    ids.push_back("Rep");
    return ids;
  }();
  return items;
}
constexpr int32_t kUncappedAmount = 10000, kMaxIconsInRow = 50, kMaxIconsAtOnce = 10, kMinIconsInRow = 8,
                  kAmountPerIcon = 5;

int32_t capOf(const CitySystems& systems, const std::string& item) {
  const int32_t cap = std::max(GetEnhancementItemCap(systems.Session.ProtoDB, systems.Session.LocalBlob, item),
                               GetDynamicQuestItemCap(systems, item));
  return cap < 1 ? kUncappedAmount : cap;
}

}  // namespace

int32_t GetDynamicQuestItemCap(const CitySystems& systems, const std::string& item) {
  const base::OptText& id = systems.GameboardModel->DynamicQuestId.Value();
  const auto* quest = id ? systems.Session.ProtoDB.GetDataByTypeAndId<ProtoDynamicQuest>(*id) : nullptr;
  int32_t cap = 0;
  if (quest && quest->goal1 && quest->goal1->item == item) cap = std::max(cap, quest->goal1->amount);
  if (quest && quest->goal2 && quest->goal2->item == item) cap = std::max(cap, quest->goal2->amount);
  return cap;
}

std::vector<int32_t> GetNumDoobersPerSpawnForDooberAmount(int32_t amount) {
  if (amount < 4) return std::vector<int32_t>(static_cast<size_t>(std::max(amount, 0)), 1);
  // The sizes of the batches follow a parabola: few icons at first, most in the middle, few at the end.
  constexpr float kAreaCorrection = 1.2f;  // the area by which `steepness` divides is a little too large
  const int32_t count = static_cast<int32_t>(2 * std::sqrt(static_cast<float>(amount))) + amount / 20;
  const float middle = static_cast<float>(count) * 0.5f;
  const float steepness =
      static_cast<float>(amount) / (middle * (middle * static_cast<float>(count)) + middle * (middle * middle) / -3);
  std::vector<int32_t> batches;
  float carried = 0;
  for (int32_t i = 0; i < count; ++i) {
    const float fromMiddle = static_cast<float>(i) + 0.5f - middle;
    const float share = (middle * (middle * steepness) - steepness * fromMiddle * fromMiddle) * kAreaCorrection;
    int32_t batch = 1;
    if (share > 1) {
      batch = static_cast<int32_t>(share);
      carried += share - static_cast<float>(batch);
      if (carried >= 1) {
        ++batch;
        --carried;
      }
    }
    batches.push_back(batch);
  }
  return batches;
}

// Where the icons of a kind start: at their source, or where it last was once it is gone.
struct DooberWorker::StartPlace {
  explicit StartPlace(SceneObject& from)
      : source(&from), place(&engine::makeObject("Doobers leave here", parentFor(from))) {
    place->setLayers(from.layer());  // seen by the same camera
    follow();
  }
  ~StartPlace() { engine::destroy(place); }
  bool isInCity() const { return place && !place->parent(); }
  void follow() const {
    if (source && place) place->transform().setPosition(source->transform().position());
  }
  // A canvas draws all its children, whatever their layer.
  static SceneObject* parentFor(const SceneObject& from) {
    const UIContext& context = UIContext::Instance();
    return context.UICamera && engine::cameraOf(from) == context.UICamera.get() ? context.DooberRoot->parent()
                                                                                : nullptr;
  }
  const Ref<SceneObject> source, place;
};

DooberWorker::DooberWorker(const CitySystems& systems, Winnings winnings, std::string overrideId)
    : systems_(systems), winnings_(std::move(winnings)), overrideId_(std::move(overrideId)) {
  for (const char* id : itemsInCounterOrder()) {
    int32_t* amount = winnings_.find(id);
    if (!amount) continue;
    *amount = std::min(*amount, capOf(systems_, id));
    if (*amount <= 0) continue;
    kinds_[id];
    maxAmount.SetValue(std::max(maxAmount.Value(), *amount));
  }
}

const Observable<float>* DooberWorker::ShareToStart(const std::string& id) const {
  const auto found = kinds_.find(id);
  return found == kinds_.end() ? nullptr : found->second.shareToStart.get();
}

bool DooberWorker::HaveAllStarted() const {
  return std::ranges::all_of(kinds_, [](const auto& kind) { return kind.second.shareToStart->Value() <= 0; });
}

// To the counters of the currencies, and also to the button of a quest that needs them.
std::vector<DooberWorker::Stream> DooberWorker::streams(const Anchor& anchor, bool atOnce) {
  std::vector<Stream> allStreams;
  const UIContext& context = UIContext::Instance();
  const auto* container = context.DooberRoot ? context.DooberRoot->get<DooberParamContainer>() : nullptr;
  if (!container) return allStreams;
  for (const char* id : itemsInCounterOrder()) {
    if (!kinds_.count(id)) continue;
    const DooberParams* authored = container->GetDooberParamsByName(overrideId_.empty() ? id : overrideId_);
    if (!authored) continue;
    const int32_t amount = *winnings_.find(id);
    // The largest prize takes two seconds, smaller ones less. Only as many icons are used as can start one by one
    // within that time; all at once they would fly as one lump.
    const float longestTime = 2 - authored->Duration();
    const float time = 2 * static_cast<float>(amount) / static_cast<float>(maxAmount.Value()) - authored->Duration();
    const int32_t fit = longestTime > 0 ? static_cast<int32_t>(kMaxIconsInRow * time / longestTime) : 0;
    const int32_t enough =
        atOnce ? std::max(kMaxIconsAtOnce / static_cast<int32_t>(kinds_.size()), 1) : std::max(fit, kMinIconsInRow);
    const int32_t icons = std::min(enough, (amount + kAmountPerIcon - 1) / kAmountPerIcon);
    Stream stream{id, *authored, GetNumDoobersPerSpawnForDooberAmount(icons)};
    for (const int32_t batch : stream.batches) stream.iconCount += batch;
    if (!atOnce)
      stream.params.DelayBetweenSpawns =
          std::max(authored->DelayBetweenSpawns, time / static_cast<float>(stream.batches.size()));
    if (SceneObject* from = anchor ? anchor(id) : nullptr) {
      stream.start = std::make_shared<const StartPlace>(*from);
      stream.params.StartTarget = stream.start->place;
    }
    const bool isWanted = GetDynamicQuestItemCap(systems_, id) >= 1 && context.DynamicQuestButton;
    if (isWanted) stream.iconCount *= 2;
    expectedIconCount_ += stream.iconCount;
    allStreams.push_back(stream);
    if (!isWanted) continue;
    stream.params.EndTarget = context.DynamicQuestButton;
    allStreams.push_back(stream);
  }
  return allStreams;
}

bool DooberWorker::isCityThere() const {
  const ModelRoot* root = ModelRoot::Current();
  return root && root->Systems == &systems_;
}

void DooberWorker::begin() {
  const UIContext& context = UIContext::Instance();
  yieldsToDialogs_ = !CityCoverHolds().held();
  if (yieldsToDialogs_) context.DooberRoot->root().start(landWhenDialogOpens(shared_from_this()));
}

// No icon flies across a dialog: if one opens, icons in the air arrive at once.
engine::Routine DooberWorker::landWhenDialogOpens(std::shared_ptr<DooberWorker> self) {
  const Flyoff::DialogDelay dialogDelay;
  while (self->landedIconCount_ < self->expectedIconCount_) {
    if (CityCoverHolds().held()) {
      for (const Ref<SceneObject>& icon : std::exchange(self->flying_, {})) engine::destroy(icon);
    }
    co_yield engine::NextFrame{};
  }
}

void DooberWorker::Run(const Anchor& anchor, const Pauses& pauses, std::function<void()> onDone) {
  std::vector<Stream> allStreams = streams(anchor, pauses.atOnce);
  begin();
  UIContext::Instance().DooberRoot->root().start(
      run(shared_from_this(), std::move(allStreams), pauses, std::move(onDone)));
}

void DooberWorker::FlyWithoutCounting(const Anchor& anchor) {
  raisesCounters_ = false;
  const std::vector<Stream> allStreams = streams(anchor);
  begin();
  for (const Stream& stream : allStreams)
    UIContext::Instance().DooberRoot->root().start(spawn(shared_from_this(), stream));
}

engine::Routine DooberWorker::run(std::shared_ptr<DooberWorker> self, std::vector<Stream> streams, Pauses pauses,
                                  std::function<void()> onDone) {
  base::Hold frozen = self->systems_.GameboardModel->FreezeInventory(self->winnings_.keys());
  if (pauses.before > 0) co_yield engine::RealSeconds{pauses.before};
  SceneObject& host = UIContext::Instance().DooberRoot->root();
  for (size_t i = 0; i < streams.size(); ++i) {
    if (i > 0 && streams[i].id != streams[i - 1].id && pauses.between > 0) co_yield engine::Seconds{pauses.between};
    host.start(spawn(self, streams[i]));
  }
  if (pauses.minimum > 0) {
    co_yield engine::RealSeconds{pauses.minimum};
  } else {
    co_yield engine::NextFrame{};
  }
  while (self->landedIconCount_ < self->expectedIconCount_) co_yield engine::NextFrame{};
  if (pauses.after > 0) co_yield engine::RealSeconds{pauses.after};
  // The counters already show what the city earned meanwhile; without this they would drop by it.
  if (self->isCityThere()) self->systems_.GameboardModel->BankEarnings();
  if (onDone) onDone();
}

engine::Routine DooberWorker::spawn(std::shared_ptr<DooberWorker> self, Stream stream) {
  const auto shared = std::make_shared<const Stream>(std::move(stream));
  const auto original = engine::load<SceneObject>(shared->params.PrefabPath);
  int32_t index = 0;
  for (const int32_t batch : shared->batches) {
    while (self->yieldsToDialogs_ && CityCoverHolds().held()) co_yield engine::NextFrame{};
    if (shared->start) shared->start->follow();
    for (int32_t i = 0; i < batch; ++i, ++index) {
      Kind& kind = self->kinds_[shared->id];
      kind.shareToStart->SetValue(1 - static_cast<float>(++kind.spawned) / static_cast<float>(shared->iconCount));
      if (!original) {  // nothing can fly, but the counter must still fill
        self->landed(*shared);
        continue;
      }
      const UIContext& context = UIContext::Instance();
      SceneObject& icon = engine::copy(*original, context.DooberRoot.get(), engine::Attach::Fresh);
      ControlDoober(shared->params, icon, index, [self, shared] { self->landed(*shared); });
      if (self->yieldsToDialogs_ && context.FlyoffRoot && shared->start && shared->start->isInCity()) {
        // Below the words with the amount, so that the icon slips in under its counter.
        icon.setParent(context.FlyoffRoot.get(), engine::Keep::World);
        icon.setSiblingIndex(0);
      }
      if (self->yieldsToDialogs_) self->flying_.emplace_back(&icon);
    }
    co_yield engine::Seconds{shared->params.DelayBetweenSpawns};
  }
}

// Streams that land together make one sound that climbs; a single icon, and the last of each stream, is always heard.
static void playLandingSound(bool isLast) {
  constexpr double kBetweenNotesSeconds = 0.12, kRowEndsSeconds = 0.6;  // silence that ends a row of notes
  struct LandingNotes {
    double at = -1;
    int32_t notes = 0;
  };
  static base::PerRun<LandingNotes> last;
  const double secondsPassed = engine::frameTime().now - last->at;
  if (!isLast && secondsPassed < kBetweenNotesSeconds) return;
  if (secondsPassed > kRowEndsSeconds) last->notes = 0;
  last->at = engine::frameTime().now;
  if (isLast) return RaiseAudio("LastLands");
  RaiseAudio({.id = "CoinLands", .pitch = ClimbingNote(last->notes++)});
}

// Each icon raises the counter by its share; the last one adds the rest.
void DooberWorker::landed(const Stream& stream) {
  Kind& kind = kinds_[stream.id];
  ++kind.landed;
  ++landedIconCount_;
  playLandingSound(kind.landed == stream.iconCount);
  const auto share =
      static_cast<int32_t>(static_cast<int64_t>(*winnings_.find(stream.id)) * kind.landed / stream.iconCount);
  const int32_t increase = std::max(0, share - kind.awarded);
  kind.awarded += increase;
  if (increase > 0 && raisesCounters_ && isCityThere()) systems_.GameboardModel->ChangeShownAmount(stream.id, increase);
}

}  // namespace game
