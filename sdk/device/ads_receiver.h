// Lets the ads create the scene object that receives the messages of their native library.
#pragma once

namespace sdk {

void AddAdsReceiver();

}  // namespace sdk
