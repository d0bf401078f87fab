/*
 * Turns a log line into entries and hands each one to the log service as a batch of one.
 * WriteMessage applies the sampler and splits aggregate errors, so that single errors get entries
 * of their own. send then drops lines about the remote log, fills in the fields, masks secrets,
 * lets the modifiers change the entry and passes it to the main thread. Only the call of the
 * service moves there; the rest happens on the thread that logs. The device fields are collected
 * once, in the constructor, and go along as batch modifiers.
 */
#include "sdk/tasks/remote_log/log_service_appender.h"

#include "base/error/error_as.h"
#include "base/text/format.h"
#include "sdk/core/device_info.h"
#include "sdk/tasks/logging/config.h"
#include "sdk/tasks/logging/secrets.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk {
namespace {

// An error of a foreign type has no inner errors here, which ends the walk in describeError.
std::vector<std::exception_ptr> innerOf(const std::exception_ptr& error) {
  const auto* baseError = base::errorAs<base::Error>(error);
  return baseError ? baseError->inner() : std::vector<std::exception_ptr>();
}

// Collects the single errors inside an aggregate error, at any depth.
void collectErrors(const std::exception_ptr& error, std::vector<std::exception_ptr>& single) {
  // Depth first, so the order is kept: an aggregate of A and an aggregate of B and C gives A, B,
  // C. A plain error with inner ones stays whole, because describeError follows its chain.
  if (!base::errorAs<base::Errors>(error)) return single.push_back(error);
  for (const auto& inner : innerOf(error)) collectErrors(inner, single);
}

std::string shortTrace(const std::string& trace) {
  // In this order: half a secret would not be recognised.
  return std::string(base::shortened(WithoutSecrets(trace), LogServiceAppender::StackTraceMaxLength));
}

// The type names the whole chain from the outside in, while message and stack come from the
// innermost error. If A wraps B and B wraps C, the type is "A-B-C" and the message is that of C.
// Of several inner errors only the first is followed.
void describeError(const std::exception_ptr& error, LogEntry::Fields& entry) {
  std::exception_ptr innermost = error;
  std::string types = base::nameOf(error);
  for (auto inner = innerOf(error); !inner.empty(); inner = innerOf(innermost)) {
    innermost = inner.front();
    types += "-" + base::nameOf(innermost);
  }
  entry.set("exceptionType", types);
  entry.set("exceptionMessage", WithoutSecrets(base::messageOf(innermost)));
  const std::string stack = StackOf(innermost);
  entry.set("stackTrace", stack.empty() ? "null" : shortTrace(stack));
}

}  // namespace

LogServiceAppender::LogServiceAppender(std::shared_ptr<LogSampler> logSampler, std::shared_ptr<ILogService> logService,
                                       std::shared_ptr<ThreadDispatcherBase> mainThread,
                                       std::vector<std::shared_ptr<IEntryModifier>> entryModifiers,
                                       std::string engineVersion)
    : sampler_(std::move(logSampler)),
      service_(std::move(logService)),
      mainThread_(std::move(mainThread)),
      modifiers_(std::make_shared<const Modifiers>(std::move(entryModifiers))) {
  // Needs modifiers_ to be set already, since the new list starts as a copy of the current one.
  AddEntryModifier(std::make_shared<EntryModifierPackageInfo>());
  // Without a service the device fields stay empty, and WriteMessage drops every line.
  if (!Preconditions::NotNull(service_, "logService")) return;
  device_.set("DeviceOS", DeviceInfo::OperatingSystem());
  device_.set("DeviceId", DeviceInfo::DeviceUniqueIdentifier());
  device_.set("DeviceCarrier", DeviceInfo::CarrierName());
  device_.set("DeviceLocale", DeviceInfo::LocaleCode());
  device_.set("DeviceTimeZone", DeviceInfo::TimeZone());
  device_.set("DeviceFormFactor", base::nameOf(DeviceInfo::FormFactor()));
  device_.set("DeviceManufacturer", DeviceInfo::Manufacturer());
  device_.set("DeviceModel", DeviceInfo::DeviceModel());
  device_.set("DeviceClientId", base::nameOf(DeviceInfo::ClientId()));
  device_.set("DevicePlatform", base::nameOf(DeviceInfo::Platform()));
  device_.set("KilnVersion", std::move(engineVersion));
}

// A missing logName and a null one both count as an empty name, for which no package is found. A
// package without a version adds only its name.
void EntryModifierPackageInfo::Modify(LogEntry::Fields& entry) {
  const base::OptText* logger = entry.find("logName");
  const PackageInfo info = PackageInfo::For(logger && *logger ? **logger : std::string());
  if (!info.PackageName.empty()) entry.set(PackageNameKey, info.PackageName);
  if (!info.PackageVersion.empty()) entry.set(PackageVersionKey, info.PackageVersion);
}

void LogServiceAppender::AddEntryModifier(std::shared_ptr<IEntryModifier> modifier) {
  // The list is copied and replaced, not extended, because send may be going through the old one
  // without the lock.
  const std::lock_guard guard(lock_);
  Modifiers modifiers = *modifiers_;
  modifiers.push_back(std::move(modifier));
  modifiers_ = std::make_shared<const Modifiers>(std::move(modifiers));
}

void LogServiceAppender::WriteMessage(const LogMessage& line) {
  // The player id is read again for each line, so sampling follows a change of player.
  if (!service_ || (sampler_ && !sampler_->IsSampled(Config::PlayerId()))) return;
  if (!line.Exception) return send(line, nullptr);
  std::vector<std::exception_ptr> errors;
  collectErrors(line.Exception, errors);
  for (const auto& error : errors) send(line, error);
}

void LogServiceAppender::send(const LogMessage& line, const std::exception_ptr& error) {
  const auto has = [](std::string_view text, std::string_view part) {
    return text.find(part) != std::string_view::npos;
  };
  // Lines about the remote log itself would cause an endless loop.
  if (service_->IsDisposed() || has(line.Message, "log/v1") || has(line.Message, "Dropping log messages") ||
      has(line.Message, "Storing job call") || has(line.Name, "Qorvane.Qdk.Services.Log")) {
    return;
  }
  std::string level = base::nameOf(line.Level);
  // Setting this bit makes an ASCII capital small: "Error" becomes "error". The name must not be
  // empty.
  level[0] = static_cast<char>(level[0] | 0x20);
  LogEntry::Fields entry;
  entry.set("logName", line.Name);
  entry.set("logLevel", level);
  entry.set("message", WithoutSecrets(line.Message));
  entry.set("occurredAtTime", base::toText(base::OffsetDate::utc(line.TimeOccurred), "yyyy-MM-dd HH:mm:sszzz"));
  if (error) {
    // The stack of the error takes precedence; the line's own trace is used only when there is no
    // error.
    describeError(error, entry);
  } else if (!line.StackTrace.empty()) {
    entry.set("stackTrace", shortTrace(line.StackTrace));
  }
  std::shared_ptr<const Modifiers> modifiers;
  {
    // The lock covers just the copy of the pointer. A modifier may therefore call AddEntryModifier
    // itself without a deadlock; the addition counts from the next entry on.
    const std::lock_guard guard(lock_);
    modifiers = modifiers_;
  }
  for (const auto& modifier : *modifiers) modifier->Modify(entry);
  // A copy, because device_ is read by several threads without a lock and must not change after
  // the constructor.
  LogEntry::Fields device = device_;
  if (!SendsDeviceIds) device.remove("DeviceId");
  // Captures the service and the data but not the appender, which may be gone when this runs. The
  // service may have been disposed in the meantime, hence the second check. The level is passed
  // separately, so a modifier that changes "logLevel" does not change it.
  auto post = [service = service_, job = LogEntry{level, std::move(entry)}, device = std::move(device)] {
    if (!service->IsDisposed()) service->Log(LogEntries{job}, device);
  };
  if (!mainThread_) return post();
  if (!mainThread_->IsDisposed()) mainThread_->Invoke(std::move(post));  // otherwise the log has ended, too
}

}  // namespace sdk
