// The definitions of the running game, filled from the content's file.
//
//   ProtoDatabase db;
//   if (!db.LoadFile(path)) ...     // the content before it stays in place
//
// Loading and experiments belong to one thread; reading is open to several while nobody changes anything.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "game/data/definitions/experiment_overrides.h"
#include "game/data/records/i_proto_database.h"

namespace game {

class ProtoDatabase final : public IProtoDatabase, public IProtoDatabaseFixupMapper {
 public:
  using DataMap = base::OrderedMap<std::string, std::shared_ptr<ProtoData>>;
  using UsedBy = base::OrderedMap<std::string, base::OrderedSet<std::string>>;

  using IProtoDatabase::GetDataByTypeAndId;
  using IProtoDatabaseFixupMapper::GetDataByTypeAndId;

  explicit ProtoDatabase(bool enableUsedByMap = false);
  ~ProtoDatabase() override;

  // Empties the database for the next load. Should that load fail, everything is as before the call.
  void Clear();
  // These add to what is there: a record takes the place of an older one with its id. False, with a word in the log,
  // when there is nothing to read or something cannot be read.
  bool LoadFile(const std::string& path);
  bool LoadFiles(std::span<const std::string> paths);
  bool LoadStream(std::string_view bytes);  // damaged bytes throw
  // Records made by the caller, who may refuse.
  bool LoadCustom(const std::function<bool(DataMap& data)>& loadData);
  // Takes over the records of another database as they are: what refers to a replaced one does so until the next
  // fix-up.
  void MergeWith(const ProtoDatabase& other);
  // Gives each record its id and lets it find those that it refers to, as every load does. False, with a word in the
  // log, when there are none.
  bool PostLoadFixup();

  const ProtoSetting* GetSetting(std::string_view key) const override;
  const IObservable<bool>& IsLoaded() const override { return isLoaded_; }
  void ApplyOverrides(const base::Value& variants) override;
  void RestoreOriginalOverrideValues() override;
  ExperimentOverrides Overrides{*this};

  // The record with an id and its variations "id@scope", by id.
  template <class T>
  std::vector<const T*> GetTopLevelMultiscopeEntries(std::string_view id) const {
    std::vector<const T*> entries;
    for (const ProtoData* record : scoped(id))
      if (const T* entry = as<T>(record)) entries.push_back(entry);
    return entries;
  }
  // Which records asked for which in their fix-ups; null unless the database was made with it.
  const UsedBy* UsedByMap() const { return usedBy_ ? &*usedBy_ : nullptr; }

 protected:
  const ProtoData* find(std::string_view id) const override;
  ProtoData* findFor(std::string_view id, std::string_view usedById) override;
  std::shared_ptr<const std::vector<const ProtoData*>> listOf(const base::Type& kind) const override;

 private:
  struct Content;
  bool load(const std::function<bool(DataMap& data)>& read);
  bool fill(const std::function<bool(DataMap& data)>& read);
  void merge(const DataMap& added);
  void replace(std::shared_ptr<Content> content, std::vector<ExperimentOverrides::OriginalValue> originals);
  void fixUp();
  std::vector<const ProtoData*> scoped(std::string_view id) const;

  std::shared_ptr<Content> content_;
  // Everybody may hold records, so content that was replaced is kept to the end.
  std::vector<std::shared_ptr<Content>> past_;
  struct State {
    std::shared_ptr<Content> content;
    std::vector<ExperimentOverrides::OriginalValue> originals;
    bool loaded;
  };
  State state() const { return {content_, Overrides.originalValues, isLoaded_.Value()}; }
  std::optional<State> cleared_;  // what a failed load returns to
  Observable<bool> isLoaded_{false};
  std::optional<UsedBy> usedBy_;
};

}  // namespace game
