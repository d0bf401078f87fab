// A transport over a connection that the caller provides, for example a test without sockets.
//
//   const auto transport = forms::TcpTransportFactory().CreateTransport(clients);
#pragma once

#include "base/io/tcp.h"
#include "sdk/forms/continuations.h"
#include "sdk/net/transport.h"

namespace sdk {

// Puts a byte connection, supplied through an abstract client and its factory, behind the
// transport interface and turns its exceptions into results. Connect, Read and Write share one
// path: it refuses if the transport is disposed, starts the client's task, and maps the end of
// that task to success or an error record. A shared flag links this path to Dispose, which sets it
// before closing the client, so that operations ended by the close count as successes and not as
// errors.
class TcpWrapperBase {
 public:
  virtual ~TcpWrapperBase() = default;
  virtual bool Connected() const = 0;
  virtual Task<> Connect(std::string host, int port) = 0;  // faults if it cannot connect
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
  bool IsDisposed() const override { return *disposed_; }
  Task<Result<>> Connect(std::string host, int port) override {
    // Built while `host` still has its text, because the lambda moves it away; "a" and 80 give
    // "a:80". The lambda runs before `outcome` returns, so it can capture the parameters by
    // reference.
    const std::string place = host + ":" + std::to_string(port);
    return outcome<Result<>>([&] { return client_->Connect(std::move(host), port); },
                             "Exception occured attempting to connect to " + place, "Error connecting to " + place);
  }
  Task<sdk::TransportReadResult> Read(size_t most) override {
    return outcome<sdk::TransportReadResult>([&] { return client_->Read(most); },
                                             "Exception occured attempting to read.",
                                             "Error reading " + std::to_string(most) + " bytes from the input stream.");
  }
  Task<Result<>> Write(std::string bytes) override {
    return outcome<Result<>>([&] { return client_->Write(std::move(bytes)); }, "Exception occured attempting to write.",
                             "Error writing bytes to the input stream.");
  }
  void Dispose() override {
    // The exchange lets only the first call close the client, so an explicit Dispose followed by
    // the destructor closes it once. The flag must be set before Close, or operations that the
    // close aborts would be reported as errors.
    if (!disposed_->exchange(true)) client_->Close();
  }

 private:
  bool usable() const { return Preconditions::False(disposed_->load(), "disposed"); }

  // Converts exceptions of the connection to results. After `Dispose`, aborted operations succeed without bytes.
  template <class R, class Begin>
  Task<R> outcome(Begin begin, std::string refused, std::string failed) {
    if (!usable()) return base::finished(failure<R>("TcpTransport is disposed"));
    // Declared outside the try block so that only starting the operation is guarded by it. The
    // type follows the client's method: Task<std::string> for a read, Task<> for the others.
    std::invoke_result_t<Begin&> task;
    try {
      task = begin();
    } catch (...) {
      // Reached when the client throws while starting, before there is a task; a task that fails
      // later gets the `failed` text instead.
      return base::finished(failure<R>(std::move(refused), std::current_exception()));
    }
    // Captures the flag by shared pointer and not `this`, so the callback can still run after the
    // transport is destroyed.
    return Callback(task, [disposed = disposed_, failed = std::move(failed)](const auto& ended) {
      const auto errors = ended.errors();
      // A task may end without success and list no errors; the record then carries a null cause.
      if (!ended.succeeded() && !*disposed) return failure<R>(failed, errors.empty() ? nullptr : errors.front());
      if constexpr (std::is_same_v<R, sdk::TransportReadResult>) {
        // After disposal the bytes are dropped even if the read succeeded. The flag never returns
        // to false, so a failed task that passed the check above cannot reach `value()`.
        return R(*disposed ? std::string() : ended.value());
      } else {
        return R::Success();
      }
    });
  }
  template <class R>
  static R failure(std::string message, std::exception_ptr error = nullptr) {
    auto record = std::make_shared<const ErrorInfo<>>(base::Any(), std::move(message), nullptr, std::move(error));
    if constexpr (std::is_same_v<R, sdk::TransportReadResult>) {
      return R(std::move(record));
    } else {
      return R::Error(std::move(record));
    }
  }

  const std::shared_ptr<std::atomic<bool>> disposed_ = std::make_shared<std::atomic<bool>>(false);
  const std::unique_ptr<TcpWrapperBase> client_;
};

struct TcpTransportFactory : sdk::TcpTransportFactory {
  using sdk::TcpTransportFactory::CreateTransport;
  // `clients` is needed only during this call; the new transport owns the client it gets from it.
  std::shared_ptr<TransportBase> CreateTransport(TcpWrapperFactoryBase& clients) {
    return std::make_shared<TcpTransport>(clients.CreateNewTcpClient());
  }
};

}  // namespace forms

}  // namespace sdk
