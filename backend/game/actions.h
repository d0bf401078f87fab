// The actions of a batch. Those from a device are unpacked one at a time: a small message can become large objects.
#pragma once

#include "game/transactions/processor/endpoints.h"

namespace backend {

class Actions {
 public:
  using Packed = std::vector<std::vector<uint8_t>>;
  Actions(std::vector<game::TransactionPtr> ready) : ready_(std::move(ready)) {}
  Actions(Packed packed) : packed_(std::move(packed)) {}

  size_t size() const { return ready_.size() + packed_.size(); }
  game::TransactionPtr operator[](size_t index) const;  // null if its kind is unknown; throws BadFormat

 private:
  std::vector<game::TransactionPtr> ready_;
  Packed packed_;
};

// game::BatchEndpointArgs with packed actions.
struct PackedBatch {
  Actions::Packed Transactions;
  base::OptText VariantHash, ServerLabel;
  base::Guid Guid;
};
struct PackedBatchArgs {
  std::optional<PackedBatch> Batch;
  std::optional<sdk::Cas> Cas;
  int64_t DeviceId = 0;
};

}  // namespace backend

template <>
struct base::Fields<backend::PackedBatch> {
  using T = backend::PackedBatch;
  static constexpr Entry list[] = {field<&T::Transactions>("Transactions").wire(1),
                                   field<&T::VariantHash>("VariantHash").wire(2),
                                   field<&T::ServerLabel>("ServerLabel").wire(3), field<&T::Guid>("Guid").wire(5)};
};
template <>
struct base::Fields<backend::PackedBatchArgs> {
  using T = backend::PackedBatchArgs;
  static constexpr Entry list[] = {field<&T::Batch>("Batch").wire(1), field<&T::Cas>("Cas").wire(3),
                                   field<&T::DeviceId>("DeviceId").wire(4)};
};
