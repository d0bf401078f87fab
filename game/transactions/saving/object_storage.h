// The kinds of content that save files have. Each turns a value into bytes when it takes a snapshot; the disk is
// touched only when the group saves.
#pragma once

#include <optional>
#include <string>

#include "base/text/text.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/saving/backing_store.h"

namespace game {

class PlayerBlob;

template <class T>
class IObjectStorage : public Storage {
 public:
  using Storage::Storage;
  virtual T Load() = 0;
  virtual void TakeSnapshot(const T& value) = 0;
};

class StringStorage final : public IObjectStorage<base::OptText> {
 public:
  using IObjectStorage::IObjectStorage;
  base::OptText Load() override;
  void TakeSnapshot(const base::OptText& text) override { take(text); }
};

// A number of fixed size, little-endian. No value: no file.
template <class T>
class BinaryStorage final : public IObjectStorage<std::optional<T>> {
 public:
  using IObjectStorage<std::optional<T>>::IObjectStorage;
  std::optional<T> Load() override {
    const auto& bytes = this->read();
    if (!bytes) return std::nullopt;
    if (bytes->size() != sizeof(T)) throw base::BadFormat("A stored number has the wrong length.");
    T value;
    __builtin_memcpy(&value, bytes->data(), sizeof(T));
    return value;
  }
  void TakeSnapshot(const std::optional<T>& value) override {
    this->take(value ? std::optional(std::string(reinterpret_cast<const char*>(&*value), sizeof(T))) : std::nullopt);
  }
};

// A message. Without a file it loads as a default one.
template <class T>
class ProtobufStorage final : public IObjectStorage<T> {
 public:
  using IObjectStorage<T>::IObjectStorage;
  T Load() override {
    const auto& bytes = this->read();
    if (!bytes) return T();
    if constexpr (requires { typename T::value_type; }) {
      return GeneratedSerializer::Deserialize<typename T::value_type>(*bytes);
    } else {
      return GeneratedSerializer::Deserialize<T>(*bytes);
    }
  }
  // An absent value is stored as an empty file and loads as a value of zeros.
  void TakeSnapshot(const T& value) override {
    if constexpr (requires { typename T::value_type; }) {
      this->take(value ? GeneratedSerializer::Serialize(*value) : std::string());
    } else {
      this->take(GeneratedSerializer::Serialize(value));
    }
  }
  // Two messages in a row are read as one that holds the lists of both.
  void Extend(const T& more) { this->append(GeneratedSerializer::Serialize(more)); }
};

class PlayerBlobStorage final : public Storage {
 public:
  PlayerBlobStorage(std::unique_ptr<BackingStoreFile> file, PlayerBlob& blob) : Storage(std::move(file)), Blob(blob) {}
  PlayerBlob& Blob;

  bool Exists() const { return isThere(); }
  base::OptText Text() const;  // throws when it is damaged
  // Reads into the blob, whose load state tells the outcome. False for a new player and for damaged text.
  bool TryLoad();
  void TakeSnapshot();
  void TakeText(std::optional<std::string> text) { take(std::move(text)); }  // restores an earlier state; null: no file
};

}  // namespace game
