// Definitions files come over the network: any bytes are read or refused, and what was read is written the same.
// uses: game/data/definitions
#include "game/data/definitions/field_access.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/records/register_records.h"
#include "game/data/wire/generated_serializer.h"

using namespace game;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  RegisterRecords();
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  ProtoDatabaseFile file;
  try {
    file = GeneratedSerializer::Deserialize<ProtoDatabaseFile>(bytes);
  } catch (const base::Error&) {
    return 0;
  }
  const std::string once = GeneratedSerializer::Serialize(file);
  if (GeneratedSerializer::Serialize(GeneratedSerializer::Deserialize<ProtoDatabaseFile>(once)) != once)
    __builtin_trap();
  // Experiments name fields by texts that also come from outside.
  for (const auto& [id, record] : file.Data) {
    if (!record) continue;
    GeneratedSerializerOverrides::GeneratedClone(*record);
    try {
      const base::Any value = GeneratedSerializerOverrides::GetValue(*record, id);
      GeneratedSerializerOverrides::OverrideValue(*record, id, value);
      GeneratedSerializerOverrides::OverrideValue(*record, id, std::string("7"));
    } catch (const base::Error&) {
    }
  }
  return 0;
}
