#pragma once

namespace sdk {

void addAdsReceiver();

}  // namespace sdk
