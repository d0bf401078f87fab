#include "sdk/core/json_writer.h"

#include "base/error/error.h"
#include "base/text/number.h"
#include "sdk/core/json.h"

namespace sdk {

void JsonWriter::beforeValue() {
  if (!groups_.empty() && groups_.back() == Group::Object && !isKeyWritten_) {
    throw base::BadOperation("Attempted to write a value when an object key was expected.");
  }
  if (needsComma_) {
    *out_ += ',';
    startLine(groups_.size());
  }
  needsComma_ = false;
}

void JsonWriter::afterValue() {
  isKeyWritten_ = false;
  needsComma_ = true;
}

void JsonWriter::startLine(size_t depth) {
  if (!PrettyPrint) return;
  *out_ += '\n';
  while (depth-- > 0) *out_ += TabString;
}

void JsonWriter::beginGroup(Group group) {
  beforeValue();
  *out_ += group == Group::Array ? '[' : '{';
  startLine(groups_.size() + 1);
  groups_.push_back(group);
}

void JsonWriter::endGroup(Group group) {
  const bool isArray = group == Group::Array;
  if (groups_.empty()) {
    throw base::BadOperation(isArray ? "Attempted to end an array while not in an array."
                                     : "Attempted to end an object while not in an object.");
  }
  const Group open = groups_.back();
  groups_.pop_back();
  if (open != group) {
    throw base::BadOperation(isArray ? "Attempted to end an array while inside an object."
                                     : "Attempted to end an object while inside an array.");
  }
  startLine(groups_.size());
  *out_ += isArray ? ']' : '}';
  afterValue();
}

void JsonWriter::writeQuoted(std::string_view value) {
  *out_ += '"';
  size_t from = 0;
  for (size_t i = 0; i < value.size(); ++i) {
    const auto c = static_cast<unsigned char>(value[i]);
    // Control characters are 0 to 31 and 127 to 159; the latter begin with C2 in UTF-8.
    const bool isC1Control = c == 0xC2 && i + 1 < value.size() && static_cast<unsigned char>(value[i + 1]) < 0xA0;
    if (c >= 32 && c != '"' && c != '\\' && c != 127 && !isC1Control) continue;
    out_->append(value, from, i - from);
    switch (c) {
      case '\b':
        *out_ += "\\b";
        break;
      case '\t':
        *out_ += "\\t";
        break;
      case '\n':
        *out_ += "\\n";
        break;
      case '\f':
        *out_ += "\\f";
        break;
      case '\r':
        *out_ += "\\r";
        break;
      case '"':
        *out_ += "\\\"";
        break;
      case '\\':
        *out_ += "\\\\";
        break;
      default: {
        char escape[8];
        std::snprintf(escape, sizeof escape, "\\u%04X", isC1Control ? static_cast<unsigned char>(value[++i]) : c);
        *out_ += escape;
      }
    }
    from = i + 1;
  }
  out_->append(value, from, value.size() - from);
  *out_ += '"';
}

void JsonWriter::ObjectKey(std::string_view key) {
  isKeyWritten_ = true;  // `beforeValue` must not ask for a key before this key
  beforeValue();
  writeQuoted(key);
  *out_ += ':';
}

void JsonWriter::takeStateOf(const JsonWriter& other) {
  PrettyPrint = other.PrettyPrint;
  TabString = other.TabString;
  needsComma_ = other.needsComma_;
  isKeyWritten_ = other.isKeyWritten_;
  groups_ = other.groups_;
}

void JsonWriter::WriteNull() {
  beforeValue();
  *out_ += "null";
  afterValue();
}

void JsonWriter::Write(bool value) {
  beforeValue();
  *out_ += value ? "true" : "false";
  afterValue();
}

void JsonWriter::Write(int64_t value) {
  beforeValue();
  *out_ += std::to_string(value);
  afterValue();
}

void JsonWriter::Write(float value) {
  beforeValue();
  base::appendNumber(*out_, value);
  afterValue();
}

void JsonWriter::Write(double value) {
  beforeValue();
  base::appendNumber(*out_, value);
  afterValue();
}

void JsonWriter::Write(std::string_view value) {
  beforeValue();
  writeQuoted(value);
  afterValue();
}

void JsonWriter::Write(const JsonFragment& json) { appendUnchecked(json.ToString()); }

void JsonWriter::appendUnchecked(std::string_view json) {
  isKeyWritten_ = true;
  beforeValue();
  *out_ += json;
  afterValue();
}

std::string JsonToStringWrapper::ToString() const { return Json::SerializeHumanReadable(json_); }

}  // namespace sdk
