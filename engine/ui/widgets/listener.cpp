#include "engine/ui/widgets/listener.h"

#include "engine/scene/authored.h"

namespace engine {

void tell(const Listeners& listeners, const base::Any& argument) {
  const Listeners all = listeners;  // a call may change the list
  for (const Listener& one : all) send(one.node, one.call, argument);
}

void registerListeners() {
  registerValue<Listener>([](AuthoredReader& reader, const base::Value& from) {
    const base::Value* call = from.find<base::Kind::Text>("call");
    if (!call || !from.find("node")) reader.fail("expected {\"node\": ..., \"call\": \"Function\"}");
    Listener out;
    out.call = call->asText();
    reader.read(out.node, from);
    return out;
  });
}

}  // namespace engine
