/*
 * Keeps one counted entry for each text in use, so equal names share a `NameEntry`. Taking a name
 * adds a use. `dropName` takes one away and frees the entry with the last.
 */
#include "engine/scene/names.h"

#include <memory>
#include <unordered_map>

namespace engine::detail {

static std::unordered_map<std::string_view, std::unique_ptr<NameEntry>>& entries() {
  using Entries = std::unordered_map<std::string_view, std::unique_ptr<NameEntry>>;
  static Entries& table = []() -> Entries& {
    auto* newTable = new Entries;  // never destroyed: templates may be destroyed late
    newTable->max_load_factor(0.5f);
    return *newTable;
  }();
  return table;
}

NameEntry* findName(std::string_view text) {
  const auto found = entries().find(text);
  return found == entries().end() ? nullptr : found->second.get();
}

NameEntry* takeName(std::string_view text) {
  if (NameEntry* existing = findName(text)) return takeName(existing);
  auto entry = std::make_unique<NameEntry>();
  entry->text = text;
  entry->uses = 1;
  NameEntry* result = entry.get();
  // The key is a view of the text inside the entry, which stays in place because the map holds
  // only a pointer to it.
  entries().emplace(result->text, std::move(entry));
  return result;
}

NameEntry* takeName(NameEntry* entry) {
  ++entry->uses;
  return entry;
}

NameEntry* takeCloneName(NameEntry* entry) {
  // The entry keeps one use of its clone name for itself, and the caller gets another: a newly
  // created one ends with 2 uses.
  if (!entry->clone) entry->clone = takeName(entry->text + "(Clone)");
  return takeName(entry->clone);
}

void dropName(NameEntry* entry) {
  if (--entry->uses > 0) return;
  // Gives back the use that `takeCloneName` stored in this entry.
  if (entry->clone) dropName(entry->clone);
  const auto found = entries().find(entry->text);
  const std::unique_ptr<NameEntry> last = std::move(found->second);  // keeps the text alive, which is the map's key
  entries().erase(found);
}

}  // namespace engine::detail
