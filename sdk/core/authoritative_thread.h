#pragma once

namespace sdk {

// Marks the calling thread as the one that asks the platform about the device. Other threads should find the answers
// cached.
void MarkAuthoritativeThread();
bool IsAuthoritativeThread();  // whether the calling thread is marked

}  // namespace sdk
