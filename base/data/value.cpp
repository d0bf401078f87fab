#include "base/data/value.h"

#include <cmath>
#include <new>

namespace base {

void CompactText::share(std::string_view text) {
  void* memory = ::operator new(sizeof(Block) + text.size());
  Block* block = new (memory) Block{1, text.size()};
  std::memcpy(static_cast<char*>(memory) + sizeof(Block), text.data(), text.size());
  std::memset(bytes_, 0, sizeof bytes_);
  std::memcpy(bytes_, &block, sizeof block);
  bytes_[15] = kShared;
}

void CompactText::release() {
  Block* held = block();
  if (held->references.fetch_sub(1, std::memory_order_acq_rel) == 1) {
    held->~Block();
    ::operator delete(held);
  }
}

std::string_view kindName(Kind kind) {
  static constexpr std::string_view names[] = {"null", "bool", "int", "double", "text", "list", "map"};
  return names[static_cast<size_t>(kind)];
}

Value::Value(ValueList items) {
  auto* shared = new Shared<ValueList>;
  shared->items = std::move(items);
  put(kList, shared);
}

Value::Value(ValueMap items) {
  auto* shared = new Shared<ValueMap>;
  shared->items = std::move(items);
  put(kMap, shared);
}

Value Value::list(std::initializer_list<Value> items) { return Value(ValueList(items)); }

Value Value::map(std::initializer_list<std::pair<std::string_view, Value>> items) {
  ValueMap map;
  for (const auto& [key, value] : items) map.set(CompactText(key), value);
  return Value(std::move(map));
}

void Value::retain() const noexcept {
  if (bytes_[15] == kList) {
    get<Shared<ValueList>*>()->references.fetch_add(1, std::memory_order_relaxed);
  } else if (bytes_[15] == kMap) {
    get<Shared<ValueMap>*>()->references.fetch_add(1, std::memory_order_relaxed);
  } else {
    get<CompactText::Block*>()->references.fetch_add(1, std::memory_order_relaxed);
  }
}

void Value::release() noexcept {
  if (bytes_[15] == kList) {
    auto* shared = get<Shared<ValueList>*>();
    if (shared->references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete shared;
  } else if (bytes_[15] == kMap) {
    auto* shared = get<Shared<ValueMap>*>();
    if (shared->references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete shared;
  } else {
    reinterpret_cast<CompactText*>(bytes_)->release();
  }
}

namespace {
[[noreturn]] void throwKind(Kind wanted, Kind found) {
  throw WrongType("Expected " + std::string(kindName(wanted)) + ", found " + std::string(kindName(found)) + ".");
}
}  // namespace

bool Value::asBool() const {
  if (bytes_[15] != kBool) throwKind(Kind::Bool, kind());
  return get<int64_t>() != 0;
}

int64_t Value::asInt() const {
  if (bytes_[15] != kInt) throwKind(Kind::Int, kind());
  return get<int64_t>();
}

double Value::asDouble() const {
  if (bytes_[15] == kInt) return static_cast<double>(get<int64_t>());
  if (bytes_[15] != kDouble) throwKind(Kind::Double, kind());
  return get<double>();
}

std::string_view Value::asText() const& {
  if (!isText()) throwKind(Kind::Text, kind());
  return reinterpret_cast<const CompactText*>(bytes_)->view();
}

ValueList& Value::asList() const& {
  if (!isList()) throwKind(Kind::List, kind());
  return get<Shared<ValueList>*>()->items;
}

ValueMap& Value::asMap() const& {
  if (!isMap()) throwKind(Kind::Map, kind());
  return get<Shared<ValueMap>*>()->items;
}

const Value* Value::find(std::string_view key) const& { return isMap() ? asMap().find(key) : nullptr; }

const Value& Value::operator[](std::string_view key) const& {
  static const Value null;
  const Value* value = find(key);
  return value ? *value : null;
}

size_t Value::size() const { return isList() ? asList().size() : isMap() ? asMap().size() : 0; }

Value Value::clone() const {
  if (isList()) {
    ValueList items;
    items.reserve(size());
    for (const Value& item : asList()) items.push_back(item.clone());
    return Value(std::move(items));
  }
  if (isMap()) {
    ValueMap items = asMap();  // copies the free places too, so later insertions keep the same order
    for (auto& [key, value] : items) value = value.clone();
    return Value(std::move(items));
  }
  return *this;
}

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
