// Writes JSON call by call: commas are added automatically, calls that break the nesting throw BadOperation, and
// existing JSON text is checked and reformatted while it is copied.
//
//   JsonFragment body;
//   body.ObjectBegin();
//   body.Put("id", id);
//   body.PutSerialized("data", text);
//   body.ObjectEnd();
//   send(body.ToString());
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/value.h"
#include "base/text/text.h"

namespace sdk {

class JsonFragment;

class JsonWriter {
 public:
  explicit JsonWriter(std::string& writer, bool prettyPrint = false) : PrettyPrint(prettyPrint), out_(&writer) {}
  virtual ~JsonWriter() = default;

  bool PrettyPrint;
  std::string_view TabString = "\t";  // one step of the indentation

  void WriteNull();
  void Write(bool value);
  void Write(int32_t value) { Write(static_cast<int64_t>(value)); }
  void Write(int64_t value);
  void Write(float value);
  void Write(double value);
  void Write(std::string_view value);
  void Write(const char* value) {
    if (value)
      Write(std::string_view(value));
    else
      WriteNull();
  }
  void Write(const std::string& value) { Write(std::string_view(value)); }
  void Write(const base::OptText& value) {
    if (value)
      Write(std::string_view(*value));
    else
      WriteNull();
  }
  void Write(const JsonFragment& json);  // copies its text unchanged

  // Throws BadArgument if the text is not JSON; what comes before that place is already written then. It may also be a
  // series of members, or leave a list open for the following calls.
  void WriteSerialized(std::string_view json);

  template <class T>
  void Put(std::string_view key, const T& value) {
    ObjectKey(key);
    Write(value);
  }
  void PutNull(std::string_view key) {
    ObjectKey(key);
    WriteNull();
  }
  void PutSerialized(std::string_view key, std::string_view json) {
    ObjectKey(key);
    WriteSerialized(json);
  }

  void ArrayBegin() { beginGroup(Group::Array); }
  void ArrayEnd() { endGroup(Group::Array); }
  void ObjectBegin() { beginGroup(Group::Object); }
  void ObjectEnd() { endGroup(Group::Object); }
  void ObjectKey(std::string_view key);

 protected:
  JsonWriter(const JsonWriter& other, std::string& writer) : JsonWriter(other) { out_ = &writer; }
  JsonWriter(const JsonWriter&) = default;
  void takeStateOf(const JsonWriter& other);  // takes over its state, but not its output
  void appendUnchecked(std::string_view json);

 private:
  enum class Group : char { Array, Object };
  friend class JsonValidator;

  void beforeValue();
  void afterValue();
  void startLine(size_t depth);
  void beginGroup(Group group);
  void endGroup(Group group);
  void writeQuoted(std::string_view value);

  std::string* out_;
  bool needsComma_ = false, isKeyWritten_ = false;
  std::vector<Group> groups_;
};

// A writer with a text of its own, which can be read, compared and put into other fragments.
class JsonFragment : public JsonWriter {
 public:
  explicit JsonFragment(bool prettyPrint = false) : JsonWriter(text_, prettyPrint) {}
  explicit JsonFragment(std::string_view json, bool prettyPrint = false) : JsonFragment(prettyPrint) {
    WriteSerialized(json);
  }
  JsonFragment(const char* json) : JsonFragment(std::string_view(json)) {}
  JsonFragment(const JsonFragment& other) : JsonWriter(other, text_), text_(other.text_) {}
  JsonFragment& operator=(const JsonFragment& other) {
    takeStateOf(other);
    text_ = other.text_;
    return *this;
  }

  const std::string& ToString() const { return text_; }
  friend bool operator==(const JsonFragment& a, const JsonFragment& b) { return a.text_ == b.text_; }

 private:
  std::string text_;
};

// Converted to indented JSON only when a log line is written.
class JsonToStringWrapper {
 public:
  explicit JsonToStringWrapper(base::Value json) : json_(std::move(json)) {}
  std::string ToString() const;

 private:
  base::Value json_;
};

}  // namespace sdk

template <>
struct std::hash<sdk::JsonFragment> {
  size_t operator()(const sdk::JsonFragment& json) const { return std::hash<std::string>()(json.ToString()); }
};
