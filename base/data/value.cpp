#include "base/data/value.h"

#include <cmath>
#include <new>

namespace base {

CompactText::Block* CompactText::share(std::string_view text) {
  void* memory = ::operator new(sizeof(Block) + text.size());
  Block* block = new (memory) Block{1, text.size()};
  std::memcpy(static_cast<char*>(memory) + sizeof(Block), text.data(), text.size());
  return block;
}

void CompactText::release(Block* block) {
  if (block->references.fetch_sub(1, std::memory_order_acq_rel) == 1) {
    block->~Block();
    ::operator delete(block);
  }
}

std::string_view kindName(Kind kind) {
  static constexpr std::string_view names[] = {"null", "bool", "int", "double", "text", "list", "map"};
  return names[static_cast<size_t>(kind)];
}

Value::Value(ValueList items)
    : words_(reinterpret_cast<uint64_t>(new Shared<ValueList>{.items = std::move(items)}), kList) {}

Value::Value(ValueMap items)
    : words_(reinterpret_cast<uint64_t>(new Shared<ValueMap>{.items = std::move(items)}), kMap) {}

Value Value::list(std::initializer_list<Value> items) { return Value(ValueList(items)); }

Value Value::map(std::initializer_list<std::pair<std::string_view, Value>> items) {
  ValueMap map;
  for (const auto& [key, value] : items) map.set(CompactText(key), value);
  return Value(std::move(map));
}

void Value::share() {
  const auto join = [this]<class T>(Shared<T>* shared) {
    if (shared->isChangeable)
      words_.low_ = reinterpret_cast<uint64_t>(new Shared<T>{.items = shared->items});
    else
      shared->references.fetch_add(1, std::memory_order_relaxed);
  };
  if (isList()) {
    join(shared<ValueList>());
  } else {
    join(shared<ValueMap>());
  }
}

template <class T>
T& Value::changeable() {
  if (shared<T>()->references.load(std::memory_order_acquire) > 1) *this = Value(T(shared<T>()->items));
  shared<T>()->isChangeable = true;
  return shared<T>()->items;
}

void Value::release() noexcept {
  const auto drop = [](auto* shared) {
    if (shared->references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete shared;
  };
  if (isList()) {
    drop(shared<ValueList>());
  } else {
    drop(shared<ValueMap>());
  }
}

namespace {
[[noreturn]] void throwKind(Kind expected, Kind found) {
  throw WrongType("Expected " + std::string(kindName(expected)) + ", found " + std::string(kindName(found)) + ".");
}
}  // namespace

bool Value::asBool() const {
  if (tag() != kBool) throwKind(Kind::Bool, kind());
  return words_.low_ != 0;
}

int64_t Value::asInt() const {
  if (tag() != kInt) throwKind(Kind::Int, kind());
  return static_cast<int64_t>(words_.low_);
}

double Value::asDouble() const {
  if (tag() == kInt) return static_cast<double>(asInt());
  if (tag() != kDouble) throwKind(Kind::Double, kind());
  return std::bit_cast<double>(words_.low_);
}

std::string_view Value::asText() const& {
  if (!isText()) throwKind(Kind::Text, kind());
  return words_.view();
}

const ValueList& Value::asList() const& {
  if (!isList()) throwKind(Kind::List, kind());
  return shared<ValueList>()->items;
}

const ValueMap& Value::asMap() const& {
  if (!isMap()) throwKind(Kind::Map, kind());
  return shared<ValueMap>()->items;
}

ValueList& Value::asList() & {
  if (!isList()) throwKind(Kind::List, kind());
  return changeable<ValueList>();
}

ValueMap& Value::asMap() & {
  if (!isMap()) throwKind(Kind::Map, kind());
  return changeable<ValueMap>();
}

const Value* Value::find(std::string_view key) const& { return isMap() ? asMap().find(key) : nullptr; }

const Value& Value::operator[](std::string_view key) const& {
  static const Value null;
  const Value* value = find(key);
  return value ? *value : null;
}

size_t Value::size() const { return isList() ? asList().size() : isMap() ? asMap().size() : 0; }

bool operator==(const Value& a, const Value& b) {
  if (a.kind() != b.kind()) return false;
  switch (a.kind()) {
    case Kind::Null:
      return true;
    case Kind::Bool:
      return a.asBool() == b.asBool();
    case Kind::Int:
      return a.asInt() == b.asInt();
    case Kind::Double:
      return a.asDouble() == b.asDouble() || (std::isnan(a.asDouble()) && std::isnan(b.asDouble()));
    case Kind::Text:
      return a.asText() == b.asText();
    case Kind::List:
      return a.asList() == b.asList();
    case Kind::Map:
      return a.asMap() == b.asMap();
  }
  return false;
}

}  // namespace base
