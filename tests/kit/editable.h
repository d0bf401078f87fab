// A record of the content that the test changes; null if there is none with this id.
//
//   kit::editable<ProtoSetting>(db, "cash_symbol")->stringValue = "$";
#pragma once

#include "game/data/records/i_proto_database.h"

namespace kit {

template <class T>
T* editable(const game::IProtoDatabase& db, std::string_view id) {
  return const_cast<T*>(db.GetDataByTypeAndId<T>(id));
}

}  // namespace kit
