// The definitions of the running game, loaded from the content's file.
//
//   ProtoDatabase db;
//   if (!db.LoadFile(path)) ...     // keeps the previous content
//
// Load and apply experiments on one thread only; several threads may read while nothing changes.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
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

  // Empties the database for the next load. If that load fails, the old content is restored.
  void Clear();
  // These add to the existing records and replace those with the same id. They return false and log the reason if there
  // is nothing to read or something cannot be read.
  bool LoadFile(const std::string& path);
  bool LoadFiles(std::span<const std::string> paths);
  bool LoadStream(std::string_view bytes);  // throws on damaged data
  // Adds records made by the caller, who returns false to cancel.
  bool LoadCustom(const std::function<bool(DataMap& data)>& loadData);
  // Shares the records of another database. References to replaced records stay until the next fix-up.
  void MergeWith(const ProtoDatabase& other);
  // Gives each record its id and resolves its references, as every load does. Returns false and logs it if there are no
  // records.
  bool PostLoadFixup();

  const ProtoSetting* GetSetting(std::string_view key) const override;
  const IObservable<bool>& IsLoaded() const override { return isLoaded_; }
  void ApplyOverrides(const base::Value& variants) override;
  void RestoreOriginalOverrideValues() override;
  ExperimentOverrides Overrides{*this};

  // The record with that id and its variants "id@scope", sorted by id.
  template <class T>
  std::vector<const T*> GetTopLevelMultiscopeEntries(std::string_view id) const {
    std::vector<const T*> entries;
    for (const ProtoData* record : findWithScopes(id))
      if (const T* entry = as<T>(record)) entries.push_back(entry);
    return entries;
  }
  // Which records looked up which others in their fix-ups; null unless enabled in the constructor.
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
  std::vector<const ProtoData*> findWithScopes(std::string_view id) const;

  std::shared_ptr<Content> content_;
  // Pointers to records may be held anywhere, so replaced content is kept until the end.
  std::vector<std::shared_ptr<Content>> replacedContents_;
  struct State {
    std::shared_ptr<Content> content;
    std::vector<ExperimentOverrides::OriginalValue> originals;
    bool isLoaded;
  };
  State state() const { return {content_, Overrides.originalValues, isLoaded_.Value()}; }
  std::optional<State> stateBeforeClear_;  // restored if a load fails
  Observable<bool> isLoaded_{false};
  std::optional<UsedBy> usedBy_;
};

}  // namespace game
