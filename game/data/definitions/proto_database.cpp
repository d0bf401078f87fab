/*
 * Keeps the loaded records and exchanges them as whole states. A load reads into a separate map,
 * merges it over the current records in a new Content, makes that current and runs the fix-ups; if
 * a step fails, the earlier state returns. Experiment overrides instead change the current records
 * in place. After that, derived data is dropped, the fix-ups run again and Changed is raised, in
 * this order, so that listeners see finished records.
 */
#include "game/data/definitions/proto_database.h"

#include <algorithm>

#include "base/io/files.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/definitions/setting_redirect.h"
#include "game/data/records/register_records.h"
#include "game/data/records/setting.h"
#include "game/data/wire/generated_serializer.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<ProtoDatabase>;
using List = std::vector<const ProtoData*>;

// One state of the content: the records, and lists of them by kind.
struct ProtoDatabase::Content {
  DataMap data;
  // Holds plain pointers into data, so it must be built again whenever data changes.
  std::unordered_map<const base::Type*, std::shared_ptr<List>> kinds;

  void groupByKind() {
    kinds.clear();
    const wire::Message& message = wire::MessageOf<ProtoData>();
    // The base type's list holds all records. The reference stays valid while the loop adds kinds,
    // as an unordered_map does not move its elements.
    auto& records = kinds[message.type] = std::make_shared<List>();
    records->reserve(data.size());
    for (const auto& [id, record] : data) {
      records->push_back(record.get());
      const wire::Message::Subtype* kind = message.SubtypeOf(record.get());
      // A record of an unregistered kind appears only in the list of all records.
      if (!kind) continue;
      std::shared_ptr<List>& list = kinds[kind->message->type];
      if (!list) list = std::make_shared<List>();
      list->push_back(record.get());
    }
  }
};

ProtoDatabase::ProtoDatabase(bool enableUsedByMap) : content_(std::make_shared<Content>()) {
  RegisterRecords();
  // Without this map, findFor records no uses.
  if (enableUsedByMap) usedBy_.emplace();
}

ProtoDatabase::~ProtoDatabase() = default;

void ProtoDatabase::replace(std::shared_ptr<Content> content,
                            std::vector<ExperimentOverrides::OriginalValue> originals) {
  // The old content is kept, not freed, so pointers to its records that were given out earlier
  // survive the exchange.
  replacedContents_.push_back(std::exchange(content_, std::move(content)));
  // Values of the old records must never be written back into the new ones.
  Overrides.originalValues = std::move(originals);
  forgetDerived();
}

void ProtoDatabase::Clear() {
  // Only the first Clear saves the state; a second one before the next load would otherwise
  // replace it with an empty one.
  if (!stateBeforeClear_ && !content_->data.empty()) stateBeforeClear_ = state();
  replace(std::make_shared<Content>(), {});
  isLoaded_.SetValue(false);
}

bool ProtoDatabase::load(const std::function<bool(DataMap& data)>& read) {
  // After a Clear, a failed load goes back to the content from before the Clear, not to the empty
  // one.
  const State before = stateBeforeClear_ ? *std::exchange(stateBeforeClear_, {}) : state();
  const auto restore = [&] {
    // If reading failed before the merge, the content is still the same and must not be put among
    // the replaced ones.
    if (content_ != before.content) replace(before.content, before.originals);
    isLoaded_.SetValue(before.isLoaded);
  };
  bool isFilled = false;
  try {
    isLoaded_.SetValue(false);
    isFilled = fill(read);
  } catch (...) {
    restore();
    throw;
  }
  if (isFilled)
    isLoaded_.SetValue(true);
  else
    restore();
  return isFilled;
}

bool ProtoDatabase::fill(const std::function<bool(DataMap& data)>& read) {
  DataMap added;
  if (!read(added)) return false;
  for (const std::string& id : added.keys()) {
    // An id without a record has to go before the merge, because the fix-ups use each record
    // without a check.
    if (added.at(id)) continue;
    Log::Error("The definition \"{0}\" holds no record.", id);
    added.remove(id);
  }
  merge(added);
  return PostLoadFixup();
}

bool ProtoDatabase::PostLoadFixup() {
  // Tests the merged content, so a load that adds nothing still succeeds if there were records
  // before.
  if (content_->data.empty()) {
    Log::Error(
        "PROTO DATABASE LOAD FAILURE ---------- The proto database is empty, which indicates that it is not set up "
        "properly. The game cannot run without the ProtoDatabase.");
    return false;
  }
  // Comes before the fix-ups, so that their look-ups find nothing derived from earlier values.
  forgetDerived();
  fixUp();
  return true;
}

void ProtoDatabase::merge(const DataMap& added) {
  auto content = std::make_shared<Content>();
  // Copies the map but not the records: old and new content share them, and an added record
  // replaces the one with the same id only in the new content.
  content->data = content_->data;
  for (const auto& [id, record] : added) content->data.set(id, record);
  content->groupByKind();
  // The original values move along, because the shared records still contain the overridden values
  // and must remain restorable.
  replace(std::move(content), std::move(Overrides.originalValues));
  stateBeforeClear_.reset();
}

// Both databases then share these records. No fix-ups run here; PostLoadFixup does that.
void ProtoDatabase::MergeWith(const ProtoDatabase& other) { merge(other.content_->data); }

static void readInto(ProtoDatabase::DataMap& data, std::string_view bytes) {
  ProtoDatabaseFile file = GeneratedSerializer::Deserialize<ProtoDatabaseFile>(bytes);
  if (data.empty()) {
    data.swap(file.Data);
    return;
  }
  // Later files win: a record replaces an earlier one with the same id.
  for (auto& [id, record] : file.Data) data.set(id, std::move(record));
}

// Returns the size of the file; empty if it cannot be read.
static std::optional<size_t> readFileInto(ProtoDatabase::DataMap& data, const std::string& path) try {
  const std::string bytes = base::readFile(path);
  readInto(data, bytes);
  return bytes.size();
} catch (const std::exception& error) {
  Log::Error("Cannot load protoDB: {0}", path);
  Log::Debug("{0}", error.what());
  // A file's failure becomes an empty result, which makes the load return false. LoadStream has no
  // such catch, so there the exception reaches the caller after the old state is back.
  return std::nullopt;
}

bool ProtoDatabase::LoadFiles(std::span<const std::string> paths) {
  return load([&](DataMap& data) {
    // Stops at the first file that fails, and then nothing from the earlier files is kept either.
    return std::ranges::all_of(paths, [&](const std::string& path) { return readFileInto(data, path).has_value(); });
  });
}

bool ProtoDatabase::LoadFile(const std::string& path) {
  return load([&](DataMap& data) {
    const auto size = readFileInto(data, path);
    if (size) Log::Info("Protocol buffer file {0} loaded, size {1} bytes.", path, *size);
    return size.has_value();
  });
}

bool ProtoDatabase::LoadStream(std::string_view bytes) {
  return load([&](DataMap& data) {
    readInto(data, bytes);
    Log::Info("Protocol buffer stream loaded, size {0} bytes.", bytes.size());
    return true;
  });
}

bool ProtoDatabase::LoadCustom(const std::function<bool(DataMap& data)>& loadData) { return load(loadData); }

// Ids first, as a fix-up may look up any record. Results of earlier fix-ups are reset, so that nothing remains of
// replaced values.
void ProtoDatabase::fixUp() {
  for (auto& [id, record] : content_->data) {
    record->id = id;
    record->ResetFixup();
  }
  for (auto& [id, record] : content_->data) record->PostLoadFixup(*this);
}

void ProtoDatabase::ApplyOverrides(const base::Value& variants) {
  std::exception_ptr fault;
  try {
    // The empty user id keeps this look-up out of the used-by map.
    Overrides.Apply(variants, [this](std::string_view id) { return findFor(id, {}); });
  } catch (...) {
    fault = std::current_exception();  // from a condition; the records have been restored by then
  }
  forgetDerived();
  fixUp();
  Changed.raise();
  // Thrown only now, so that even after a fault the restored records are fixed up and listeners
  // are told.
  if (fault) std::rethrow_exception(fault);
}

void ProtoDatabase::RestoreOriginalOverrideValues() {
  Overrides.RestoreOriginalValues();
  forgetDerived();
  fixUp();
  Changed.raise();
}

std::function<const ProtoSetting*(std::string_view key)>& GetSettingRedirect() {
  // Never deleted, so it can still be used while other static objects are destroyed.
  static auto* redirect = new std::function<const ProtoSetting*(std::string_view key)>;
  return *redirect;
}

const ProtoSetting* ProtoDatabase::GetSetting(std::string_view key) const {
  // The redirect is asked first; if it is unset or returns null, the database's own setting
  // counts.
  if (const ProtoSetting* other = GetSettingRedirect() ? GetSettingRedirect()(key) : nullptr) return other;
  return GetDataByTypeAndId<ProtoSetting>(key);
}

const ProtoData* ProtoDatabase::find(std::string_view id) const {
  const auto* record = content_->data.find(id);
  return record ? record->get() : nullptr;
}

ProtoData* ProtoDatabase::findFor(std::string_view id, std::string_view usedById) {
  // Noted even if the id turns out to be unknown.
  if (usedBy_ && !usedById.empty()) (*usedBy_)[std::string(id)].add(std::string(usedById));
  auto* record = content_->data.find(id);
  return record ? record->get() : nullptr;
}

std::shared_ptr<const List> ProtoDatabase::listOf(const base::Type& kind) const {
  // Shared by all kinds without records, so callers never get null. A returned list outlives a
  // change of content, but it does not own its records.
  static const auto noRecords = std::make_shared<const List>();
  const auto found = content_->kinds.find(&kind);
  return found == content_->kinds.end() ? noRecords : found->second;
}

List ProtoDatabase::findWithScopes(std::string_view id) const {
  // The separator keeps longer ids out: "shop" finds "shop" and "shop@x", but not "shopping".
  const std::string prefix = std::string(id) + "@";
  List found;
  for (const auto& [key, record] : content_->data)
    if (key == id || key.starts_with(prefix)) found.push_back(record.get());
  // Puts the plain id before its scoped ones. It compares the ids inside the records, which fixUp
  // sets from the keys.
  std::sort(found.begin(), found.end(), [](const ProtoData* a, const ProtoData* b) { return a->id < b->id; });
  return found;
}

}  // namespace game
