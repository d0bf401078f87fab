/*
 * Writes the properties that identify player and device, in three formats with the same signature,
 * so that the settings can choose one as their strategy. Each needs a session: without one it
 * returns false and writes nothing.
 */
#include "sdk/services/track/standard_props.h"

#include "sdk/net/service_client.h"

namespace sdk::track {

// Falls back to the session's Qid while there is no player id.
static std::string playerOf(const ServiceSession& session) {
  return session.HasPlayerId() ? session.PlayerId().ToString() : session.Qid().ToString();
}
static void writeDevice(Data& data) {
  data.Put("clientId", std::to_string(static_cast<int64_t>(DeviceInfo::ClientId())));
}

bool WriteFolio(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writeQid) {
  const ServiceSessionPtr session = client.Session();
  if (!Preconditions::NotNull(session, "serviceClient.Session")) return false;
  // A constant in this format, which gives the session's own Snid as primarySn. In writePlain,
  // overrideSnid carries the session's Snid itself.
  if (writeOverrideSnid) data.Put("overrideSnid", std::to_string(static_cast<int32_t>(Snid::QorvaneNetwork)));
  if (writeQid) data.Put("qid", playerOf(*session));
  data.Put("primarySn", session->Snid()).Put("primaryQid", session->Qid());
  writeDevice(data);
  return true;
}

// The caller chooses the key for the player; null leaves the player out.
static bool writePlain(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, const char* player) {
  const ServiceSessionPtr session = client.Session();
  if (!Preconditions::NotNull(session, "serviceClient.Session")) return false;
  if (writeOverrideSnid) data.Put("overrideSnid", std::to_string(static_cast<int32_t>(session->Snid())));
  if (player) data.Put(player, playerOf(*session));
  writeDevice(data);
  return true;
}
bool WriteQuarto(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writeQid) {
  return writePlain(data, client, writeOverrideSnid, writeQid ? "qid" : nullptr);
}
bool WriteQis(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writePlayerId) {
  return writePlain(data, client, writeOverrideSnid, writePlayerId ? "playerId" : nullptr);
}

}  // namespace sdk::track
