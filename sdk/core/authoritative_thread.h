#pragma once

namespace sdk {

// The thread that asks the platform about the device. What others want to know should be at hand by then.
void MarkAuthoritativeThread();
bool IsAuthoritativeThread();  // whether the calling one is such

}  // namespace sdk
