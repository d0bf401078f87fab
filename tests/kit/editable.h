// A record of the content that the test changes; null if there is none with this id.
//
//   kit::editable<ProtoSetting>(db, "cash_symbol")->stringValue = "$";
//
// Include the header of the record, such as game/data/records/setting.h for this one.
#pragma once

#include "game/data/records/i_proto_database.h"

namespace kit {

template <class T>
requires(sizeof(T) > 0)  // without its header, the compiler says so here
    T* editable(const game::IProtoDatabase& db, std::string_view id) {
  return const_cast<T*>(db.GetDataByTypeAndId<T>(id));
}

}  // namespace kit
