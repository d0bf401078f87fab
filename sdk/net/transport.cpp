#include "sdk/net/transport.h"

namespace sdk {
namespace {

ErrorInfo<>::Inner failure(std::string message, std::exception_ptr exception = nullptr) {
  return std::make_shared<const ErrorInfo<>>(base::Any(), std::move(message), nullptr, std::move(exception));
}

const std::string kDisposed = "TcpTransport is disposed";

template <class T>
Task<Result<>> outcome(Task<T> task, std::string message) {
  co_await WaitForEnd(task);
  co_return task.succeeded() ? Result<>::Success() : Result<>::Error(failure(message, task.errors().front()));
}

}  // namespace

bool TcpTransport::Connected() const {
  return Preconditions::False(isDisposed_.load(), "disposed") && client_.connected();
}

Task<Result<>> TcpTransport::Connect(std::string host, int port) {
  if (!Preconditions::False(isDisposed_.load(), "disposed")) return base::finished(Result<>::Error(failure(kDisposed)));
  const std::string failed =
      base::TcpClient::isPort(port) ? "Error connecting to " : "Exception occured attempting to connect to ";
  const std::string address = host + ":" + std::to_string(port);
  return outcome(client_.connect(std::move(host), port), failed + address);
}

Task<TransportReadResult> TcpTransport::Read(size_t maxBytes) {
  if (!Preconditions::False(isDisposed_.load(), "disposed")) co_return TransportReadResult(failure(kDisposed));
  // Once the other side has sent everything, `client_` counts as not connected, but each read still gives no bytes.
  const std::string failed = client_.connected()
                                 ? "Error reading " + std::to_string(maxBytes) + " bytes from the input stream."
                                 : "Exception occured attempting to read.";
  const auto reading = client_.read(maxBytes);
  co_await WaitForEnd(reading);
  if (reading.succeeded()) co_return TransportReadResult(reading.value());
  co_return TransportReadResult(failure(failed, reading.errors().front()));
}

Task<Result<>> TcpTransport::Write(std::string bytes) {
  if (!Preconditions::False(isDisposed_.load(), "disposed")) return base::finished(Result<>::Error(failure(kDisposed)));
  const char* failed =  // the other side may still read after its own last byte
      client_.connected() ? "Error writing bytes to the input stream." : "Exception occured attempting to write.";
  return outcome(client_.write(std::move(bytes)), failed);
}

void TcpTransport::Dispose() {
  if (!isDisposed_.exchange(true)) client_.close();
}

}  // namespace sdk
