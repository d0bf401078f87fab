/*
 * Turns the held bytes of a save file into text or into the player's blob, and the blob back into
 * bytes for the next save.
 */
#include "game/transactions/saving/object_storage.h"

#include "game/data/save/newer_save.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

// Drops a leading UTF-8 byte order mark. Null stays null, so a missing file still differs from an
// empty one.
base::OptText textOf(const std::optional<std::string>& bytes) {
  return bytes && bytes->starts_with(kByteOrderMark) ? bytes->substr(kByteOrderMark.size()) : bytes;
}
}  // namespace

base::OptText StringStorage::Load() { return textOf(read()); }

base::OptText PlayerBlobStorage::Text() const { return textOf(read()); }

bool PlayerBlobStorage::TryLoad() {
  try {
    const base::OptText text = textOf(read());
    Blob.Deserialize(text);
    // Set only after deserializing succeeded; damaged text ends in the handler below instead.
    Blob.LoadState.SetValue(text ? BlobLoadState::LoadedExisting : BlobLoadState::CreatedNew);
    return text.has_value();
  } catch (const NewerSave&) {  // the files must stay as they are
    throw;
  } catch (const base::Error& error) {
    sdk::Log<PlayerBlobStorage>::Error(error, "The player's save cannot be read.");
    Blob.LoadState.SetValue(BlobLoadState::Corrupted);
    return false;
  }
}

void PlayerBlobStorage::TakeSnapshot() {
  take(Blob.Serialize());
  Blob.IsDirty = false;
}

}  // namespace game
