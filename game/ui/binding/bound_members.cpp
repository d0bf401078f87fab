/*
 * Turns the names written in templates into values of a view model. When a template is read,
 * readProperty splits the text into name and index; when a binder binds, Of finds the member
 * through Member, reads it and picks the element. EachBoundName walks the fields of an object and
 * reports the names with their kind, from which UIBinderBase::onCreated takes those to follow.
 */
#include "game/ui/binding/bound_members.h"

#include "engine/scene/authored.h"
#include "game/ui/binding/binder.h"

namespace game {

using base::Any;
using base::Shape;
using base::Type;

const base::Record::Member* BoundProperty::Member(const ViewModelBase& model) const {
  const base::Record* record = model.type().record;
  // The last lookup is kept for as long as the models have the same record, even if it found
  // nothing. The name is not compared, so set it before the first lookup.
  if (record != record_) {
    record_ = record;
    member_ = record && !name.empty() ? record->find(name) : nullptr;
    // A member that cannot be read counts as missing, so Of returns empty for it.
    if (member_ && !member_->entry->read) member_ = nullptr;
  }
  return member_;
}

// Unwraps an optional or a pointer to a value; empty if it holds nothing.
static Any unwrap(Any value) {
  if (!value || value.type().shape != Shape::Optional) return value;
  void* inner = value.type().container->get(value.data());
  return inner ? Any::copyOf(value.type().container->element(), inner) : Any();
}

Any BoundProperty::Of(const ViewModelBase& model) const {
  const base::Record::Member* found = Member(model);
  if (!found) return {};
  Any value = unwrap(found->get(model.type().recordAddress(const_cast<ViewModelBase&>(model))));
  // Without an index the whole list is returned. An index on something other than a list is
  // ignored.
  if (index < 0 || !value || value.type().shape != Shape::List) return value;
  const base::Container& list = *value.type().container;
  // In a list of three, "[2]" is the last element and "[3]" gives an empty value.
  if (static_cast<size_t>(index) >= list.size(value.data())) return {};
  return unwrap(Any::copyOf(list.element(), list.at(value.data(), static_cast<size_t>(index))));
}

static void visitValue(const Type& type, const void* value, const VisitBoundName& visit) {
  if (&type == &base::typeOf<BoundProperty>())
    return visit(BoundKind::Followed, static_cast<const BoundProperty*>(value)->name);
  // Types are compared exactly, so a ReadProperty is not taken for the BoundProperty it derives
  // from and is not followed.
  if (&type == &base::typeOf<ReadProperty>())
    return visit(BoundKind::Read, static_cast<const ReadProperty*>(value)->name);
  if (&type == &base::typeOf<BoundFunction>())
    return visit(BoundKind::Called, static_cast<const BoundFunction*>(value)->name);
  if (type.shape == Shape::Record) return EachBoundName(*type.record(), value, visit);
  if (type.shape != Shape::List) return;
  const Type& element = type.container->element();
  // Lists of plain values such as numbers hold no names and are not walked; lists inside of lists
  // are not entered either.
  if (element.shape != Shape::Record && element.shape != Shape::Other) return;
  for (size_t i = 0; i < type.container->size(value); ++i)
    visitValue(element, type.container->at(const_cast<void*>(value), i), visit);
}

void EachBoundName(const base::Record& record, const void* object, const VisitBoundName& visit) {
  for (const base::Record::Member& member : record.members) {
    if (member.entry->kind == base::Entry::Kind::Field) visitValue(member.entry->type(), member.value(object), visit);
  }
}

// ---- reading them from templates -----------------------------------------------------------------------------------

template <class P>
static P readProperty(engine::AuthoredReader& reader, const base::Value& from) {
  if (!from.isText()) reader.fail("expected the name of a property");
  std::string_view text = from.asText();
  P bound;
  if (text.ends_with(']')) {
    const size_t bracket = text.find('[');
    // In "GetPrices[2]" the bracket is at 9 and the length is 12, so 12 - 9 - 2 = 1 character is
    // parsed: the 2. Text without brackets leaves the index at -1.
    if (bracket == std::string_view::npos ||
        base::parse(text.substr(bracket + 1, text.size() - bracket - 2), bound.index) != base::Parse::Ok)
      reader.fail("expected a name, or one with its element: \"GetPrices[2]\"");
    text = text.substr(0, bracket);
  }
  bound.name = text;
  return bound;
}

template <class T>
static void registerList() {  // a single name needs no brackets
  engine::registerValue<std::vector<T>>([](engine::AuthoredReader& reader, const base::Value& from) {
    std::vector<T> names;
    if (!from.isList()) {
      reader.read(names.emplace_back(), from);
      return names;
    }
    for (const base::Value& entry : from.asList()) reader.read(names.emplace_back(), entry);
    return names;
  });
}

void RegisterBoundNames() {
  engine::registerValue<BoundProperty>(readProperty<BoundProperty>);
  engine::registerValue<ReadProperty>(readProperty<ReadProperty>);
  // A function has no element: brackets would stay part of its name.
  engine::registerValue<BoundFunction>([](engine::AuthoredReader& reader, const base::Value& from) {
    if (!from.isText()) reader.fail("expected the name of a function");
    return BoundFunction{std::string(from.asText())};
  });
  registerList<BoundProperty>();
  registerList<BoundFunction>();
  // A number is used as it is, a name stands for the host's property.
  engine::registerValue<ViewModelBinder::Model>([](engine::AuthoredReader& reader, const base::Value& from) {
    ViewModelBinder::Model model;
    if (from.isText()) {
      reader.read(model.property, from);
    } else {
      reader.read(model.index, from);
    }
    return model;
  });
}

}  // namespace game
