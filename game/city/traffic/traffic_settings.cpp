/*
 * Gives all agents one fade curve and one payment lead, from the scene's component if there is one
 * and otherwise from defaults. The component registers itself when created, and the static
 * functions look it up on each call.
 */
#include "game/city/traffic/traffic_settings.h"

#include <algorithm>

namespace game {

TrafficSettings* TrafficSettings::Instance() { return engine::singleton<TrafficSettings>.get(); }

void TrafficSettings::onCreated() { engine::singleton<TrafficSettings> = this; }

const engine::Curve& TrafficSettings::defaultFadeCurve() {
  static const engine::Curve curve({{0, 0, 0, 2}, {0.5f, 1, 2, 0}});
  return curve;
}

const engine::Curve& TrafficSettings::fadeCurve() {
  const TrafficSettings* settings = Instance();
  // An authored curve without keys also falls back to the default, which ends after 0.5 seconds.
  return settings && !settings->FadeOutCurve.empty() ? settings->FadeOutCurve : defaultFadeCurve();
}

float TrafficSettings::FadeSeconds() { return fadeCurve().lastTime(); }
// Clamped because an authored curve may go beyond 0 and 1.
float TrafficSettings::Faded(float seconds) { return std::clamp(fadeCurve().at(seconds), 0.0f, 1.0f); }
float TrafficSettings::BlipLead() { return Instance() ? Instance()->OutingBlipLeadTime : kUsualLead; }

}  // namespace game

CITY_TABLE_OF(game, TrafficSettings, field<&T::FadeOutCurve>("FadeOutCurve"),
              field<&T::OutingBlipLeadTime>("OutingBlipLeadTime"));
