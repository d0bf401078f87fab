// A byte connection to another machine. Never throws: each operation ends with a result, on a socket thread.
#pragma once

#include <memory>
#include <string>

#include "base/io/tcp.h"
#include "sdk/core/result.h"
#include "sdk/tasks/task.h"

namespace sdk {

// A success without bytes: the other side has closed, or the transport was disposed meanwhile.
class TransportReadResult : public Result<> {
 public:
  explicit TransportReadResult(std::string bytes) : Bytes(std::move(bytes)) {}
  explicit TransportReadResult(sdk::ErrorInfo<>::Inner error) : Result<>(std::move(error)) {}
  const std::string Bytes;
};

class TransportBase {
 public:
  virtual ~TransportBase() = default;
  virtual bool Connected() const = 0;
  virtual bool IsDisposed() const = 0;
  virtual Task<Result<>> Connect(std::string host, int port) = 0;
  virtual Task<TransportReadResult> Read(size_t maxBytes) = 0;  // one at a time
  virtual Task<Result<>> Write(std::string bytes) = 0;          // texts are sent whole, in order
  virtual void Dispose() = 0;
};

class TransportFactoryBase {
 public:
  virtual ~TransportFactoryBase() = default;
  virtual std::shared_ptr<TransportBase> CreateTransport() = 0;  // one for each connection
};

class TcpTransport : public TransportBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.TcpTransport";
  ~TcpTransport() override { Dispose(); }
  bool Connected() const override;
  bool IsDisposed() const override { return isDisposed_; }
  Task<Result<>> Connect(std::string host, int port) override;
  Task<TransportReadResult> Read(size_t maxBytes) override;
  Task<Result<>> Write(std::string bytes) override;
  void Dispose() override;

 private:
  std::atomic<bool> isDisposed_{false};
  base::TcpClient client_;
};

class TcpTransportFactory : public TransportFactoryBase {
 public:
  std::shared_ptr<TransportBase> CreateTransport() override { return std::make_shared<TcpTransport>(); }
};

}  // namespace sdk
