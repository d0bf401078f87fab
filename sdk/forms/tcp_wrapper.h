// A transport on a connection of the caller's own making: a test's, for instance, that never opens a socket.
//
//   const auto transport = forms::TcpTransportFactory().CreateTransport(clients);
#pragma once

#include "base/io/tcp.h"
#include "sdk/forms/continuations.h"
#include "sdk/net/transport.h"

namespace sdk {

class TcpWrapperBase {
 public:
  virtual ~TcpWrapperBase() = default;
  virtual bool Connected() const = 0;
  virtual Task<> Connect(std::string host, int port) = 0;  // faults where it cannot be had
  virtual Task<std::string> Read(size_t most) = 0;         // empty: the other side has closed
  virtual Task<> Write(std::string bytes) = 0;
  virtual void Close() = 0;
};

class TcpWrapper final : public TcpWrapperBase {
 public:
  bool Connected() const override { return client_.connected(); }
  Task<> Connect(std::string host, int port) override { return client_.connect(std::move(host), port); }
  Task<std::string> Read(size_t most) override { return client_.read(most); }
  Task<> Write(std::string bytes) override { return client_.write(std::move(bytes)); }
  void Close() override { client_.close(); }

 private:
  base::TcpClient client_;
};

class TcpWrapperFactoryBase {
 public:
  virtual ~TcpWrapperFactoryBase() = default;
  virtual std::unique_ptr<TcpWrapperBase> CreateNewTcpClient() = 0;
};

class TcpWrapperFactory final : public TcpWrapperFactoryBase {
 public:
  std::unique_ptr<TcpWrapperBase> CreateNewTcpClient() override { return std::make_unique<TcpWrapper>(); }
};

namespace forms {

class TcpTransport final : public TransportBase {
 public:
  explicit TcpTransport(std::unique_ptr<TcpWrapperBase> client) : client_(std::move(client)) {}
  ~TcpTransport() override { Dispose(); }
  bool Connected() const override { return usable() && client_->Connected(); }
  bool IsDisposed() const override { return disposed_; }
  Task<Result<>> Connect(std::string host, int port) override {
    if (!usable()) return base::finished(gone());
    const std::string place = host + ":" + std::to_string(port);
    return ended(client_->Connect(std::move(host), port), "Error connecting to " + place);
  }
  Task<sdk::TransportReadResult> Read(size_t most) override {
    if (!usable()) return base::finished(sdk::TransportReadResult(gone().ErrorInfo()));
    return Callback(client_->Read(most), [most](const Task<std::string>& read) {
      if (read.done()) return sdk::TransportReadResult(read.value());
      const std::string message = "Error reading " + std::to_string(most) + " bytes from the input stream.";
      return sdk::TransportReadResult(failure(message, read).ErrorInfo());
    });
  }
  Task<Result<>> Write(std::string bytes) override {
    if (!usable()) return base::finished(gone());
    return ended(client_->Write(std::move(bytes)), "Error writing bytes to the input stream.");
  }
  void Dispose() override {
    if (!disposed_.exchange(true)) client_->Close();
  }

 private:
  bool usable() const { return Preconditions::False(disposed_.load(), "disposed"); }
  static Result<> gone() { return Result<>::Error(base::Any(), "TcpTransport is disposed"); }
  template <class T>
  static Result<> failure(const std::string& message, const Task<T>& task) {
    return Result<>::Error(base::Any(), message, nullptr, task.errors().front());
  }
  static Task<Result<>> ended(const Task<>& task, std::string message) {
    return Callback(task, [message = std::move(message)](const Task<>& done) {
      return done.done() ? Result<>::Success() : failure(message, done);
    });
  }

  std::atomic<bool> disposed_{false};
  const std::unique_ptr<TcpWrapperBase> client_;
};

struct TcpTransportFactory : sdk::TcpTransportFactory {
  using sdk::TcpTransportFactory::CreateTransport;
  std::shared_ptr<TransportBase> CreateTransport(TcpWrapperFactoryBase& clients) {
    return std::make_shared<TcpTransport>(clients.CreateNewTcpClient());
  }
};

}  // namespace forms

}  // namespace sdk
