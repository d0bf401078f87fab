#include "game/transactions/saving/flushed_copy.h"

#include "base/data/ordered.h"
#include "base/io/files.h"
#include "game/data/wire/generated_serializer.h"
#include "sdk/tasks/logging/log.h"

namespace game {

struct FlushedSet {
  std::string DeviceStart;
  base::OrderedMap<std::string, std::vector<uint8_t>> Files;  // those that existed
};

}  // namespace game

CITY_FIELDS(FlushedSet);
CITY_TABLE(FlushedSet, field<&T::DeviceStart>("DeviceStart").wire(1), field<&T::Files>("Files").wire(2));

namespace game {

namespace {
constexpr base::TimeSpan kDelay{base::TimeSpan::kSecond};
}

std::shared_ptr<FlushedCopy> FlushedCopy::In(std::string folder, std::vector<std::string> names,
                                             std::string deviceStart) {
  std::shared_ptr<FlushedCopy> copy(new FlushedCopy(std::move(folder), std::move(names), std::move(deviceStart)));
  copy->restore();
  copy->Saved();  // the last session may have been killed before its last save was copied
  return copy;
}

FlushedCopy::FlushedCopy(std::string folder, std::vector<std::string> names, std::string deviceStart)
    : folder_(std::move(folder)), names_(std::move(names)), deviceStart_(std::move(deviceStart)) {}

FlushedCopy::~FlushedCopy() { Flush(); }

std::string FlushedCopy::DeviceStart() {
  try {
    return base::readFile("/proc/sys/kernel/random/boot_id");
  } catch (const base::IoError&) {
    return {};
  }
}

void FlushedCopy::Saved() {
  const std::lock_guard lock(state_);
  if (std::exchange(changed_, true)) return;
  timer_ = base::Timer::after(kDelay, [self = weak_from_this()] {
    if (const auto copy = self.lock()) copy->Flush();
  });
}

void FlushedCopy::Flush() {
  const std::lock_guard one(flushing_);
  {
    const std::lock_guard lock(state_);
    if (!std::exchange(changed_, false)) return;
  }
  try {
    FlushedSet set{deviceStart_, {}};
    {
      const std::lock_guard lock(files_);
      for (const std::string& name : names_) {
        const std::string path = base::joinPath(folder_, name);
        if (!base::fileExists(path)) continue;
        const std::string bytes = base::readFile(path);
        set.Files.set(name, std::vector<uint8_t>(bytes.begin(), bytes.end()));
      }
    }
    base::replaceFile(base::joinPath(folder_, kFileName), GeneratedSerializer::Serialize(set));
  } catch (const base::Error& error) {
    sdk::Log<FlushedCopy>::Warn(error, "The save could not be copied; the next save tries again.");
  }
}

void FlushedCopy::restore() {
  const std::string path = base::joinPath(folder_, kFileName);
  try {
    if (!base::fileExists(path)) return;
    FlushedSet set = GeneratedSerializer::Deserialize<FlushedSet>(base::readFile(path));
    if (set.DeviceStart.empty()) throw base::BadFormat("The copy is empty.");
    if (set.DeviceStart == deviceStart_) return;
    for (const std::string& name : names_) {
      const std::string file = base::joinPath(folder_, name);
      if (const auto* bytes = set.Files.find(name)) {
        base::replaceFile(file, {reinterpret_cast<const char*>(bytes->data()), bytes->size()});
      } else {
        base::removeFile(file);
      }
    }
    set.DeviceStart = deviceStart_;  // last: until then a restart begins anew
    base::replaceFile(path, GeneratedSerializer::Serialize(set));
  } catch (const base::Error& error) {
    sdk::Log<FlushedCopy>::Error(error, "The copy of the save cannot be used; the save stays as it is.");
  }
}

}  // namespace game
