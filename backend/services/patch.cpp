#include "backend/services/patch.h"

#include "backend/front/responses.h"
#include "base/data/json.h"
#include "base/error/error.h"
#include "base/text/number.h"
#include "base/text/text.h"

namespace backend {

using base::Value;

namespace {

// Parsed values and documents are at most kMaxJsonLevels deep, so the recursion is never deep.
int depthOf(const Value& value) {
  int deepest = 0;
  if (value.isList()) {
    for (const Value& item : value.asList()) deepest = std::max(deepest, 1 + depthOf(item));
  } else if (value.isMap()) {
    for (const auto& [key, item] : value.asMap()) deepest = std::max(deepest, 1 + depthOf(item));
  }
  return deepest;
}

// The target of a pointer such as "/list/0/a~1b": the value that contains it, and its name there.
struct Place {
  Value* holder;
  std::string name;
  int depth = 0;  // of the value itself

  bool isEnd() const { return name == "-"; }
  size_t index(size_t count) const {  // `count` itself means appending
    int64_t position = 0;
    if (isEnd()) return count;
    base::parse(name, position);  // "+1" and "01" are not valid
    if (base::toText(position) != name || position < 0 || position > static_cast<int64_t>(count))
      throw base::NotFound("There is no element " + name + ".");
    return static_cast<size_t>(position);
  }
  Value& get() const {
    if (holder->isList()) {
      const size_t position = index(holder->size());
      if (position < holder->size()) return holder->asList()[position];
    } else if (holder->find(name)) {
      return holder->asMap().at(name);
    }
    throw base::NotFound("There is no " + name + ".");
  }
  void put(const Value& value) const {
    if (depth + depthOf(value) > kMaxJsonLevels) throw base::BadFormat("The patch nests too deeply.");
    if (!holder->isList()) {
      holder->asMap().set(name, value);
      return;
    }
    auto& items = holder->asList();
    items.insert(items.begin() + static_cast<ptrdiff_t>(index(items.size())), value);
  }
  void remove() const {
    get();
    if (!holder->isList()) {
      holder->asMap().remove(name);
      return;
    }
    auto& items = holder->asList();
    items.erase(items.begin() + static_cast<ptrdiff_t>(index(items.size())));
  }
};

// Finds a target. The document is wrapped in a map, so that it can be a target itself.
Place placeIn(Value& root, const Value& pointer) {
  Place place{&root, ""};
  const std::string path(pointer.asText());
  if (path.empty()) return place;
  if (path[0] != '/') throw base::BadFormat("\"" + path + "\" is not a path.");
  if (std::ranges::count(path, '/') > kMaxJsonLevels) throw base::BadFormat("The patch nests too deeply.");
  for (const std::string& part : base::split(path.substr(1), "/")) {
    place = {&place.get(), base::replaceAll(base::replaceAll(part, "~1", "/"), "~0", "~"), place.depth + 1};
  }
  return place;
}

Value valueOf(const Value& operation) {
  const Value* value = operation.find("value");  // null is a valid value
  if (!value) throw base::BadFormat("An operation has no value.");
  return *value;
}

}  // namespace

Value patched(const Value& document, const Value& operations) {
  constexpr size_t kMaxCopiedBytes = 64 << 10;  // limits copies of a document into itself, which double it each time
  size_t copied = 0;
  Value root = Value::map({{"", document}});
  for (const Value& operation : limitedList(operations)) {
    const std::string_view kind = operation["op"].asText();
    const Place to = placeIn(root, operation["path"]);
    if (kind == "add") {
      to.put(valueOf(operation));
    } else if (kind == "remove") {
      to.remove();
    } else if (kind == "replace") {
      to.remove();
      to.put(valueOf(operation));
    } else if (kind == "copy" || kind == "move") {
      const Place from = placeIn(root, operation["from"]);
      copied += base::writeJson(from.get()).size();
      if (copied > kMaxCopiedBytes) throw base::BadFormat("The patch copies too much.");
      const Value value = from.get();
      if (kind == "move") from.remove();
      placeIn(root, operation["path"]).put(value);
    } else if (kind == "test") {
      if (!(to.get() == valueOf(operation))) throw base::BadOperation("The test in the patch has failed.");
    } else {
      throw base::BadFormat("Unknown patch operation \"" + std::string(kind) + "\".");
    }
  }
  return base::parseJson(base::writeJson(root[""]), {.depth = kMaxJsonLevels});
}

}  // namespace backend
