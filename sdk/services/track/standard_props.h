// Who sends: members that every request to the tracking server carries. The server reads three forms.
#pragma once

#include "sdk/services/track/data.h"

namespace sdk {
class ServiceClientBase;
}

namespace sdk::track {

// False when the session cannot tell. The two choices leave out what a call says itself.
using StandardProps = bool (*)(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writeQid);

bool writeFolio(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writeQid);
bool writeQuarto(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writeQid);
bool writeQis(Data& data, const ServiceClientBase& client, bool writeOverrideSnid, bool writePlayerId);

}  // namespace sdk::track
