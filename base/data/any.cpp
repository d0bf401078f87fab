/*
 * Handles values whose type is known only at run time, through the functions that their Type
 * lists. A value lies in the buffer of its Any, or in a heap block whose address the buffer holds;
 * type_ decides which, so it must be set before storage() and cleared only after the storage is
 * freed. Records use this to read and write the members of objects as Any values.
 */
#include "base/data/any.h"

namespace base {

std::string_view Type::shortName() const {
  const size_t open = name.find('<');
  // Searches backwards from the "<", so colons in template arguments do not count: "a::B<c::D>"
  // gives "B<c::D>".
  const size_t colon = name.rfind("::", open);
  return colon == std::string_view::npos ? name : name.substr(colon + 2);
}

Record Record::joined(const Type& type, const Record* base, std::ptrdiff_t baseOffset,
                      std::span<const Entry> ownEntries) {
  Record record;
  record.type = &type;
  record.base = base;
  if (base) {
    // Offsets add up along the bases: a member at 8 in a base that starts at 16 gets 24.
    for (const Member& member : base->members) record.members.push_back({member.entry, member.offset + baseOffset});
  }
  for (const Entry& entry : ownEntries) record.members.push_back({&entry, 0});
  // Later entries win, so a name finds the type's own member before one of its base, though both
  // stay in the list.
  for (size_t i = 0; i < record.members.size(); ++i) record.byName[record.members[i].entry->name] = i;
  return record;
}

Any Record::Member::get(const void* object) const {
  if (!entry->read) return {};
  return Any::construct(entry->type(), [&](void* to) { entry->read(part(object), to); });
}

bool Record::Member::set(void* object, const Any& value) const {
  // Types are compared by address and nothing is converted: an int is refused for a float member.
  if (!entry->write || !value || &value.type() != &entry->type()) return false;
  entry->write(part(object), value.data());
  return true;
}

Any Any::copyOf(const Type& type, const void* value) {
  if (!type.copy) throw WrongType(std::string(type.name) + " cannot be copied");
  return construct(type, [&](void* to) { type.copy(to, value); });
}

const Type& Any::type() const {
  static const Type none = [] {
    Type type;
    type.name = "none";
    return type;
  }();
  return type_ ? *type_ : none;
}

std::string Any::text() const {
  if (!type_) return {};
  return type_->text ? type_->text(data()) : std::string(type_->shortName());
}

bool operator==(const Any& a, const Any& b) {
  if (a.type_ != b.type_) return false;
  // Two empty values are equal. Values of a type without an equal function never are, not even to
  // themselves.
  return !a.type_ || (a.type_->equal && a.type_->equal(a.data(), b.data()));
}

size_t Any::hash() const { return type_ && type_->hash ? type_->hash(data()) : 0; }

void* Any::storage() {
  if (isInline()) return buffer_;
  void* storage = ::operator new(type_->size, std::align_val_t(type_->align));
  __builtin_memcpy(buffer_, &storage, sizeof storage);
  return storage;
}

void Any::freeStorage() noexcept {
  if (type_ && !isInline()) ::operator delete(pointer(), std::align_val_t(type_->align));
  type_ = nullptr;
}

void Any::drop() noexcept {
  if (type_) type_->destroy(data());
  freeStorage();
}

// Overwrites without destroying, so this value must hold nothing; assignment calls drop() first.
void Any::take(Any& other) noexcept {
  type_ = other.type_;
  if (!type_) return;
  if (isInline()) {
    // Types without a move function are copied: small values are cheap to copy.
    type_->copy(buffer_, other.buffer_);
    other.drop();
  } else {
    __builtin_memcpy(buffer_, other.buffer_, sizeof(void*));
    // The block now belongs to this value; without this line both would free it.
    other.type_ = nullptr;
  }
}

}  // namespace base
