#include "game/entry/game_component.h"

#include "engine/scene/frame_time.h"
#include "game/data/observable/one_shot.h"
#include "game/data/records/setting.h"
#include "game/transactions/actions/registry.h"
#include "game/view/tween/tween.h"
#include "sdk/core/json.h"
#include "sdk/device/register_types.h"
#include "sdk/tasks/continuations.h"
#include "sdk/tasks/logging/config.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<GameComponent>;

void GameComponent::Begin(const Places& places) {
  sdk::registerDeviceTypes();
  registerActions();
  if (!db_.LoadFile(places.definitions))
    throw base::NotFound("The game's definitions cannot be read: " + places.definitions);
  // Experiments and new content may change what is logged.
  const auto follow = [this] {
    if (db_.IsLoaded().Value()) followLoggingRules(db_);
  };
  follow();
  definitions_ += db_.Changed.on(follow);
  definitions_ += db_.IsLoaded().Changed.on(follow);
  packages_.emplace(places.servicesPort, preferences_, places.player,
                    [this] { return db_.SettingAsBool("KilnThreadDispatcherUpdateOnlyInvoke"); });
  packages_->LoginCooldownSeconds = static_cast<float>(std::max(1, db_.SettingAsInt("auth_cooldownSeconds")));
  sdk::LogExceptions(begin(places.player));
}

base::Task<> GameComponent::begin(std::string folder) {
  // The first login decides whether this start talks to the server at once; the city itself needs none.
  base::TaskSource<> attempted;
  const OneShotCallbackWhenTrue watcher(packages_->LoginAttempted, [attempted] { attempted.tryDone(); });
  packages_->Start();
  const auto waiting = attempted.task();
  co_await base::within(life_, waiting);
  session_.emplace(db_, *packages_, object(), folder);
  const auto checking = session_->PerformStartupBlobCheckAsync();
  co_await base::within(life_, checking);
  started_ = true;
  Started.raise();
}

void GameComponent::followLoggingRules(const IProtoDatabase& db) {
  const ProtoSetting* setting = db.GetSetting("logging_config");
  if (!setting) return Log::Error("ProtoSetting logging_config is missing and needs to be set up.");
  std::vector<std::string> lines;
  try {
    const base::Value rules = sdk::Json::Deserialize(setting->stringValue);
    if (!rules.isList()) return Log::Error("ProtoSetting logging_config is not a json array.");
    for (const base::Value& line : rules.asList()) {
      if (line.isText()) lines.emplace_back(line.asText());
    }
  } catch (const base::Error&) {
    return Log::Error("ProtoSetting logging_config is not a json array.");
  }
  const auto loaded = sdk::Config::Load(lines);
  if (!loaded.IsSuccessful()) return Log::Error("Failed to parse logging_config.");
  sdk::Config::SetCurrent(loaded.Loaded);
}

void GameComponent::onCreated() {
  object().setPersistent(true);
  object().add<QTween>();
}

void GameComponent::onUpdate() {
  const auto seconds = static_cast<float>(engine::frameTime().delta);
  if (packages_) packages_->Update(seconds);
  if (session_) session_->Update(seconds);
}

void GameComponent::onLateUpdate() {
  if (session_) session_->LateUpdate(static_cast<float>(engine::frameTime().delta));
}

void GameComponent::onPaused(bool paused) {
  if (packages_) packages_->OnPaused(paused);
  if (started_) session_->OnPaused(paused);
}

void GameComponent::onDestroyed() {
  life_.end();
  started_ = false;
  session_.reset();
  packages_.reset();
}

}  // namespace game
