/*
 * Calls functions of scene objects by name, and reads such listeners from templates. Reading
 * checks the name against the records of the object's components, so a misspelt function is
 * reported then and not at the first tap.
 */
#include "engine/ui/widgets/listener.h"

#include <algorithm>

#include "engine/scene/authored.h"

namespace engine {

void callAll(const Listeners& listeners, const base::Any& argument) {
  const Listeners copy = listeners;  // a call may change the list
  for (const Listener& listener : copy) callByName(listener.node, listener.call, argument);
}

// One component with a callable member of this name is enough. Components without a record are
// passed over, and a member that is plain data does not count.
static bool hasFunction(const SceneObject& object, const std::string& call) {
  return std::any_of(object.components().begin(), object.components().end(), [&](const auto& component) {
    const base::Record* record = component->type().record;
    const base::Record::Member* member = record ? record->find(call) : nullptr;
    return member && member->entry->call;
  });
}

void registerListeners() {
  registerValue<Listener>([](AuthoredReader& reader, const base::Value& from) {
    const base::Value* call = from.find<base::Kind::Text>("call");
    if (!call || !from.find("node")) reader.fail("expected {\"node\": ..., \"call\": \"Function\"}");
    Listener out;
    out.call = call->asText();
    reader.read(out.node, from);
    if (!out.node) return out;  // the missing node was reported already
    if (!hasFunction(*out.node, out.call)) reader.fail(out.node->name() + " has no function \"" + out.call + "\"");
    return out;
  });
}

}  // namespace engine

CITY_TABLE_OF(engine, Listener, field<&T::node>("node"), field<&T::call>("call"));
