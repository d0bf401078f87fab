// Reads what designers wrote as JSON into typed values, along the field tables of their classes. It is strict: an
// unknown type or field, or a value of the wrong kind, is an error that names file, place and cause.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/type.h"
#include "base/data/value.h"
#include "engine/scene/ref.h"

namespace engine {

class AuthoredReader {
 public:
  explicit AuthoredReader(std::string file) : file_(std::move(file)) {}
  virtual ~AuthoredReader() = default;
  AuthoredReader(const AuthoredReader&) = delete;

  void read(const base::Type& type, void* to, const base::Value& from);
  template <class T>
  void read(T& to, const base::Value& from) {
    read(base::typeOf<T>(), &to, from);
  }
  // Reads the members of a map; `skipped` lists names that are not fields.
  void readFields(const base::Record& record, void* to, const base::Value& from,
                  std::initializer_list<std::string_view> skipped = {});

  [[noreturn]] void fail(const std::string& cause) const;
  std::string withPlace(const std::string& cause) const;  // with file and place
  const std::string& file() const { return file_; }

  // Adds a key or index to the place named in errors, while it lives.
  class At {
   public:
    At(AuthoredReader& reader, std::string_view key) : reader_(reader) { reader.location_.push_back({key, -1}); }
    At(AuthoredReader& reader, size_t index) : reader_(reader) {
      reader.location_.push_back({{}, static_cast<int>(index)});
    }
    ~At() { reader_.location_.pop_back(); }
    At(const At&) = delete;

   private:
    AuthoredReader& reader_;
  };

 protected:
  // References: to assets, and in templates to other nodes.
  virtual void readRef(const RefAccess& ref, void* to, const base::Value& from) = 0;
  // Called for an unknown name. An override may return to ignore it.
  virtual void onUnknownName(const std::string& cause) { fail(cause); }

 private:
  struct Step {
    std::string_view key;
    int index;
  };
  void readInteger(const base::Type& type, void* to, const base::Value& from);
  void readEnum(const base::Type& type, void* to, const base::Value& from);
  void readMap(const base::Type& type, void* to, const base::Value& from);
  void readItems(const base::Type& type, void* to, const base::Value& from);  // of a list or set
  const std::string file_;
  std::vector<Step> location_;
};

// How values of a type without a field table are written: vectors, colours, curves. Registered at start.
using ValueReader = std::function<void(AuthoredReader& reader, void* to, const base::Value& from)>;
void registerValue(const base::Type& type, ValueReader reader);
template <class T, class F>
void registerValue(F read) {  // T read(AuthoredReader&, const base::Value&)
  registerValue(base::typeOf<T>(), [read](AuthoredReader& reader, void* to, const base::Value& from) {
    *static_cast<T*>(to) = read(reader, from);
  });
}

}  // namespace engine
