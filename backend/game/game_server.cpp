/*
 * Loads a player's stored save, changes the blob inside it and writes the whole back. `loadBlob`
 * turns the stored text into an object; `storeBlob` turns it back and raises `Cas`, the number
 * that tells whether the server or a device has the newer save. Batches of actions are left to
 * `Judging`, which stores through `storeBlob` too. The writes that go round it, for experiments
 * and for deletion, keep or set `Cas` themselves.
 */
#include "backend/game/game_server.h"

#include "backend/front/report.h"
#include "backend/game/judging.h"
#include "base/data/hash.h"
#include "game/data/save/newer_save.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/future_times.h"

namespace backend {

namespace {
// Judging compares with the same "0" to recognise work done without experiments.
std::string hashOf(const base::OptText& variants) { return variants ? base::hex(base::md5(*variants)) : "0"; }

}  // namespace

game::InitEndpointResponse GameServer::init(sdk::Pid player) {
  StoredSave save;
  try {
    save = players_.readSave(player);
  } catch (const base::IoError& error) {  // must not look like a new player; the device may have an intact save
    report(error.what());
    return {.StatusCode = 200, .InitResult = nullptr, .Settled = {}, .IsDamaged = true};
  }
  if (save.BlobText) {
    std::optional<game::PlayerBlob> blob;
    try {
      // A store raises `save.Cas` and renews `save.BlobText`, so the response is filled from
      // `save` only afterwards.
      if (game::RemoveFutureTimes(loadBlob(blob, player, save))) storeBlob(player, save, *blob);
    } catch (const game::NewerSave&) {  // stays as it is; an older game refuses it
    }
  }
  game::InitEndpointResponse response{200, std::make_shared<game::InitResult>(), {}};
  game::InitResult& result = *response.InitResult;
  result.Blob = save.BlobText;
  if (save.BlobText) result.Cas = sdk::Cas{save.Cas};
  result.Variants = save.Variants;
  result.VariantHash = hashOf(save.Variants);
  for (const auto& batch : save.Settled) response.Settled.add(batch->Guid);
  return response;
}

void GameServer::restoreSave(sdk::Pid player, const game::SaveGivenBack& deviceSave) {
  if (!deviceSave.Blob || !deviceSave.Cas) throw base::BadArgument("The request contains no save.");
  // The ids lie end to end, so a length that is no multiple of one id would shift those appended
  // later.
  if (deviceSave.Settled.size() > game::SaveGivenBack::kMaxSettledBytes ||
      deviceSave.Settled.size() % sizeof(base::Guid) != 0)
    throw base::BadArgument("The list of settled batches is invalid.");
  StoredSave save;
  bool hasLostSave = options_.restored;
  try {
    save = players_.readSave(player);
    hasLostSave = hasLostSave || (!save.BlobText && players_.hadSave(player));
  } catch (const base::IoError& error) {
    report(error.what());
    hasLostSave = true;
  }
  // An equal number passes: the device's save then still replaces the one here if a loss is known.
  if (save.Cas > deviceSave.Cas->Value || save.IsForgotten) return;
  if (!hasLostSave) throw base::BadOperation("The server has not lost this save.");
  game::PlayerBlob blob(player, definitions_.get(std::nullopt, save.Variants).get(),
                        std::make_shared<game::CompositePatcher>());
  blob.Deserialize(deviceSave.Blob);
  if (!blob.Initialized || !blob.Cities.ContainsKey("0")) throw base::BadFormat("This is not a player's save.");
  game::RemoveFutureTimes(blob);
  if (save.BlobText)
    players_.writeBlob(player, sdk::BlobType::Private, {.Name = "replaced save", .Text = *save.BlobText});
  // Batches that the device knows as settled must not be judged again on top of its save.
  save.SettledBefore.insert(save.SettledBefore.end(), deviceSave.Settled.begin(), deviceSave.Settled.end());
  // `storeBlob` adds one: the save of a device at 41 is stored as 42.
  save.Cas = deviceSave.Cas->Value;
  save.Purchases.clear();  // the goods may be only in the save that is set aside
  storeBlob(player, save, blob);
}

game::BatchResult GameServer::batch(sdk::Pid player, const game::BatchEndpointArgs& args) {
  return Judging(*this, player, args).run();
}

void GameServer::storeBlob(sdk::Pid player, StoredSave& save, const game::PlayerBlob& blob) {
  constexpr size_t kMaxSettledBeforeBytes = 1u << 20;
  // Drops the older half, 524,288 bytes. That is 32,768 ids of 16 bytes, so the rest still begins
  // at the start of an id.
  if (save.SettledBefore.size() > kMaxSettledBeforeBytes)
    save.SettledBefore.erase(save.SettledBefore.begin(), save.SettledBefore.begin() + kMaxSettledBeforeBytes / 2);
  save.BlobText = blob.Serialize();
  save.Summary = blob.Serialize(game::PlayerBlobType::Summary);
  ++save.Cas;
  players_.writeSave(player, save);
}

void GameServer::setVariants(sdk::Pid player, const base::OptText& variants) {
  StoredSave save = players_.readSave(player);
  // Batches made under the former experiments may still arrive, and find them by their hash.
  if (save.Variants) save.VariantsByHash.set(hashOf(save.Variants), *save.Variants);
  save.Variants = variants;
  if (variants) save.VariantsByHash.set(hashOf(variants), *variants);
  players_.writeSave(player, save);
}

void GameServer::edit(sdk::Pid player, const std::function<void(game::PlayerBlob& blob)>& change) {
  StoredSave save = players_.readSave(player);
  std::optional<game::PlayerBlob> blob;
  // If `change` throws, the stored save stays as it was.
  change(loadBlob(blob, player, save));
  storeBlob(player, save, *blob);
}

void GameServer::forget(sdk::Pid player) {
  players_.forgetPlayer(player.ToString());  // first: after the mark, the player cannot ask again
  constexpr int32_t kDeleted = 3;
  game::PlayerBlob blob(player, definitions_.get(std::nullopt, std::nullopt).get(),
                        std::make_shared<game::CompositePatcher>());
  blob.GDPRFlag.SetValue(kDeleted);
  // Devices accept only a higher number than their own, and no save has changed once a second since 1970.
  const int64_t cas = secondsNow();
  players_.writeSave(player, {.BlobText = blob.Serialize(), .Cas = cas, .IsForgotten = true});
}

void GameServer::forgetVisitor(sdk::Pid host, sdk::Pid visitor) {
  StoredSave save = players_.readSave(host);
  // A cheap search of the text comes first; if the id stands there for another reason, `wasNamed`
  // stays false below.
  if (!save.BlobText || save.BlobText->find(visitor.ToString()) == std::string::npos) return;
  std::optional<game::PlayerBlob> blob;
  bool wasNamed = loadBlob(blob, host, save).LastVisitTimes.remove(visitor.Value());
  for (const auto& [id, city] : blob->Cities.Items()) {
    // Copied and cleared only to get an empty container of the same type.
    auto remaining = city->VisitData.Items();
    remaining.clear();
    for (const auto& [tileIndex, visits] : city->VisitData.Items()) {
      const auto others = std::make_shared<std::vector<game::TileVisit>>(*visits);
      wasNamed |= std::erase_if(*others, [&](const auto& visit) { return visit.Visitor == visitor.Value(); }) > 0;
      if (!others->empty()) remaining.set(tileIndex, others);
    }
    city->VisitData.ReplaceWith(remaining);
  }
  // A needless store would raise `Cas` and make the host's device load the save again.
  if (!wasNamed) return;
  storeBlob(host, save, *blob);
}

// `blob` owns the result, and the reference lives no longer than it. The definitions are the
// newest ones, which the archive keeps in memory, so the bare pointer outlasts this call; but a
// later `get` with other variants changes them in place.
game::PlayerBlob& GameServer::loadBlob(std::optional<game::PlayerBlob>& blob, sdk::Pid player, const StoredSave& save) {
  blob.emplace(player, definitions_.get(std::nullopt, save.Variants).get(), std::make_shared<game::CompositePatcher>());
  try {
    blob->Deserialize(save.BlobText, save.BlobText.has_value());
  } catch (const base::BadFormat& error) {  // the server's fault, not the caller's
    throw base::IoError(base::IoKind::Other, "The stored save cannot be read: " + error.message());
  }
  return *blob;
}

}  // namespace backend
