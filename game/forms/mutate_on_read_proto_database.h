// Applies experiments to a database that must not change: a record that the player's variants affect is copied when it
// is first requested. Records that refer to it are copied as well, so that their references lead to copies. For this
// the wrapped database must have been built with its used-by map.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/error/error.h"
#include "game/data/definitions/experiment_overrides.h"
#include "game/data/definitions/proto_database.h"

namespace game {

class MutateOnReadProtoDatabase final : public IProtoDatabase, public IProtoDatabaseFixupMapper {
 public:
  explicit MutateOnReadProtoDatabase(const ProtoDatabase& immutable) : immutable_(immutable) {}

  using IProtoDatabase::GetDataByTypeAndId;
  using IProtoDatabaseFixupMapper::GetDataByTypeAndId;
  const ProtoSetting* GetSetting(std::string_view key) const override;
  const IObservable<bool>& IsLoaded() const override { return immutable_.IsLoaded(); }
  void ApplyOverrides(const base::Value& variants) override;
  void RestoreOriginalOverrideValues() override;
  // Only the wrapped database has this map.
  const ProtoDatabase::UsedBy* UsedByMap() const {
    throw base::BadOperation("The method or operation is not implemented.");
  }

 protected:
  const ProtoData* find(std::string_view id) const override;
  std::shared_ptr<const std::vector<const ProtoData*>> listOf(const base::Type& kind) const override;

 private:
  ProtoData* findFor(std::string_view id, std::string_view usedById) override;
  const ProtoData* copied(const ProtoData* original) const;

  const ProtoDatabase& immutable_;
  mutable ExperimentOverrides overrides_{*this};
  base::Value variants_;
  mutable base::OrderedSet<std::string> due_;  // ids of records to copy on request
  mutable std::unordered_map<std::string, std::shared_ptr<ProtoData>> copies_;
  std::vector<std::shared_ptr<ProtoData>> past_;  // old copies, which callers may still hold
};

// Caches the results of a database query. They are computed again only after experiments have changed.
template <class T>
class ProtoDataCachedQuery {
 public:
  using Query = std::function<std::vector<const T*>(const IProtoDatabase&)>;
  using Cleanup = std::function<void(const T&)>;

  // `cleanupAction` sees each result before it is dropped.
  ProtoDataCachedQuery(const IProtoDatabase& protodb, Query query, Cleanup cleanupAction = {})
      : protodb_(protodb), query_(std::move(query)), cleanup_(std::move(cleanupAction)) {
    if (!query_) throw base::BadArgument("Value cannot be null. (query)");
    changed_ = protodb.Changed.on([this] { Invalidate(); });
  }
  ~ProtoDataCachedQuery() { Dispose(); }

  // A returned list never changes.
  std::shared_ptr<const std::vector<const T*>> GetResults() {
    std::lock_guard hold(lock_);
    if (disposed_) throw base::BadOperation("Cannot access a disposed object. (ProtoDataCachedQuery)");
    if (dirty_.exchange(false) || !results_) {
      drop();
      results_ = std::make_shared<const std::vector<const T*>>(query_(protodb_));
    }
    return results_;
  }
  void Invalidate() { dirty_ = true; }
  void Clear() {  // leaves an empty result until the next change
    std::lock_guard hold(lock_);
    if (!results_) return;
    drop();
    results_ = std::make_shared<const std::vector<const T*>>();
  }
  void Dispose() {
    changed_.end();
    std::lock_guard hold(lock_);
    if (!std::exchange(disposed_, true)) drop();
  }

 private:
  void drop() {
    if (results_ && cleanup_)
      for (const T* result : *results_) cleanup_(*result);
    results_.reset();
  }

  const IProtoDatabase& protodb_;
  Query query_;
  Cleanup cleanup_;
  std::mutex lock_;
  std::atomic<bool> dirty_{true};
  bool disposed_ = false;
  std::shared_ptr<const std::vector<const T*>> results_;
  base::Subscription changed_;
};

}  // namespace game
