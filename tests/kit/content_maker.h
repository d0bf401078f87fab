// Definitions that a test creates in code.
#pragma once

#include <functional>
#include <memory>

#include "game/data/definitions/proto_database.h"
#include "game/data/records/setting.h"

namespace game {

class ContentMaker {
 public:
  explicit ContentMaker(ProtoDatabase::DataMap& data) : data_(data) {}
  template <class T>
  T& add(std::string id) {
    auto record = std::make_shared<T>();
    // Moving the shared pointer does not move the record, so this reference stays valid and the
    // caller can fill in the fields after the record has entered the map.
    T& result = *record;
    data_.set(std::move(id), std::move(record));
    return result;
  }
  void addSetting(std::string id, std::string value) {
    add<ProtoSetting>(std::move(id)).stringValue = std::move(value);
  }

 private:
  ProtoDatabase::DataMap& data_;
};

inline bool loadMade(ProtoDatabase& db, const std::function<void(ContentMaker&)>& addContent) {
  return db.LoadCustom([&](ProtoDatabase::DataMap& data) {
    // The maker only refers to the map that LoadCustom passes in, so `addContent` must not keep it
    // for later.
    ContentMaker maker(data);
    addContent(maker);
    return true;
  });
}

}  // namespace game
