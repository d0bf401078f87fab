/*
 * Reads a web address as a blocking stream, on the caller's thread. `HttpStream` learns the length
 * from a HEAD request and sends a GET at the first read, or at a seek to another position. Each
 * `HttpResponse` has one curl transfer that advances just while its constructor or `read` runs
 * `transferUntil`; the callbacks fill a buffer and `read` empties it. When too much lies unread,
 * the body callback pauses the transfer, and `read` resumes it once the buffer is used up. A
 * transfer error is held back until the bytes received before it have been read.
 */
#include "base/io/http_stream.h"

#include <openssl/ssl.h>

#include <cstring>

#include "base/data/hash.h"
#include "base/io/curl_easy.h"
#include "base/io/local_address.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace base {
namespace {

constexpr size_t kBufferedBytes = 256 << 10;  // ahead of the reader

HttpFailure failure(CURLcode code, const std::string& url) {
  const IoKind kind = code == CURLE_OPERATION_TIMEDOUT ? IoKind::TimedOut : IoKind::Closed;
  return HttpFailure(kind, withoutSecret(url) + ": " + transportError(code));
}

// Keeps idle connections, so that the next request to the same host need not connect again.
class IdleConnections {
 public:
  static IdleConnections& current() {
    static auto* const connections = new IdleConnections;  // never destroyed: workers may use it until the process ends
    return *connections;
  }
  // curl keeps open connections in the multi handle, so handing that on hands on its connections.
  // A handle belongs to one response at a time; the one given back last is taken first.
  CURLM* take() {
    const std::lock_guard guard(lock_);
    if (idle_.empty()) return curl_multi_init();
    CURLM* connection = idle_.back();
    idle_.pop_back();
    return connection;
  }
  void giveBack(CURLM* connection) {
    constexpr size_t kMaxIdle = 6;
    const std::lock_guard guard(lock_);
    // Six handles are kept; a seventh is closed together with its connections.
    if (idle_.size() < kMaxIdle) return idle_.push_back(connection);
    curl_multi_cleanup(connection);
  }

 private:
  std::mutex lock_;
  std::vector<CURLM*> idle_;
};

}  // namespace

struct HttpResponse::State {
  State(const std::string& method, const std::string& url, bool mayReuse)
      : url(url),
        curl(method, url, {}, {}),
        multi(mayReuse ? IdleConnections::current().take() : curl_multi_init()),
        mayReuse(mayReuse) {}
  ~State() {
    // The easy handle has to leave the multi handle before either is freed or reused; `curl`
    // itself is destroyed after this body.
    curl_multi_remove_handle(multi, curl.get());
    if (mayReuse) {
      IdleConnections::current().giveBack(multi);
    } else {
      curl_multi_cleanup(multi);
    }
  }

  std::string url;
  CurlEasy curl;
  CURLM* multi;
  const bool mayReuse;  // reuses connections; not if `trusts` vouches for the host, which holds for this request only
  ResponseHead head;
  std::string buffer;
  size_t readBytes = 0;
  bool hasBegun = false, isPaused = false, hasEnded = false;
  double readTimeoutSeconds = 0;
  decltype(HttpStreamOptions::trusts) trusts;
  CURLcode transferError = CURLE_OK;  // reported once all received bytes were read

  size_t unreadBytes() const { return buffer.size() - readBytes; }

  static size_t onBody(char* data, size_t size, size_t count, void* self) {
    auto& state = *static_cast<State*>(self);
    state.hasBegun = true;
    // Checked before appending, so the buffer may exceed the limit by one piece. A paused piece
    // counts as not taken, and curl delivers it again after the pause.
    if (state.unreadBytes() > kBufferedBytes) {
      state.isPaused = true;
      return CURL_WRITEFUNC_PAUSE;
    }
    state.buffer.append(data, size * count);
    return size * count;
  }

  static size_t onHeader(char* data, size_t size, size_t count, void* self) {
    auto& state = *static_cast<State*>(self);
    const std::string_view line(data, size * count);
    state.head.add(line);
    if (line == "\r\n" || line == "\n") {  // end of a header block; another follows after a redirect
      const int64_t status = statusOf(state.curl.get());
      // For example, 100 and a 302 with a Location header are passed over, while a 302 without
      // one, or a 304, is the response itself.
      const bool anotherFollows =
          status < 200 || ((status == 301 || status == 302 || status == 303 || status == 307 || status == 308) &&
                           state.hasHeader("location"));
      state.hasBegun = !anotherFollows;
    }
    return size * count;
  }

  static CURLcode onSecuring(CURL*, void* context, void* self) {
    // Replaces OpenSSL's whole certificate check with `onCertificates`, which therefore has to run
    // the normal one itself.
    SSL_CTX_set_cert_verify_callback(static_cast<SSL_CTX*>(context), &State::onCertificates, self);
    return CURLE_OK;
  }

  // Only the host's own certificate counts: anyone can send a trusted one along with it. The host name is checked too.
  static int onCertificates(X509_STORE_CTX* chain, void* self) {
    // `trusts` is asked just when the normal check has failed.
    if (X509_verify_cert(chain) == 1) return 1;
    std::string digest(EVP_MAX_MD_SIZE, '\0');
    unsigned size = 0;
    X509_digest(X509_STORE_CTX_get0_cert(chain), EVP_sha1(), reinterpret_cast<unsigned char*>(digest.data()), &size);
    // The buffer had room for the longest digest; SHA-1 fills 20 bytes of it.
    digest.resize(size);
    if (!static_cast<State*>(self)->trusts(upperInvariant(hex(digest)))) return 0;
    // Otherwise the error of the failed check would remain as the connection's verify result.
    X509_STORE_CTX_set_error(chain, X509_V_OK);
    return 1;
  }

  bool hasHeader(std::string_view name) const {
    for (const auto& header : head.headers) {
      if (equalIgnoringCase(header.first, name)) return true;
    }
    return false;
  }

  // Transfers data until `enough` returns true; the time limit counts from the last byte that arrived.
  template <class F>
  void transferUntil(double seconds, F&& enough) {
    // `enough` is tested before any transfer, so bytes already there cost no waiting. When the
    // transfer ends, its error is stored and not thrown, and the caller decides what it means.
    for (TimeSpan lastByteAt = steadyNow(); !hasEnded && !enough();) {
      // A change in this sum is the sign that something arrived. The buffer only grows during the
      // loop, because `read` clears it beforehand.
      const size_t before = buffer.size() + head.headers.size();
      int running = 0;
      curl_multi_perform(multi, &running);
      int left = 0;
      while (const CURLMsg* message = curl_multi_info_read(multi, &left)) {
        if (message->msg != CURLMSG_DONE) continue;
        hasEnded = true;
        transferError = message->data.result;
      }
      if (hasEnded || enough()) return;
      if (buffer.size() + head.headers.size() != before) lastByteAt = steadyNow();
      // With a limit of 5 s and the last byte after 3 s, this gives up 8 s after the start, not 5.
      const double secondsLeft = seconds - (steadyNow() - lastByteAt).totalSeconds();
      if (secondsLeft <= 0) throw failure(CURLE_OPERATION_TIMEDOUT, url);
      // The added millisecond makes up for the cast: 0.4 ms left would otherwise become 0 and
      // spin.
      curl_multi_poll(multi, nullptr, 0, std::min(100, static_cast<int>(secondsLeft * 1000) + 1), nullptr);
    }
  }
};

HttpResponse::HttpResponse(const std::string& method, const std::string& url, int64_t from,
                           const HttpStreamOptions& options)
    : state_(std::make_unique<State>(method, url, !options.trusts)) {
  auto& curl = state_->curl;
  curl.set(CURLOPT_WRITEFUNCTION, &State::onBody);
  curl.set(CURLOPT_WRITEDATA, state_.get());
  curl.set(CURLOPT_HEADERFUNCTION, &State::onHeader);
  curl.set(CURLOPT_HEADERDATA, state_.get());
  // An open range, such as "500-", asks for everything from that byte on. At 0 no range is sent,
  // and the normal answer is 200 instead of 206.
  if (from > 0) curl.set(CURLOPT_RANGE, (std::to_string(from) + "-").c_str());
  state_->readTimeoutSeconds = options.readTimeoutSeconds;
  if (options.trusts) {
    state_->trusts = options.trusts;
    curl.set(CURLOPT_SSL_CTX_FUNCTION, &State::onSecuring);
    curl.set(CURLOPT_SSL_CTX_DATA, state_.get());
  }
  curl_multi_add_handle(state_->multi, curl.get());
  state_->transferUntil(options.responseTimeoutSeconds, [this] { return state_->hasBegun; });
  // An error after the response has begun is left for `read` to report.
  if (!state_->hasBegun && state_->transferError != CURLE_OK) throw failure(state_->transferError, url);
}

HttpResponse::~HttpResponse() = default;

int HttpResponse::status() const { return static_cast<int>(statusOf(state_->curl.get())); }

int64_t HttpResponse::length() const {
  curl_off_t length = -1;
  curl_easy_getinfo(state_->curl.get(), CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
  return length;
}

const HttpHeaders& HttpResponse::headers() const { return state_->head.headers; }

size_t HttpResponse::read(char* to, size_t count) {
  // Returned early, so that asking for nothing does not wait for data.
  if (count == 0) return 0;
  auto& state = *state_;
  if (state.unreadBytes() == 0) {
    state.buffer.clear();
    state.readBytes = 0;
    // The flag is cleared before the call, because curl may deliver the held piece from within it,
    // and `onBody` may then pause again. The buffer is emptied first so that this piece finds
    // room.
    if (std::exchange(state.isPaused, false)) curl_easy_pause(state.curl.get(), CURLPAUSE_CONT);
    state.transferUntil(state.readTimeoutSeconds, [&state] { return state.unreadBytes() > 0; });
    if (state.unreadBytes() == 0 && state.transferError != CURLE_OK) throw failure(state.transferError, state.url);
  }
  // May give less than was asked for: with 300 bytes unread and 1000 wanted it returns 300, and
  // the next call waits for more. It is 0 only when the transfer has ended without an error.
  count = std::min(count, state.unreadBytes());
  std::memcpy(to, state.buffer.data() + state.readBytes, count);
  state.readBytes += count;
  return count;
}

std::string httpStatusText(int status) {
  static constexpr std::pair<int, const char*> names[] = {{200, "OK"},
                                                          {204, "NoContent"},
                                                          {206, "PartialContent"},
                                                          {301, "Moved"},
                                                          {302, "Found"},
                                                          {400, "BadRequest"},
                                                          {403, "Forbidden"},
                                                          {404, "NotFound"},
                                                          {410, "Gone"},
                                                          {416, "RequestedRangeNotSatisfiable"},
                                                          {500, "InternalServerError"},
                                                          {502, "BadGateway"},
                                                          {503, "ServiceUnavailable"}};
  const std::string number = std::to_string(status);
  for (const auto& [code, name] : names) {
    if (code == status) return std::string(name) + " (" + number + ")";
  }
  // A status without a name stands in for it: 418 gives "418 (418)".
  return number + " (" + number + ")";
}

SeekFailed::SeekFailed(int64_t position, int status)
    : Error("Attempted to resume at offset " + std::to_string(position) +
            ", but got an unexpected response code: " + httpStatusText(status)),
      status_(status) {}

void HttpStream::throwIfFailed(const HttpResponse& response) const {
  const int status = response.status();
  if (status < 400) return;
  // Gives a missing file its own kind, so that callers can tell it from other refusals.
  const bool isGone = status == 404 || status == 410;
  throw HttpFailure(isGone ? IoKind::NotFound : IoKind::Other,
                    withoutSecret(url_) + " answered " + std::to_string(status) + ".");
}

HttpStream::HttpStream(std::string url, HttpStreamOptions options)
    : HttpStream(url, options, HttpResponse("HEAD", url, 0, options)) {}

HttpStream::HttpStream(std::string url, HttpStreamOptions options, const HttpResponse& head)
    : url_(std::move(url)), options_(std::move(options)) {
  throwIfFailed(head);
  length_ = head.length();
}

std::unique_ptr<HttpResponse> HttpStream::get(const std::string& url, int64_t from, const HttpStreamOptions& options) {
  return std::make_unique<HttpResponse>("GET", url, from, options);
}

void HttpStream::request(int64_t from) {
  // Ends the old response first, so its connection may be reused for the new one. If the new
  // request fails, `response_` stays empty and `position_` unchanged, and the next `read` tries
  // again from there.
  response_.reset();
  auto response = get(url_, from, options_);
  throwIfFailed(*response);
  response_ = std::move(response);
  length_ = response_->length();
  // Any answer but 206 starts at the beginning. If 500 was asked for and 200 comes back, the
  // position is 0 and `SeekFailed` is thrown, but the response is kept and can be read from the
  // start.
  position_ = response_->status() == 206 ? from : 0;
  if (position_ != from) throw SeekFailed(from, response_->status());
}

size_t HttpStream::read(char* to, size_t count) {
  // No response yet, or the last request failed.
  if (!response_) request(position_);
  const size_t bytesRead = response_->read(to, count);
  position_ += static_cast<int64_t>(bytesRead);
  return bytesRead;
}

void HttpStream::seek(int64_t position) {
  if (position != position_) request(position);
}

}  // namespace base
