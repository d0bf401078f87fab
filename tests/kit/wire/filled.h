// Protobuf messages with every field filled, to compare with what the game reads and writes.
#pragma once

#include <google/protobuf/message.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace kit {

namespace pb = google::protobuf;

// Gives every field a value that is not zero, and every list two elements. Fields for which `skipped` is true stay
// empty. Large numbers are positive, so that they are valid dates.
inline void fill(pb::Message& message, const std::function<bool(const pb::FieldDescriptor&)>& skipped = {}) {
  static int next = 1;
  const pb::Reflection& facts = *message.GetReflection();
  for (int i = 0; i < message.GetDescriptor()->field_count(); ++i) {
    const pb::FieldDescriptor* field = message.GetDescriptor()->field(i);
    if (skipped && skipped(*field)) continue;
    for (int n = 0; n < (field->is_repeated() ? 2 : 1); ++n) {
      next = next % 700 + 1;
      const int value = next % 2 ? next : -next;
      const auto put = [&](auto add, auto set, auto fieldValue) {
        if (field->is_repeated())
          (facts.*add)(&message, field, fieldValue);
        else
          (facts.*set)(&message, field, fieldValue);
      };
      using R = pb::Reflection;
      switch (field->cpp_type()) {
        case pb::FieldDescriptor::CPPTYPE_INT32:
          put(&R::AddInt32, &R::SetInt32, value);
          break;
        case pb::FieldDescriptor::CPPTYPE_INT64:
          put(&R::AddInt64, &R::SetInt64, std::abs(value) * int64_t{10'000'000'000});
          break;
        case pb::FieldDescriptor::CPPTYPE_FLOAT:
          put(&R::AddFloat, &R::SetFloat, static_cast<float>(value) / 4);
          break;
        case pb::FieldDescriptor::CPPTYPE_DOUBLE:
          put(&R::AddDouble, &R::SetDouble, value / 4.0);
          break;
        case pb::FieldDescriptor::CPPTYPE_BOOL:
          put(&R::AddBool, &R::SetBool, true);
          break;
        case pb::FieldDescriptor::CPPTYPE_STRING:
          put(&R::AddString, &R::SetString, "text of sixteen" + std::string(1, static_cast<char>('a' + next % 26)));
          break;
        default:
          fill(field->is_repeated() ? *facts.AddMessage(&message, field) : *facts.MutableMessage(&message, field),
               skipped);
      }
    }
  }
}

// The bytes as the game writes them. Protobuf writes fields by number; the game first writes those for which `first` is
// true.
inline std::string inOrder(const pb::Message& message, const std::function<bool(const pb::FieldDescriptor&)>& first) {
  std::string bytes;
  const pb::Reflection& facts = *message.GetReflection();
  std::vector<const pb::FieldDescriptor*> fields;
  facts.ListFields(message, &fields);
  std::stable_partition(fields.begin(), fields.end(), [&](const pb::FieldDescriptor* field) { return first(*field); });
  const auto varint = [&](uint64_t value) {
    for (; value >= 0x80; value >>= 7) bytes += static_cast<char>(value | 0x80);
    bytes += static_cast<char>(value);
  };
  for (const pb::FieldDescriptor* field : fields) {
    if (field->cpp_type() != pb::FieldDescriptor::CPPTYPE_MESSAGE) {
      const std::unique_ptr<pb::Message> alone(message.New());
      alone->CopyFrom(message);
      for (const pb::FieldDescriptor* other : fields)
        if (other != field) facts.ClearField(alone.get(), other);
      bytes += alone->SerializeAsString();
      continue;
    }
    for (int i = 0, count = field->is_repeated() ? facts.FieldSize(message, field) : 1; i < count; ++i) {
      const std::string inner = inOrder(
          field->is_repeated() ? facts.GetRepeatedMessage(message, field, i) : facts.GetMessage(message, field), first);
      varint(static_cast<uint64_t>(field->number()) << 3 | 2);
      varint(inner.size());
      bytes += inner;
    }
  }
  return bytes;
}

}  // namespace kit
