/*
 * Answers questions about the device from the engine's facts or, on Android, from static methods
 * of a Java class. Most Android answers pass through callForResult, which unpacks an answer object
 * and logs the Java exception it may carry; a few come through callForText as plain strings.
 * Nothing native is cached here, so each question crosses the bridge again. Only the device id is
 * stored, in the engine's preferences.
 */
#include "sdk/device/device_info_kiln.h"

#include "base/data/guid.h"
#include "base/io/files.h"
#include "engine/device/facts.h"
#include "engine/device/native_bridge.h"
#include "engine/device/preferences.h"
#include "engine/device/screen.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {
namespace {

using DeviceLog = Log<DeviceInfoKilnAndroid>;

// These two types serve only as template arguments that give Log its name.
struct DeviceInfoKilnCommonLog {
  static constexpr std::string_view FullName = "Qorvane.Core.Platform.DeviceInfoKilnCommon";
};
struct ScreenInfoLog {
  static constexpr std::string_view FullName = "Qorvane.Core.Platform.ScreenInfo";
};

constexpr std::string_view kPrefix = "Qorvane_Core_Platform_";

// "LocaleCode" becomes "Qorvane_Core_Platform_LocaleCode", which must match the Java method
// exactly.
std::string methodName(std::string_view suffix) { return std::string(kPrefix).append(suffix); }

// The field of the answer that holds a value of this type.
template <class T>
constexpr std::string_view kResult = "stringResult";
// Types without a specialization fall back to "stringResult", so a new numeric type needs its own
// entry here.
template <>
constexpr std::string_view kResult<bool> = "boolResult";
template <>
constexpr std::string_view kResult<double> = "doubleResult";

// callForResult<double>("ScreenDpi") calls Qorvane_Core_Platform_ScreenDpi and reads
// "doubleResult" from the object it returns.
template <class T>
T callForResult(std::string_view suffix) {
  const auto answer = engine::NativeBridge::current()
                          .findClass(DeviceInfoKilnAndroid::deviceInfoJavaClassName)
                          .call<engine::NativeObject>(methodName(suffix));
  // An exception on the Java side is only logged; the caller still gets whatever the result field
  // holds.
  if (const std::string error = answer.get<std::string>("exceptionString"); !error.empty()) {
    DeviceLog::Error("Exception in Java method {0}\n{1}", methodName(suffix), error);
  }
  return answer.get<T>(kResult<T>);
}

// For Java methods that return the string itself, with no answer object and thus no exception text
// to log.
std::string callForText(std::string_view suffix) {
  return engine::NativeBridge::current()
      .findClass(DeviceInfoKilnAndroid::deviceInfoJavaClassName)
      .call<std::string>(methodName(suffix));
}

// Finds out by writing and removing a small file. A failed removal also counts as not writable,
// and the file may then remain.
bool isWritable(const std::string& folder) {
  const std::string file = base::joinPath(folder, "ec4b297d59178d25616a06de5d8aa5ed.txt");
  try {
    base::writeFile(file, "test");
    base::removeFile(file);
    return true;
  } catch (const base::Error& e) {
    DeviceLog::Warn(e, "{0} cannot be written.", folder);
    return false;
  }
}

// Catches everything, not just base::Error, and returns the value-initialized result, which is 0
// for numbers.
template <class F>
auto orZero(F&& read, std::string_view name) -> decltype(read()) {
  try {
    return read();
  } catch (...) {
    Log<ScreenInfoLog>::Error(std::current_exception(), "ScreenInfo.{0} threw an exception.", name);
    return {};
  }
}

}  // namespace

base::OptText DeviceInfoKilnCommon::PersistentDataPath() { return engine::deviceFacts().dataFolder; }

// Takes the id by value: the coroutine may outlive the caller's string and needs it for the error
// message.
static base::Task<> saveDeviceId(std::string id) try {
  co_await engine::preferences().saveInBackground().inlined();
} catch (const base::Error& e) {
  Log<DeviceInfoKilnCommonLog>::Error(
      e, "msg=\"Caught exception\" class=\"DeviceInfoKilnCommon\" key=\"{0}\" value=\"{1}\"",
      DeviceInfoKilnCommon::deviceIdKey, id);
}

base::OptText DeviceInfoKilnCommon::DeviceUniqueIdentifier() {
  if (const auto storedId = engine::preferences().getText(deviceIdKey)) return storedId;
  const std::string id = base::Guid::random().text();
  // Set before the saving starts, so the next call finds this id and does not make another.
  engine::preferences().set(deviceIdKey, id);
  // Not awaited, so the caller gets the id at once. If saving fails, that is only logged, and a
  // later start may make a new id.
  saveDeviceId(id);
  return id;
}

double DeviceInfoKilnEditor::DeviceMemoryMB() { return engine::deviceFacts().memoryMb; }
double DeviceInfoKilnEditor::CurrentMemoryMB() { return engine::usedMemoryMb(); }
int DeviceInfoKilnEditor::ScreenHeight() { return engine::screen().size().y; }
int DeviceInfoKilnEditor::ScreenWidth() { return engine::screen().size().x; }
double DeviceInfoKilnEditor::ScreenDpi() { return engine::screen().dpi(); }

base::OptText DeviceInfoKilnAndroid::PersistentDataPath() {
  const std::string path = engine::deviceFacts().dataFolder;
  // The engine's folder is preferred. The app's internal folder is tried only if that one fails
  // the write test, and is used only if it passes the test itself; otherwise the engine's folder
  // is returned even though it could not be written.
  if (isWritable(path)) return path;
  const std::string internal = engine::NativeBridge::current()
                                   .findClass("android/content/ContextWrapper")
                                   .call<engine::NativeObject>("getFilesDir")
                                   .call<std::string>("getAbsolutePath");
  if (internal.empty()) {
    DeviceLog::Warn("The internal files directory returned null or empty; using {0}.", path);
    return path;
  }
  if (!isWritable(internal)) {
    DeviceLog::Warn("Writing to the internal files directory failed; using {0}.", path);
    return path;
  }
  DeviceLog::Info("Using the internal file directory for DeviceInfo.PersistentDataPath: {0}", internal);
  return internal;
}

TriState DeviceInfoKilnAndroid::AreRemoteNotificationsEnabled() {
  // The native answer is a bool, so this never reports Unknown.
  return callForResult<bool>("AreRemoteNotificationsEnabled") ? TriState::True : TriState::False;
}

TriState DeviceInfoKilnAndroid::AreNotificationsDisplayed() {
  // Asked as text because a bool has no third state: "true" in any case gives True, while an empty
  // or unexpected answer gives Unknown.
  const std::string answer = callForResult<std::string>("AreNotificationsDisplayed");
  return base::equalIgnoringCase(answer, "True")    ? TriState::True
         : base::equalIgnoringCase(answer, "False") ? TriState::False
                                                    : TriState::Unknown;
}

// The text getters wrap a plain string, so an empty native answer arrives as empty text and not as
// null.
base::OptText DeviceInfoKilnAndroid::CarrierName() { return callForResult<std::string>("CarrierName"); }
base::OptText DeviceInfoKilnAndroid::ConnectionType() { return callForResult<std::string>("ConnectionType"); }
base::OptText DeviceInfoKilnAndroid::LocaleCode() { return callForText("LocaleCode"); }
base::OptText DeviceInfoKilnAndroid::OperatingSystem() { return callForText("OperatingSystem"); }
base::OptText DeviceInfoKilnAndroid::Manufacturer() { return callForText("Manufacturer"); }
base::OptText DeviceInfoKilnAndroid::DeviceModel() { return callForText("DeviceModel"); }
base::OptText DeviceInfoKilnAndroid::DeviceName() { return callForResult<std::string>("DeviceName"); }
base::OptText DeviceInfoKilnAndroid::AndroidId() { return callForResult<std::string>("AndroidId"); }
double DeviceInfoKilnAndroid::DeviceMemoryMB() { return callForResult<double>("DeviceMemoryMB"); }
double DeviceInfoKilnAndroid::CurrentMemoryMB() { return callForResult<double>("CurrentMemoryMB"); }
double DeviceInfoKilnAndroid::RemainingMemoryMB() { return callForResult<double>("RemainingMemoryMB"); }
// The size comes as a double, as there is no integer result field; saturated keeps an outsized
// value within int32_t.
int DeviceInfoKilnAndroid::ScreenHeight() { return base::saturated<int32_t>(callForResult<double>("ScreenHeight")); }
int DeviceInfoKilnAndroid::ScreenWidth() { return base::saturated<int32_t>(callForResult<double>("ScreenWidth")); }
double DeviceInfoKilnAndroid::ScreenDpi() { return callForResult<double>("ScreenDpi"); }

base::OptText DeviceInfoKilnAndroid::TimeZone() {
  const std::string zone = callForText("TimeZone");
  // Unlike the other text getters, replaces an empty answer with UnknownValue.
  return zone.empty() ? std::string(DeviceInfo::UnknownValue) : zone;
}

// Inside the class the plain name FormFactor means this method, so the enum needs its namespace.
// Platform and ClientId are qualified for the same reason.
sdk::FormFactor DeviceInfoKilnAndroid::FormFactor() {
  return callForResult<bool>("IsTablet") ? sdk::FormFactor::Tablet : sdk::FormFactor::Phone;
}

bool DeviceInfoKilnAndroid::isAmazon() {
  // Looks for the word anywhere in the manufacturer's name, in upper or lower case. Platform and
  // ClientId both rely on it, so they agree with each other.
  return base::findIgnoringCase(callForText("Manufacturer"), "amazon") != std::string::npos;
}

sdk::Platform DeviceInfoKilnAndroid::Platform() { return isAmazon() ? sdk::Platform::Amazon : sdk::Platform::Android; }
sdk::ClientId DeviceInfoKilnAndroid::ClientId() {
  return isAmazon() ? sdk::ClientId::Kindle : DeviceInfoDefault::ClientId();
}

// False without usable store services, which some devices lack.
bool DeviceInfoKilnAndroid::hasAdvertisingId(std::string_view caller) {
  const auto services = engine::NativeBridge::current()
                            .findClass("com.google.android.gms.common.GoogleApiAvailability")
                            .call<engine::NativeObject>("getInstance");
  // The null test must come first, as the second call needs the object. 0 is the success code of
  // Google Play services; any other result means they cannot be used.
  if (!services || services.call<int32_t>("isGooglePlayServicesAvailable") != 0) {
    DeviceLog::Info("{0} called while Google Play Services are not available.", caller);
    return false;
  }
  // Kindle clients get false even where the services are available.
  return DeviceInfo::ClientId() != sdk::ClientId::Kindle;
}

TriState DeviceInfoKilnAndroid::IsAdTrackingEnabled() {
  // The native side is asked only if hasAdvertisingId agrees; otherwise tracking counts as
  // disabled, not as unknown.
  return hasAdvertisingId("IsAdTrackingEnabled") && callForResult<bool>("IsAdTrackingEnabled") ? TriState::True
                                                                                               : TriState::False;
}

base::OptText DeviceInfoKilnAndroid::GoogleAdvertisingId() {
  // Without an advertising id the caller gets the UnknownValue text, not null, so a test for null
  // does not detect this case.
  return hasAdvertisingId("GoogleAdvertisingId") ? callForResult<std::string>("GoogleAdvertisingId")
                                                 : std::string(DeviceInfo::UnknownValue);
}

int ScreenInfo::Width() {
  // The screen is read inside the lambda so that an exception from engine::screen() itself is
  // caught too.
  return orZero([] { return engine::screen().size().x; }, "Width");
}
int ScreenInfo::Height() {
  return orZero([] { return engine::screen().size().y; }, "Height");
}
float ScreenInfo::Dpi() {
  return orZero([] { return engine::screen().dpi(); }, "Dpi");
}

}  // namespace sdk
