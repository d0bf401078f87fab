// Cheats that exchange whole saves.
#pragma once

#include "game/transactions/actions/cheat.h"

namespace game {

// Replaces the player's save.
struct CheatSetBlob final : Cheat<Loss::DevCheat> {
  std::string Json;

  CheatSetBlob() = default;
  explicit CheatSetBlob(std::string json) : Json(std::move(json)) {}
  std::string ToString() const override { return "CheatSetBlob"; }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

// Stores a copy of the player's save on the server under a name. Does nothing on the device.
struct CheatSaveSharedBlob final : Cheat<Loss::DevCheat> {
  std::string BlobName;

  CheatSaveSharedBlob() = default;
  // Throws BadArgument if the name is invalid.
  explicit CheatSaveSharedBlob(std::string blobName);
  base::Task<> RequestData(OperationContext& operation) override;
  base::Task<TransactionResultPtr> ProcessCheatAsync(OperationContext& operation) override;
  std::string ToString() const override { return DescribeAction("CheatSaveSharedBlob", BlobName); }
};

// Replaces the player's save with a copy from the server. Does nothing on the device.
struct CheatLoadSharedBlob final : Cheat<Loss::DevCheat> {
  std::string BlobName;

  CheatLoadSharedBlob() = default;
  // Throws BadArgument if the name is invalid.
  explicit CheatLoadSharedBlob(std::string blobName);
  base::Task<> RequestData(OperationContext& operation) override;
  base::Task<TransactionResultPtr> ProcessCheatAsync(OperationContext& operation) override;
  std::string ToString() const override { return DescribeAction("CheatLoadSharedBlob", BlobName); }
};

// Deletes a copy from the server. Does nothing on the device.
struct CheatDeleteSharedBlob final : Cheat<Loss::DevCheat> {
  std::string BlobName;

  CheatDeleteSharedBlob() = default;
  // Throws BadArgument if the name is invalid.
  explicit CheatDeleteSharedBlob(std::string blobName);
  base::Task<> RequestData(OperationContext& operation) override;
  base::Task<TransactionResultPtr> ProcessCheatAsync(OperationContext& operation) override;
  std::string ToString() const override { return DescribeAction("CheatDeleteSharedBlob", BlobName); }
};

// Lists the copies on the server.
struct CheatGetSharedBlobList final : Cheat<Loss::DevCheat> {
  base::Task<> RequestData(OperationContext& operation) override;
  base::Task<TransactionResultPtr> ProcessCheatAsync(OperationContext& operation) override;
  std::string ToString() const override { return "CheatGetSharedBlobList"; }
};

}  // namespace game

CITY_FIELDS_DERIVED(CheatSetBlob, Transaction, 465);
CITY_FIELDS_DERIVED(CheatSaveSharedBlob, Transaction, 466);
CITY_FIELDS_DERIVED(CheatLoadSharedBlob, Transaction, 467);
CITY_FIELDS_DERIVED(CheatDeleteSharedBlob, Transaction, 468);
CITY_FIELDS_DERIVED(CheatGetSharedBlobList, Transaction, 469);
