// Reads one message in the protocol-buffers wire format, including nested ones:
//
//   while (const int32_t number = reader.ReadFieldHeader()) {
//     if (number == 1) name = reader.ReadString();
//     else reader.SkipField();
//   }
//
// The bytes come from files and servers, so nothing is trusted: every fault throws BadFormat, and each declared length
// is checked against the remaining bytes first.
#pragma once

#include <google/protobuf/io/coded_stream.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace game {

class ProtoReader {
 public:
  static constexpr size_t kSizeLimit = 64u << 20;
  static constexpr int kDepthLimit = 100;  // open messages and groups

  explicit ProtoReader(std::string_view bytes);  // they stay with the caller and must outlive the reader
  ProtoReader(const ProtoReader&) = delete;

  // The number of the next field, 0 at the end of the message.
  int32_t ReadFieldHeader() {
    if (!isTagPending_) readTag();
    isTagPending_ = false;
    const auto number = static_cast<int32_t>(tag_ >> 3);
    if (number) fieldNumber_ = number;
    return number;
  }
  // Reads the next header only if it has this number, as for further elements of a repeated field.
  bool TryReadFieldHeader(int32_t number) {
    if (!isTagPending_) readTag();
    isTagPending_ = tag_ >> 3 != static_cast<uint32_t>(number);
    return !isTagPending_;
  }
  int32_t FieldNumber() const { return fieldNumber_; }
  void SkipField();

  int32_t ReadInt32() {
    uint32_t value;
    if (!in_.ReadVarint32(&value)) fail();
    return static_cast<int32_t>(value);
  }
  int64_t ReadInt64();  // ZigZag
  bool ReadBoolean();
  float ReadSingle();
  double ReadDouble();
  std::string ReadString() {
    std::string text;
    ReadString(text);
    return text;
  }
  void ReadString(std::string& text);  // malformed UTF-8 becomes U+FFFD
  std::vector<uint8_t> ReadBytes();

  class SubItemToken {
    friend class ProtoReader;
    google::protobuf::io::CodedInputStream::Limit lastEnd = 0;
  };
  SubItemToken StartSubItem();
  void EndSubItem(SubItemToken token);

 private:
  void readTag() {
    tag_ = in_.ReadTagNoLastTag();
    if (tag_ < 8) checkEnd();
  }
  void checkEnd();
  int readLength();
  void skip(uint32_t tag);
  void enterMessage();
  [[noreturn]] void fail();

  google::protobuf::io::CodedInputStream in_;
  uint32_t tag_ = 0;
  int32_t fieldNumber_ = 0;
  int depth_ = 0;
  bool isTagPending_ = false;  // `tag_` was read but not used yet
};

}  // namespace game
