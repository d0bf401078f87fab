// Blobs in server storage that are neither a player's save nor an append text: a JSON object, or a message.
#pragma once

#include "base/data/hash.h"
#include "base/data/value.h"
#include "game/data/save/regular_blob.h"
#include "game/data/wire/generated_serializer.h"

namespace game {

class StoredBlob : public IRegularBlob {
 public:
  // The server always reads it, the device only if `fetchOnClient` is true.
  explicit StoredBlob(bool fetchOnClient) : FetchOnClient(fetchOnClient) {}
  const bool FetchOnClient;

  bool Changed() const override { return hasChanged_; }
  void SetChanged(bool hasChanged) override { hasChanged_ = hasChanged; }
  std::optional<sdk::Cas> Cas() const override { return cas_; }
  void SetCas(std::optional<sdk::Cas> cas) override { cas_ = cas; }
  bool ShouldFetch(ClientServerType side, const PlayerBlob*) const override {
    return side == ClientServerType::Server || FetchOnClient;
  }
  void HandleFetchResult(const sdk::BlobDataResult& result) override;
  base::Task<sdk::CasResult> WriteToStorage(sdk::BlobId blobId, sdk::IStorageService& service) override;

 private:
  virtual void read(const std::string& text) = 0;
  virtual std::string serialized() const = 0;

  std::optional<sdk::Cas> cas_;
  bool hasChanged_ = false;
};

class RawRegularBlob final : public StoredBlob {
 public:
  using StoredBlob::StoredBlob;
  base::Value Contents;  // an object, or nothing

 private:
  void read(const std::string& text) override;
  std::string serialized() const override;
};

template <class T>
class ProtobufRegularBlob final : public StoredBlob {
 public:
  using StoredBlob::StoredBlob;
  T Contents;

 private:
  void read(const std::string& text) override {
    Contents = GeneratedSerializer::Deserialize<T>(base::fromBase64(text));
  }
  std::string serialized() const override { return base::base64(GeneratedSerializer::Serialize(Contents)); }
};

}  // namespace game
