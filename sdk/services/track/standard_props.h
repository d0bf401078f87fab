// The members that identify the sender in every request to the tracking server, which accepts three formats.
#pragma once

#include "sdk/services/track/data.h"

namespace sdk {
class ServiceClientBase;
}

namespace sdk::track {

// Returns false if the session lacks the data. The two flags are false for members that a call sets itself.
using StandardProps = bool (*)(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writeQid);

inline constexpr bool kWithSnid = true, kWithQid = true;

bool WriteFolio(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writeQid);
bool WriteQuarto(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writeQid);
bool WriteQis(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writePlayerId);

}  // namespace sdk::track
