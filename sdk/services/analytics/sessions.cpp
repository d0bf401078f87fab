// Sessions: how they start, continue after pauses and restarts, and end.
#include "base/data/guid.h"
#include "sdk/core/time_util.h"
#include "sdk/services/analytics/service.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk::analytics {

namespace {

base::Date now() { return TimeUtil::CurrentDateTime(); }
// Drops the fraction, so a session of 59.9 s counts as 59.
int64_t wholeSeconds(base::TimeSpan span) { return static_cast<int64_t>(span.totalSeconds()); }

constexpr size_t kMaxEventsInBatch = 500;
// A log named in the settings wins over the SDK's own. If there is neither, the result is null and
// PerformanceLog sends counts instead.
std::shared_ptr<LogServiceBase> facadeOf(const Settings& settings, const std::shared_ptr<ILogService>& log) {
  if (settings.LogServiceFacade || !log) return settings.LogServiceFacade;
  return std::make_shared<QdkLogServiceAdapter>(log, kMaxEventsInBatch);
}

}  // namespace

// Members are initialised in the order of their declaration, so `needs_` and `settings_` must stay
// declared before the members built from them, and `key` needs the app id from the settings. The
// key names are matched to the fields of Keys by position. Changing a name makes installed apps
// lose what they stored under it.
Service::Service(Needs needs, SettingsPtr settings)
    : needs_(std::move(needs)),
      settings_(std::move(settings)),
      log_(facadeOf(*settings_, needs_.Log), needs_.Tracker, settings_->AppVersion),
      telemetry_(settings_, Hooks, log_),
      frames_(settings_),
      keys_{key("installed"),
            key("installed_utc_timestamp"),
            key("previous_start_utc_timestamp"),
            key("previous_active_utc_timestamp"),
            key("previous_end_utc_timestamp"),
            key("previous_session_id"),
            key("language_utc_timestamp"),
            key("demographic"),
            key("notification"),
            key("package_tracking_app_version")} {
  PackageInfo::Register("Qorvane.Metrics.Analytics", "2.1.1");
  Sampler.DefaultTrackNonCritical = settings_->TrackNonCritical;
  if (settings_->WasAlreadyInstalled) needs_.Preferences->SetInt(keys_.installed, 1);
  if (log_.Facade() && settings_->LogServiceAnalyticsRequired) telemetry_.MeasureSends(*log_.Facade());
  if (settings_->UserAcquisitionAdapter) settings_->UserAcquisitionAdapter->Bind(Hooks, telemetry_);
}

// The facade and the adapter may belong to the settings and outlive this object, so what the
// constructor connected is undone here.
Service::~Service() {
  if (settings_->UserAcquisitionAdapter) settings_->UserAcquisitionAdapter->Unbind(Hooks);
  if (log_.Facade()) log_.Facade()->ClearTelemetryEvents();
}

// The public functions end in a `catch` that calls this, which turns an exception into `false`.
// What was changed before the exception is not rolled back.
bool Service::logFailure(const char* operation) {
  Log<Service>::Error(std::current_exception(), "{0}() failed", operation);
  return false;
}

// Dates are stored as whole seconds; 0 means never.
base::Date Service::storedDate(const std::string& key) const {
  const int32_t seconds = needs_.Preferences->GetInt(key);
  return seconds == 0 ? base::Date() : TimeUtil::TimestampToDateTime(seconds);
}
void Service::storeDate(const std::string& key, base::Date date) {
  needs_.Preferences->SetInt(key, date.ticks == 0 ? 0 : static_cast<int32_t>(TimeUtil::DateTimeToTimestamp(date)));
}
bool Service::isDue(const std::string& key, base::TimeSpan interval) const {
  return TimeUtil::HasPassed(storedDate(key), now(), interval);
}

bool Service::checkStarted(const char* operation) const {
  // EnableLoggerError silences only the message; the call is still refused.
  if (!hasStarted_ && EnableLoggerError) Log<Service>::Error("{0}() has been called before OnAppStarted().", operation);
  return hasStarted_;
}

bool Service::sendCount(const char* counter, int64_t value, track::Taxonomy levels, base::OptText attribute,
                        std::optional<base::Date> date) {
  // Returns whether the tracker accepted the count, which reportDevice needs to know before it
  // stores a date.
  return needs_.Tracker->Log(
      track::Count{.Counter = counter, .Value = value, .Levels = std::move(levels), .Attribute = std::move(attribute)},
      date);
}

// ---- sessions ----

void Service::beginSession(const char* cause) {
  session_.startedAt = now();
  // The new id must be in place before the count below, which carries it.
  log_.SessionId = base::Guid::random().text();
  sendCount("session", 1, {"started", cause}, SessionId());
}

void Service::endSession(const Session& session, const char* cause, std::optional<Pid> player) {
  // All rules are checked before the decision, and a session that breaks one is not sent at all. A
  // session that never became interactive passes, since its zero activeSince lies before the end;
  // it is then sent without an active time.
  MultiPreconditions checks;
  checks.True(session.startedAt.ticks != 0, "startSessionUtc != ZeroUtcValue");
  checks.True(session.endedAt.ticks != 0, "endSessionUtc != ZeroUtcValue");
  checks.True(session.startedAt <= session.endedAt, "startSessionUtc <= endSessionUtc");
  checks.True(session.activeSince <= session.endedAt, "activeSessionUtc <= endSessionUtc");
  if (!checks.IsSuccessful()) return;
  // With `player` set, the id is appended to the event's data as one more field, so the event
  // names the player of the ended session.
  const auto send = [&](const track::EventPtr& event) {
    if (player) event->Data += "," + track::Data().Put("playerId", *player).Take();
    needs_.Tracker->Add(event, !player);
  };
  // A session from 10:00:00 to 10:05:30 gives 330. The event is dated at the end of the session
  // because it may be sent much later, at the next start of the app.
  send(track::MakeEvent(track::Count{.Counter = "session",
                                     .Value = wholeSeconds(session.endedAt - session.startedAt),
                                     .Levels = {"ended", cause},
                                     .Attribute = session.id},
                        session.endedAt));
  // The whole session gets the offline status that holds when it ends, so OnRenewSession must end
  // the old session before it takes over the new status.
  send(track::MakeEvent(
      track::Session{.StartTs = session.startedAt,
                     .EndTs = session.endedAt,
                     .ActiveTime = session.activeSince.ticks == 0 ? std::nullopt : std::optional(session.activeSince),
                     .Levels = {isOffline_ ? "offline" : "online"},
                     .Attribute1 = session.id}));
}

std::optional<Pid> Service::loggedInPlayer() const {
  const ServiceSessionPtr session = needs_.Client ? needs_.Client->Session() : nullptr;
  return session && session->HasPlayerId() ? std::optional(session->PlayerId()) : std::nullopt;
}

// If the program is killed, the next run learns from this how long the session lasted.
void Service::recordPossibleEnd(Write write) {
  storeDate(keys_.start, session_.startedAt);
  storeDate(keys_.active, session_.activeSince);
  storeDate(keys_.end, now());
  needs_.Preferences->SetString(keys_.id, SessionId());
  // Saving at once is for moments after which the program may be gone, such as a pause or a crash.
  // With Later, the values are set and left for another save.
  if (write == Write::Now) needs_.Preferences->Save();
}
void Service::forgetPossibleEnd() {
  // Only removes the keys; the callers save afterwards, OnAppStarted by recording the new state.
  for (const std::string* key : {&keys_.start, &keys_.active, &keys_.end, &keys_.id})
    needs_.Preferences->DeleteKey(*key);
}
auto Service::storedSession() const -> std::optional<Session> {
  Session session{storedDate(keys_.start), storedDate(keys_.active), storedDate(keys_.end),
                  needs_.Preferences->GetString(keys_.id)};
  // Without an end or an id there is nothing to continue or report. The start is checked later, by
  // the callers.
  return session.endedAt.ticks == 0 || session.id.empty() ? std::nullopt : std::optional(std::move(session));
}

// ---- life cycle of the app ----

bool Service::OnAppStarted() try {
  if (!Preconditions::False(hasStarted_, "OnAppStarted() has been called twice.")) return false;
  hasStarted_ = true;
  state_ = GameState::StartedApp;
  const base::Date startedAt = now();
  foregroundSince_ = startedAt;
  if (storedDate(keys_.installedAt).ticks == 0) {
    storeDate(keys_.installedAt, startedAt);
    needs_.Preferences->Save();
  }
  // Must be read before the keys are deleted and then overwritten with this run's state.
  const std::optional<Session> lastSession = storedSession();
  forgetPossibleEnd();
  // With a limit of 15 minutes and an end stored at 10:00, a start at 10:14 continues the session
  // under its old id, while one at 10:15 begins a new one.
  const bool continues = lastSession && lastSession->startedAt.ticks != 0 &&
                         lastSession->startedAt < lastSession->endedAt &&
                         startedAt - lastSession->endedAt < settings_->NewSessionAfterInactivity;
  if (continues) {
    session_ = *lastSession;
    log_.SessionId = lastSession->id;
  } else {
    // The last run could not report this end itself, so it is sent now, with the stored dates and
    // before the new session's start.
    if (lastSession) endSession(*lastSession, "background");
    session_ = {};
    beginSession("cold_start");
    reportVersions();
  }
  // Written at once, so that even a run killed shortly after its start leaves a record.
  recordPossibleEnd(Write::Now);
  // The time from the settings is added to the measured load, for the part of the start that
  // passed before this call.
  measureLoad(Load::ColdBoot, settings_->ColdStartLoadTime);
  frames_.Begin(startedAt);
  telemetry_.BeginProcessing();
  Hooks::Raise("AppStarted", Hooks.AppStarted);
  needs_.Tracker->InitializeAppLoadId("OnAppStarted", track::kByAnalytics);
  return true;
} catch (...) {
  return logFailure("OnAppStarted");
}

bool Service::OnAppShutdown() try {
  if (!checkStarted("OnAppShutdown")) return false;
  // Must come before forgetPossibleEnd, because it may store the end again and the next start
  // would then find a session that has already been reported.
  beat();
  endSession(sessionUntil(now()), "cold_close");
  forgetPossibleEnd();
  needs_.Preferences->Save();
  needs_.Tracker->RefreshAppLoadId("OnAppShutdown", track::kByAnalytics);
  // Allows OnAppStarted to be called again.
  hasStarted_ = telemetry_.IsActive = false;
  state_ = GameState::ShutDownApp;
  // Cleared only now, because sessionUntil takes the id of the ending session from here.
  log_.SessionId.clear();
  Hooks::Raise("AppShutdown", Hooks.AppShutdown);
  return true;
} catch (...) {
  return logFailure("OnAppShutdown");
}

// If the device slept with the game open, that is only noticed afterwards: the session then counts up to the last
// recorded activity.
base::Date Service::playedUntil() const {
  // With a limit of 15 minutes and the last activity at 10:00, a call at 10:05 gives 10:05, but
  // one at 11:00 gives 10:00. The stored end may lag behind, so the latest of the four known dates
  // counts.
  const base::Date currentTime = now(),
                   seenAt = std::max({storedDate(keys_.end), session_.startedAt, session_.activeSince, loadSince_});
  return currentTime - seenAt < settings_->NewSessionAfterInactivity ? currentTime : seenAt;
}

bool Service::OnAppPaused() try {
  // Unlike checkStarted, this refuses calls before the start without logging an error.
  if (!hasStarted_) return false;
  if (isPaused_) {
    Log<Service>::Debug("OnAppPaused() has been called twice.");
    return false;
  }
  // Must run before recordPossibleEnd, which overwrites the stored end that playedUntil reads.
  const base::Date pausedAt = playedUntil();
  // Time in the background is not loading time: 4 s before the pause and 3 s after it make 7 s,
  // however long the pause was.
  if (load_ != Load::None) loadedSeconds_ += (pausedAt - loadSince_).totalSeconds();
  telemetry_.OnAppPaused(now() - pausedAt);
  isPaused_ = true;
  state_ = GameState::PausedApp;
  recordPossibleEnd(Write::Now);
  backgroundSince_ = pausedAt;
  sendCount("session", wholeSeconds(pausedAt - foregroundSince_), {"backgrounded", "background"}, SessionId());
  needs_.Tracker->RefreshAppLoadId("OnAppPaused", track::kByAnalytics);
  Hooks::Raise("AppPaused", Hooks.AppPaused);
  // The app may not run again after a pause, so queued events are sent now.
  if (needs_.SendImmediately) needs_.SendImmediately();
  beat();
  return true;
} catch (...) {
  return logFailure("InternalOnAppPaused");
}

bool Service::OnAppResumed() try {
  if (!hasStarted_) return false;
  if (!isPaused_) {
    Log<Service>::Debug("OnAppResumed() has been called, but OnAppPaused() was not called.");
    return false;
  }
  const base::Date resumedAt = now();
  foregroundSince_ = resumedAt;
  sendCount("session", wholeSeconds(resumedAt - backgroundSince_), {"foregrounded", "warm_start"}, SessionId());
  // A load that the pause interrupted goes on with the seconds collected so far and only a new
  // starting point. Otherwise the return itself starts a measurement.
  if (load_ == Load::None)
    measureLoad(Load::AfterResume, 0);
  else
    loadSince_ = resumedAt;
  telemetry_.OnAppResumed();
  // A pause of exactly the limit starts a new session, as in OnAppStarted. The old one ends at the
  // moment of the pause, so the time away is not part of it.
  if (resumedAt - backgroundSince_ >= settings_->NewSessionAfterInactivity) {
    endSession(sessionUntil(backgroundSince_), "background");
    beginSession("warm_start");
  }
  // Comes after the possible change of session, so that the new id is the one stored.
  recordPossibleEnd(Write::Now);
  isPaused_ = false;
  state_ = GameState::ResumedApp;
  reportVisit();
  Hooks::Raise("AppResumed", Hooks.AppResumed);
  needs_.Tracker->RefreshAppLoadId("OnAppResumed", track::kByAnalytics);
  beat();
  return true;
} catch (...) {
  return logFailure("InternalOnAppResumed");
}

// Keeps the stored end of the session at most about a minute old.
void Service::beat() {
  // The age of the stored end serves as the timer, so each recordPossibleEnd elsewhere also
  // postpones this one.
  if (isDue(keys_.end, settings_->AutoSaveEndSessionAfter)) recordPossibleEnd(Write::Later);
  telemetry_.OnHeartBeat();
}
bool Service::OnHeartBeat() try {
  if (!hasStarted_) return false;
  beat();
  Hooks::Raise("HeartBeat", Hooks.HeartBeat);
  return true;
} catch (...) {
  return logFailure("InternalHeartBeat");
}

// Discards a measurement that is still running, so OnAppResumed and OnStopInteractive first check
// that there is none.
void Service::measureLoad(Load kind, double before) {
  load_ = kind;
  loadedSeconds_ = before;
  loadSince_ = now();
}

bool Service::OnStartInteractive(const std::string& userData) try {
  if (!checkStarted("OnStartInteractive")) return false;
  // A pause leaves isInteractive_ set, so right after a resume a repeated call is accepted and
  // ends the load that the resume started.
  if (isInteractive_ && state_ != GameState::ResumedApp) {
    // Indexed by GameState, so the names must keep the order of that enum. The categories below
    // depend on Load in the same way; their empty first entry is for None, which never gets there.
    static constexpr const char* names[] = {"StartedApp", "ShutDownApp",        "PausedApp",
                                            "ResumedApp", "StartedInteractive", "StoppedInteractive"};
    Log<Service>::Info(
        "OnStartInteractive() has been called but the application is already interactive. Last state is {0}.",
        names[static_cast<size_t>(state_)]);
    return false;
  }
  telemetry_.UserData = userData;
  const base::Date currentTime = now();
  if (load_ != Load::None) {
    static constexpr const char* categories[] = {"", "cold_boot", "after_resume", "phase_transition"};
    // PerformanceLog puts this phase into the record, so it has to be set before the call.
    log_.Phase = PhaseText(telemetry_.Phase, userData);
    log_.LogLoadTime(categories[static_cast<size_t>(load_)], loadedSeconds_ + (currentTime - loadSince_).totalSeconds(),
                     userData);
    // Until another load starts, further calls log no load time.
    load_ = Load::None;
  }
  state_ = GameState::StartedInteractive;
  isInteractive_ = true;
  // wasInteractive_ stays true when interaction stops, unlike isInteractive_, so only the first
  // call sets the active time. It must also be set before reportVisit, which sends it.
  if (!std::exchange(wasInteractive_, true)) session_.activeSince = currentTime;
  reportVisit();
  Hooks::Raise("StartInteractive", Hooks.StartInteractive, userData);
  needs_.Tracker->RefreshAppLoadId("OnStartInteractive", track::kByAnalytics);
  beat();
  return true;
} catch (...) {
  return logFailure("OnStartInteractive");
}

bool Service::OnStopInteractive() try {
  if (!checkStarted("OnStopInteractive") ||
      !Preconditions::True(isInteractive_,
                           "OnStopInteractive() has been called, but OnStartInteractive() was not called."))
    return false;
  // If a load is already being measured, it goes on and keeps its kind.
  if (load_ == Load::None) measureLoad(Load::AfterStopInteractive, 0);
  isInteractive_ = false;
  state_ = GameState::StoppedInteractive;
  Hooks::Raise("StopInteractive", Hooks.StopInteractive);
  needs_.Tracker->RefreshAppLoadId("OnStopInteractive", track::kByAnalytics);
  beat();
  return true;
} catch (...) {
  return logFailure("OnStopInteractive");
}

bool Service::OnRenewSession(bool isOffline) try {
  if (!checkStarted("OnRenewSession") ||
      !Preconditions::True(network_.has_value(),
                           "OnRenewSession() has been called without calling OnUserAuthenticated() first."))
    return false;
  // Ends the old session while `player_` and `isOffline_` still describe it; both are replaced
  // only afterwards.
  endSession(sessionUntil(now()), "cold_close", player_);
  player_ = loggedInPlayer();
  isOffline_ = isOffline;
  beginSession("warm_start");
  // A renewed session counts as active from its first moment, without another OnStartInteractive.
  session_.activeSince = session_.startedAt;
  recordPossibleEnd(Write::Now);
  Hooks::Raise("RenewSession", Hooks.RenewSession, isOffline);
  needs_.Tracker->RefreshAppLoadId("OnRenewSession", track::kByAnalytics);
  beat();
  return true;
} catch (...) {
  return logFailure("OnRenewSession");
}

bool Service::OnCrash(const std::string& text) try {
  // QdkLogServiceAdapter refuses empty crash information and would leave out the session's
  // duration with it.
  const std::string info = text.empty() ? "None" : text;
  log_.Phase = PhaseText(telemetry_.Phase, telemetry_.UserData);
  // A crash is accepted even before OnAppStarted; with no session yet, its duration is 0.
  log_.LogCrash(info, session_.startedAt.ticks == 0 ? 0 : (now() - session_.startedAt).totalSeconds());
  if (hasStarted_) {
    // The next start finds this record and either continues the session or reports its end.
    recordPossibleEnd(Write::Now);
    needs_.Tracker->RefreshAppLoadId("OnCrash", track::kByAnalytics);
  }
  Hooks::Raise("Crash", Hooks.Crash, info);
  if (hasStarted_) beat();
  return true;
} catch (...) {
  return logFailure("OnCrash");
}

bool Service::SetOfflineStatus(bool isOffline) try {
  if (!checkStarted("SetOfflineStatus")) return false;
  // Nothing is sent now; the status shows up when the session ends.
  isOffline_ = isOffline;
  return true;
} catch (...) {
  return logFailure("SetOfflineStatus");
}

bool Service::DoTrackFrameTime(GamePhase phase, const std::string& userData, double milliseconds) try {
  if (!checkStarted("DoTrackFrameTime") || !Preconditions::True(milliseconds >= 0, "Passed frame time is negative."))
    return false;
  // Must return before FrameTimes is reached: a histogram without buckets would have no valid
  // index. Listeners are not told either.
  if (settings_->MaxFrameTimeStored == 0) return true;
  // Kept even if the frame is not sampled, because OnCrash reports it as part of the phase.
  telemetry_.UserData = userData;
  // The sampler limits only what is counted; the hook below gets each frame.
  if (Sampler.ShouldTrack(Fact::TrackFrameTime, userData, {}, phase))
    frames_.Add(phase, userData, milliseconds, now(), log_);
  Hooks::Raise("TrackFrameTime", Hooks.TrackFrameTime, phase, userData, milliseconds);
  beat();
  return true;
} catch (...) {
  return logFailure("InternalDoTrackFrameTime");
}

}  // namespace sdk::analytics
