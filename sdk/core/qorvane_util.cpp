/*
 * Looks up typed values in dynamic maps, keeps the game's adjustable clock and makes hash and id
 * strings. Both collection getters share one lookup that forgives an empty container of the wrong
 * type; `GetList` then filters its result. The current time starts from `CurrentUTCTime`, which
 * adds a process-wide offset to the system clock, so changing the offset also changes the input of
 * the device-and-time id.
 */
#include "sdk/core/qorvane_util.h"

#include "base/data/hash.h"
#include "base/data/random.h"
#include "base/tasks/clock.h"
#include "sdk/core/device_info.h"
#include "sdk/core/time_util.h"

namespace sdk {
namespace {

using base::Kind;
using base::Value;

// Atomic, so it can be set and read from different threads without a lock.
std::atomic<int32_t> timeOffset{0};

Value getCollection(const Value& dict, std::string_view key, Kind kind, std::string_view caller) {
  const Value* value = dict.find(key);
  if (!value || value->isNull() || value->kind() == kind) return value ? *value : Value();
  // `GetDictionary` turns `[]` into `{}`, but `[1]` throws, since an empty result would hide its
  // content.
  if ((value->isList() || value->isMap()) && value->size() == 0)
    return kind == Kind::Map ? Value::map() : Value::list();
  throw base::WrongType(std::string(caller) + "(\"" + std::string(key) +
                        "\") -- Type is actually: " + std::string(base::kindName(value->kind())));
}

}  // namespace

Value QorvaneUtil::GetOrThrow(Dict obj, Key key, Kind kind) {
  const Value* value = obj.find(key);
  const std::string start = "Expected argument " + std::string(key), name(base::kindName(kind));
  if (!value) throw base::NotFound(start + " of type " + name);
  // A null passes for any kind, so callers must check for it before using the value.
  if (value->isNull() || value->kind() == kind) return *value;
  throw base::WrongType(start + " to have type " + name + " but had type " +
                        std::string(base::kindName(value->kind())));
}

Value QorvaneUtil::GetDictionary(Dict dict, Key key) { return getCollection(dict, key, Kind::Map, "GetDictionary"); }
Value QorvaneUtil::getAnyList(Dict dict, Key key) { return getCollection(dict, key, Kind::List, "GetList"); }
Value QorvaneUtil::GetList(Dict dict, Key key) {
  const Value found = getAnyList(dict, key);
  if (!found.isList()) return found;
  Value maps = Value::list();
  for (const Value& item : found.asList()) {
    // `[{}, 3, null]` becomes `[{}, null]`, so positions can shift.
    if (item.isMap() || item.isNull()) maps.asList().push_back(item);
  }
  return maps;
}

base::Date QorvaneUtil::CurrentTime() { return CurrentUTCTime().toLocal(); }
base::Date QorvaneUtil::CurrentUTCTime() { return base::utcNow().plus({timeOffset * base::TimeSpan::kSecond}); }
int64_t QorvaneUtil::ToUnixTime(base::Date date) {
  return base::rounded<int64_t>(TimeUtil::DateTimeToTimestampDouble(date));
}
int32_t QorvaneUtil::CurrentTimeOffset() { return timeOffset; }
void QorvaneUtil::SetCurrentTimeOffset(int32_t seconds) { timeOffset = seconds; }

// Text that is not valid UTF-8 is changed first, so its hash is not that of the raw bytes.
std::string QorvaneUtil::GetMd5Hash(std::string_view input) { return base::hex(base::md5(base::toValidUtf8(input))); }

std::string QorvaneUtil::GeneratePsuedoGuid() {
  std::string id(32, '0');
  for (char& c : id) c = "0123456789abcdef"[base::random().between(0, 16)];
  return id;
}

std::string QorvaneUtil::GenerateDeviceAndTimeHashGuid() {
  // Two calls within the same clock tick give the same id.
  std::string id = base::hex(base::md5(DeviceInfo::DeviceUniqueIdentifier() + std::to_string(CurrentTime().ticks)));
  for (size_t i = 0; i < id.size(); i += 2) std::swap(id[i], id[i + 1]);  // the low half of each byte first
  return id;
}

}  // namespace sdk
