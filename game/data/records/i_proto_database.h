// Access to the definitions: records by kind and id, settings, and changes by experiments.
//
//   for (const ProtoQuest& quest : db.GetDataByType<ProtoQuest>()) ...
//   const ProtoCar* sedan = db.GetDataByTypeAndId<ProtoCar>("CarSedan");
//
// Records stay valid until the game ends, even after new content has replaced them.
#pragma once

#include <memory>
#include <mutex>
#include <typeinfo>
#include <unordered_map>
#include <vector>

#include "base/data/event.h"
#include "base/data/ordered.h"
#include "base/data/value.h"
#include "game/data/expressions/game_settings.h"
#include "game/data/observable/observable.h"
#include "game/data/records/proto_data.h"

namespace game {

struct ProtoSetting;
class IProtoDatabase;

// All records of one kind, in the order of the content.
template <class T>
class Records {
 public:
  using List = std::vector<const ProtoData*>;

  class Iterator {
   public:
    using value_type = T;
    using reference = const T&;
    using pointer = const T*;
    using difference_type = std::ptrdiff_t;
    using iterator_category = std::forward_iterator_tag;
    Iterator() = default;
    explicit Iterator(List::const_iterator it) : at_(it) {}
    const T& operator*() const { return static_cast<const T&>(**at_); }
    const T* operator->() const { return &**this; }
    Iterator& operator++() { return ++at_, *this; }
    Iterator operator++(int) { return Iterator(at_++); }
    friend bool operator==(const Iterator&, const Iterator&) = default;

   private:
    List::const_iterator at_;
  };

  Records(const IProtoDatabase& db, std::shared_ptr<const List> list) : db_(&db), list_(std::move(list)) {}
  Iterator begin() const { return Iterator(list_->begin()); }
  Iterator end() const { return Iterator(list_->end()); }
  size_t size() const { return list_->size(); }
  bool empty() const { return list_->empty(); }
  const T& operator[](size_t index) const { return static_cast<const T&>(*(*list_)[index]); }
  const T* find(std::string_view id) const;

 private:
  const IProtoDatabase* db_;
  std::shared_ptr<const List> list_;
};

class IProtoDatabase : public IGameSettings {
 public:
  template <class T>
  Records<T> GetDataByType() const {
    return Records<T>(*this, listOf(base::typeOf<T>()));
  }
  // Null for an unknown id and for a record of another kind.
  template <class T>
  const T* GetDataByTypeAndId(std::string_view id) const {
    return as<T>(find(id));
  }
  // The same for a kind that is known only at run time.
  Records<ProtoData> EnumerateDataByType(const base::Type& protoType) const {
    return Records<ProtoData>(*this, listOf(protoType));
  }
  virtual const ProtoSetting* GetSetting(std::string_view key) const = 0;
  virtual const IObservable<bool>& IsLoaded() const = 0;

  // Maps each experiment to the variant assigned to the player: a plain name, or JSON with variables.
  virtual void ApplyOverrides(const base::Value& variants) = 0;
  virtual void RestoreOriginalOverrideValues() = 0;
  // Raised when experiments are applied or undone, but not for new content.
  mutable base::Event<> Changed;

  // Data computed from the content at first use, and again after the content changes: T(const IProtoDatabase&).
  template <class T>
  std::shared_ptr<const T> Derived() const {
    std::lock_guard guard(derivedLock_);
    std::shared_ptr<const void>& cached = derived_[&base::typeOf<T>()];
    if (!cached) cached = std::make_shared<const T>(*this);
    return std::static_pointer_cast<const T>(cached);
  }

  // Missing or unreadable settings give 0, false or null.
  int32_t SettingAsInt(std::string_view id) const override;
  bool SettingAsBool(std::string_view id) const override;
  float SettingAsFloat(std::string_view id) const;
  base::OptText SettingAsText(std::string_view id) const override;  // also logs a missing one

 protected:
  template <class T>
  static const T* as(const ProtoData* record) {
    if constexpr (std::is_same_v<T, ProtoData>)
      return record;
    else
      return record && typeid(*record) == typeid(T) ? static_cast<const T*>(record) : nullptr;
  }
  virtual const ProtoData* find(std::string_view id) const = 0;
  virtual std::shared_ptr<const std::vector<const ProtoData*>> listOf(const base::Type& kind) const = 0;
  void forgetDerived() {
    std::lock_guard guard(derivedLock_);
    derived_.clear();
  }

 private:
  mutable std::recursive_mutex derivedLock_;
  mutable std::unordered_map<const base::Type*, std::shared_ptr<const void>> derived_;
};

template <class T>
const T* Records<T>::find(std::string_view id) const {
  return db_->template GetDataByTypeAndId<T>(id);
}

// Passed to a record's fix-up; records which record looked up which others.
class IProtoDatabaseFixupMapper {
 public:
  virtual ~IProtoDatabaseFixupMapper() = default;

  template <class T>
  T* GetDataByTypeAndId(std::string_view id, std::string_view usedById) {
    ProtoData* record = findFor(id, usedById);
    return record && typeid(*record) == typeid(T) ? static_cast<T*>(record) : nullptr;
  }

 protected:
  virtual ProtoData* findFor(std::string_view id, std::string_view usedById) = 0;
};

}  // namespace game
