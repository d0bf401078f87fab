// The serializer as an object that can be passed on. It returns failures instead of throwing exceptions.
//
//   const auto read = ProtoSerializer().Deserialize<CurrencyPair>(bytes);
//   if (read.IsSuccessful()) use(*read.SuccessValue().DeserializedObject);
#pragma once

#include <istream>
#include <iterator>
#include <memory>
#include <ostream>
#include <string>
#include <string_view>

#include "base/data/any.h"
#include "game/data/wire/generated_serializer.h"
#include "game/data/wire/proto_reader.h"
#include "sdk/core/result.h"
#include "sdk/localization/package_file.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using sdk::localization::DeserializationError;

// Converts a field to another type for serialisation.
class IProtoConverter {
 public:
  virtual ~IProtoConverter() = default;
  virtual std::string GetReadString(const std::string& valueStr) = 0;
  virtual std::string GetWriteString(const std::string& valueStr) = 0;
  virtual const base::Type& GetFieldType() = 0;
};

// Writes and reads objects whose class is known only at run time, by a number for each class.
class DisplayableTypeModel {
 public:
  virtual ~DisplayableTypeModel() = default;
  virtual int32_t GetKeyImpl(const base::Type& typ) = 0;
  virtual void Serialize(int32_t key, const base::Any& value, ProtoWriter& writer) = 0;
  // `value`: an object to read into, or empty for a new one.
  virtual base::Any Deserialize(int32_t key, const base::Any& value, ProtoReader& reader) = 0;
  virtual std::string DisplayProtoBuf(const base::Any& value, bool compact) = 0;

  void Serialize(std::ostream& stream, const base::Any& obj);
  base::Any Deserialize(std::istream& stream, const base::Any& foo, const base::Type& typ);
};

template <class T>
struct ProtoDeserialized {
  std::shared_ptr<T> DeserializedObject;  // null if the message has no known fields
};

class ProtoSerializer {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.ProtoBuf.ProtoSerializer";
  using TypeModelMaker = std::unique_ptr<DisplayableTypeModel> (*)();

  virtual ~ProtoSerializer() = default;
  // For all plain serialised classes; created at first use. Throws BadOperation if `GetTypeModelType` returns null.
  virtual DisplayableTypeModel& GetTypeModel();
  virtual TypeModelMaker GetTypeModelType() const;

  template <class T>
  using Read = sdk::Result<ProtoDeserialized<T>, DeserializationError>;

  template <class T>
  std::string Serialize(const T& value) const {
    sdk::Log<ProtoSerializer>::Trace("Serializing protobuf object of type: {0}", base::typeOf<T>().shortName());
    return GeneratedSerializer::Serialize(value);
  }
  template <class T>
  void Serialize(const T& value, std::ostream& stream) const {
    const std::string bytes = Serialize(value);
    stream.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  }

  template <class T>
  Read<T> Deserialize(std::string_view buffer) const {
    sdk::Log<ProtoSerializer>::Trace("Deserializing protobuf object of type: {0}", base::typeOf<T>().shortName());
    try {
      return Read<T>::Success({shared(GeneratedSerializer::Deserialize<T>(buffer))});
    } catch (const std::exception&) {
      return Read<T>::Error(DeserializationError::InvalidFormat, "Unable to deserialize protocol buffer.", nullptr,
                            std::current_exception());
    }
  }
  template <class T>
  Read<T> Deserialize(std::istream& stream) const {
    return Deserialize<T>(std::string(std::istreambuf_iterator<char>(stream), {}));
  }

  // The message as readable text, on one line or with a line for each field.
  template <class T>
  std::string Display(const T& value, bool compact) const {
    return display(wire::MessageOf<T>(), &value, compact);
  }

 private:
  template <class T>
  static std::shared_ptr<T> shared(std::unique_ptr<T> object) {
    return object;
  }
  template <class T>
  static std::shared_ptr<T> shared(T value) {
    return std::make_shared<T>(std::move(value));
  }
  static std::string display(const wire::Message& message, const void* value, bool compact);

  std::unique_ptr<DisplayableTypeModel> typeModel_;
};

struct Extensions {
  static const std::vector<uint8_t>& ToByteArray(const std::vector<uint8_t>& foo) { return foo; }
};

}  // namespace game
