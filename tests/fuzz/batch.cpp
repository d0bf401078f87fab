// Batches come from devices that may have been tampered with: any bytes are read or refused, and actions that are
// unpacked one at a time are the same as all at once.
// uses: backend/game
#include "backend/game/actions.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/registry.h"

using namespace backend;
using game::GeneratedSerializer;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  [[maybe_unused]] static const bool registered = (game::registerActions(), true);
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  size_t partsLeft = 10'000;
  game::BatchEndpointArgs whole;
  try {
    whole = GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(bytes, &partsLeft);
  } catch (const base::Error&) {
    return 0;
  }
  auto packed = GeneratedSerializer::Deserialize<PackedBatchArgs>(bytes);
  if (packed.Batch.has_value() != !!whole.Batch) __builtin_trap();
  if (!packed.Batch) return 0;
  const Actions actions(std::move(packed.Batch->Transactions));
  const auto& all = whole.Batch->Transactions;
  if (actions.size() != all.size() || packed.Batch->Guid != whole.Batch->Guid) __builtin_trap();
  for (size_t i = 0; i < all.size(); ++i) {
    const game::TransactionPtr one = actions[i];
    if (!one != !all[i]) __builtin_trap();
    if (one && GeneratedSerializer::Serialize(*one) != GeneratedSerializer::Serialize(*all[i])) __builtin_trap();
  }
  return 0;
}
