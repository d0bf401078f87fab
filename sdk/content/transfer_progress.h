// How much of a download has arrived.
#pragma once

#include <cstdint>
#include <string>

namespace sdk::content {

// Sums field by field from 0 of 0: 10 of 40 plus 5 of 20 gives 15 of 60. Expected bytes can be
// zero, so check before dividing by them.
struct TransferProgress {
  int64_t ReceivedBytes = 0, ExpectedBytes = 0;
  friend TransferProgress operator+(TransferProgress a, TransferProgress b) {
    return {a.ReceivedBytes + b.ReceivedBytes, a.ExpectedBytes + b.ExpectedBytes};
  }
  friend bool operator==(TransferProgress, TransferProgress) = default;
  friend std::string toText(TransferProgress p) {
    return std::to_string(p.ReceivedBytes) + " of " + std::to_string(p.ExpectedBytes);
  }
};

}  // namespace sdk::content
