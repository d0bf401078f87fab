/*
 * Runs web requests on one background thread that drives a curl multi handle. `send` queues the
 * shared state of a request; the loop starts it, curl's callbacks collect head and body, and
 * `finish` publishes the result by setting `isDone`. Until then the accessors return empty values,
 * apart from the atomic progress. A sent request that is destroyed early is handed back to the
 * loop, which takes it out of curl and lets go of it. The command queue and the stop flag are
 * shared under a lock; the tables of running and waiting requests belong to the loop's thread.
 */
#include "base/io/http.h"

#include <atomic>
#include <cmath>
#include <deque>
#include <limits>
#include <mutex>
#include <optional>
#include <set>
#include <thread>
#include <unordered_map>

#include "base/data/compress.h"
#include "base/error/error.h"
#include "base/io/curl_easy.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace base {

namespace {

// Counts itself from construction to destruction. A set of addresses rather than a number, so that
// `forgetAll` can come in between: with three open requests forgotten, their destructors erase
// nothing and the count stays 0 instead of falling to -3. Copying is ruled out because the address
// is the identity.
class CountedRequest {
 public:
  CountedRequest() {
    std::lock_guard guard(lock());
    counted().insert(this);
  }
  ~CountedRequest() {
    std::lock_guard guard(lock());
    counted().erase(this);
  }
  CountedRequest(const CountedRequest&) = delete;
  CountedRequest& operator=(const CountedRequest&) = delete;

  static int count() {
    std::lock_guard guard(lock());
    return static_cast<int>(counted().size());
  }
  static void forgetAll() {
    std::lock_guard guard(lock());
    counted().clear();
  }

 private:
  // Requests may end after all statics.
  static std::mutex& lock() {
    static auto* lock = new std::mutex;
    return *lock;
  }
  static std::set<const CountedRequest*>& counted() {
    static auto* requests = new std::set<const CountedRequest*>;
    return *requests;
  }
};

}  // namespace

int openHttpRequests() { return CountedRequest::count(); }
void ignoreOpenHttpRequests() { CountedRequest::forgetAll(); }

struct HttpRequest::State {
  explicit State(HttpCall request) : call(std::move(request)) {
    // Checked here, on the caller's thread, so that bad input throws from the constructor of
    // `HttpRequest` and not in the loop.
    refuseControlCharacters(call.method, call.url, call.headers);
    startCurl();
  }

  HttpCall call;
  // Set while the request runs. The loop's thread creates and frees it: threads that free each other's memory wait for
  // the allocator.
  std::optional<CurlEasy> curl;
  ResponseHead head;
  std::string body, error;
  std::unique_ptr<Inflater> unpacker;
  int64_t status = 0;
  bool hasBegun = false, isDamaged = false, hasTimedOut = false, wasSent = false;
  TimeSpan deadline;  // zero: none
  std::optional<CountedRequest> counted;
  std::atomic<float> upload{0}, download{0};
  std::atomic<bool> isDone{false};  // until this is set, only the loop may touch the members above

  void begin();
  void receive(std::string_view bytes);
  void finish(CURLcode code);
};

namespace {

using State = HttpRequest::State;

// One thread moves the bytes of all requests. It outlives every static that may still hold a request.
class HttpLoop {
 public:
  // The loop itself is not deleted; at exit the static `stop` ends and joins its thread. Commands
  // posted after that are dropped, so a request sent so late does not become done.
  static HttpLoop& get() {
    static auto* loop = new HttpLoop;
    static const struct Stop {
      ~Stop() { loop->stop(); }
    } stop;
    return *loop;
  }

  void add(std::shared_ptr<State> state) { post({std::move(state), true}); }
  void remove(std::shared_ptr<State> state) { post({std::move(state), false}); }

 private:
  // Further requests wait: a thousand at once must not use up the process's descriptors, and curl checks all that run
  // again and again.
  static constexpr size_t kMaxRunning = 128;

  struct Command {
    std::shared_ptr<State> state;
    bool adds;
  };

  HttpLoop() : multi_(curl_multi_init()) {
    curl_multi_setopt(multi_, CURLMOPT_MAX_TOTAL_CONNECTIONS, long{kMaxRunning});  // including idle ones
    thread_ = std::thread([this] { run(); });
  }

  void post(Command command) {
    {
      std::lock_guard guard(lock_);
      if (isStopped_) return;
      commands_.push_back(std::move(command));
      // The loop takes the whole queue at once, so the next command after that finds it empty and
      // wakes the loop again.
      if (commands_.size() > 1) return;  // already woken for the first command
    }
    curl_multi_wakeup(multi_);
  }

  void stop() {
    {
      std::lock_guard guard(lock_);
      isStopped_ = true;
    }
    curl_multi_wakeup(multi_);
    thread_.join();
  }

  // Each round takes the queued commands, moves bytes, finishes what curl reports as done, fills
  // the free places and then sleeps until there is traffic, a wake-up or a deadline. The lock is
  // held just for the swap, so `post` does not wait for transfers.
  void run() {
    for (;;) {
      std::vector<Command> commands;
      {
        std::lock_guard guard(lock_);
        if (isStopped_) break;
        commands.swap(commands_);
      }
      for (auto& command : commands) execute(std::move(command));
      int running = 0;
      curl_multi_perform(multi_, &running);
      int left = 0;
      while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
        if (message->msg != CURLMSG_DONE) continue;
        // Copied first: the message is no longer valid once `detach` has removed the handle.
        const CURLcode code = message->data.result;
        detach(message->easy_handle)->finish(code);
      }
      startWaiting();
      curl_multi_poll(multi_, nullptr, 0, endTimedOutRequests(), nullptr);
    }
  }

  // Ends requests whose time is up. curl counts only from the connection on, and by no clock that a test could control.
  // Returns the milliseconds until the next deadline.
  int endTimedOutRequests() {
    const TimeSpan now = steadyNow();
    // In seconds, and the longest sleep. With deadlines in 0.25 s and 3 s the result is 250 ms,
    // with none it is 1000 ms.
    double soonest = 1;
    // Collected before anything is dropped, because `drop` changes the containers being walked.
    // These pointers also keep each state alive for `finish`.
    std::vector<std::shared_ptr<State>> expired;
    const auto check = [&](const std::shared_ptr<State>& state) {
      if (state->deadline.ticks == 0) return;
      const double secondsLeft = (state->deadline - now).totalSeconds();
      if (secondsLeft <= 0) expired.push_back(state);
      soonest = std::min(soonest, secondsLeft);
    };
    for (const auto& [handle, state] : running_) check(state);
    // The deadline is set when sending, so time spent waiting for a free place counts too.
    for (const auto& state : waiting_) check(state);
    for (const auto& state : expired) {
      drop(*state);
      state->finish(CURLE_OPERATION_TIMEDOUT);
    }
    // Rounded up, so that 0.4 ms left gives 1 and not a run of rounds without sleep. After an
    // expiry it is 0, as places may have become free for waiting requests.
    return expired.empty() ? static_cast<int>(std::ceil(soonest * 1000)) : 0;
  }

  void execute(Command command) {
    if (command.state->isDone) return;  // before it was cancelled
    if (command.adds)
      waiting_.push_back(std::move(command.state));
    else
      drop(*command.state);
  }

  void startWaiting() {
    while (!waiting_.empty() && running_.size() < kMaxRunning) {
      const auto state = std::move(waiting_.front());
      waiting_.pop_front();
      try {
        state->begin();
        if (curl_multi_add_handle(multi_, state->curl->get()) != CURLM_OK)
          throw BadOperation("Cannot start a web request.");
        running_.emplace(state->curl->get(), state);
      } catch (const Error&) {
        // `finish` copes with a request whose curl handle was not created, and frees it if it was.
        state->finish(CURLE_FAILED_INIT);
      }
    }
  }

  void drop(State& state) {
    // `curl` is set exactly while the request is in `running_`; before that it can be only in
    // `waiting_`.
    if (state.curl)
      detach(state.curl->get());
    else
      std::erase_if(waiting_, [&](const auto& waiting) { return waiting.get() == &state; });
  }

  std::shared_ptr<State> detach(CURL* handle) {
    // The handle must leave the multi handle before it is freed. It must be in `running_`, or
    // there is nothing to extract.
    curl_multi_remove_handle(multi_, handle);
    return std::move(running_.extract(handle).mapped());
  }

  CURLM* multi_;
  std::mutex lock_;
  std::vector<Command> commands_;
  bool isStopped_ = false;
  std::unordered_map<CURL*, std::shared_ptr<State>> running_;
  std::deque<std::shared_ptr<State>> waiting_;
  std::thread thread_;
};

// No exception may pass through curl's C code. Returning 0 for bytes that were offered makes curl
// abort the transfer with a write error, which `finish` replaces if `isDamaged` is set.
size_t onBody(char* data, size_t size, size_t count, void* self) {
  auto& state = *static_cast<State*>(self);
  try {
    state.receive({data, size * count});
    return size * count;
  } catch (const BadFormat&) {
    state.isDamaged = true;
  } catch (const Overflow&) {  // too large
  }
  return 0;
}

// How a response is compressed. Some servers omit the zlib header that "deflate" requires.
std::optional<Packing> packingOf(const HttpHeaders& headers, char first) {
  for (const auto& [name, value] : headers) {
    if (!equalIgnoringCase(name, "Content-Encoding")) continue;
    if (equalIgnoringCase(value, "gzip") || equalIgnoringCase(value, "x-gzip")) return Packing::Gzip;
    // The low four bits of a zlib header name the method, 8 for deflate: 0x78 & 15 is 8, so that
    // is Zlib.
    if (equalIgnoringCase(value, "deflate")) return (first & 15) == 8 ? Packing::Zlib : Packing::Raw;
  }
  return std::nullopt;
}

size_t onHeader(char* data, size_t size, size_t count, void* self) {
  static_cast<State*>(self)->head.add({data, size * count});
  return size * count;
}

// Without a known length the value creeps towards 1, so every further byte still shows.
float share(curl_off_t now, curl_off_t total) {
  if (now <= 0) return 0;
  // With an unknown total, 1 MiB received gives 0.5 and 3 MiB give 0.75.
  return static_cast<float>(total > 0 ? static_cast<double>(now) / static_cast<double>(total)
                                      : static_cast<double>(now) / (static_cast<double>(now) + (1 << 20)));
}

int onProgress(void* self, curl_off_t downTotal, curl_off_t down, curl_off_t upTotal, curl_off_t up) {
  auto& state = *static_cast<State*>(self);
  // Relaxed order is enough: these are lone numbers, and the response is published through
  // `isDone`.
  state.upload.store(share(up, upTotal), std::memory_order_relaxed);
  state.download.store(share(down, downTotal), std::memory_order_relaxed);
  return 0;
}

}  // namespace

// curl gets bare pointers to this state; they stay valid because `running_` holds the state until
// the handle is removed.
void HttpRequest::State::begin() {
  curl.emplace(call.method, call.url, call.headers, call.body);
  curl->set(CURLOPT_WRITEFUNCTION, &onBody);
  curl->set(CURLOPT_WRITEDATA, this);
  curl->set(CURLOPT_HEADERFUNCTION, &onHeader);
  curl->set(CURLOPT_HEADERDATA, this);
  curl->set(CURLOPT_XFERINFOFUNCTION, &onProgress);
  curl->set(CURLOPT_XFERINFODATA, this);
  curl->set(CURLOPT_NOPROGRESS, 0L);
  curl->set(CURLOPT_ACCEPT_ENCODING, "gzip, deflate");
  curl->set(CURLOPT_HTTP_CONTENT_DECODING, 0L);  // curl decodes only the first gzip member, and misses a truncated end
}

void HttpRequest::State::receive(std::string_view bytes) {
  const auto add = [this](std::string_view piece) {
    // Counts unpacked bytes, so a small packed response cannot grow past the limit. With 90 of 100
    // bytes used, a piece of 10 fits and one of 11 throws before anything is added.
    if (body.size() + piece.size() > call.maxBytes) throw Overflow("The response is too large.");
    body += piece;
  };
  if (bytes.empty()) return;
  if (!std::exchange(hasBegun, true)) {
    // Decided at the first body byte: the headers have arrived by then, and "deflate" needs that
    // byte to tell its two forms apart.
    if (const auto packing = packingOf(head.headers, bytes[0]))
      unpacker = std::make_unique<Inflater>(*packing, add, std::numeric_limits<size_t>::max());
  }
  if (unpacker) {
    unpacker->write(bytes);
  } else {
    add(bytes);
  }
}

void HttpRequest::State::finish(CURLcode code) {
  // curl does not unpack, so it reports success even for a packed body that stops too early. An
  // empty body has no unpacker and passes.
  if (isDamaged || (code == CURLE_OK && unpacker && !unpacker->ended())) code = CURLE_BAD_CONTENT_ENCODING;
  // Must be read before `curl` is reset below.
  if (curl) status = statusOf(curl->get());
  hasTimedOut = code == CURLE_OPERATION_TIMEDOUT;
  error = transportError(code);
  if (error.empty() && status >= 400) error = head.statusLine;
  curl.reset();
  upload = 1;
  download = 1;
  // Publishes all members written above to the thread that sees `isDone` as true. The owner may
  // destroy the request from here on; the loop's pointer keeps the state alive for the last line.
  isDone.store(true, std::memory_order_release);
  counted.reset();  // must be last: `waitUntilIdle` relies on the response being there
}

HttpRequest::HttpRequest(HttpCall call) : state_(std::make_shared<State>(std::move(call))) {}

// A request still under way is left to the loop, since curl may be writing into it. If it finishes
// before the command arrives, `execute` ignores the command.
HttpRequest::~HttpRequest() {
  if (state_->wasSent && !isDone()) HttpLoop::get().remove(std::move(state_));
}

void HttpRequest::send() {
  if (std::exchange(state_->wasSent, true)) throw BadOperation("A request can be sent only once.");
  const int seconds = state_->call.timeoutSeconds;
  if (seconds > 0) state_->deadline = steadyNow() + TimeSpan::exactSeconds(seconds);
  // Must come before `add`: from then on the loop may finish the request and reset this member.
  state_->counted.emplace();
  HttpLoop::get().add(state_);
}

bool HttpRequest::isDone() const { return state_->isDone.load(std::memory_order_acquire); }
bool HttpRequest::isTimedOut() const { return isDone() && state_->hasTimedOut; }
int64_t HttpRequest::status() const { return isDone() ? state_->status : 0; }

namespace {
// The accessors return references, so the empty results need objects that outlast the call.
const std::string noText;
const HttpHeaders noHeaders;
}  // namespace

const std::string& HttpRequest::error() const { return isDone() ? state_->error : noText; }
const std::string& HttpRequest::bytes() const { return isDone() ? state_->body : noText; }
const HttpHeaders& HttpRequest::headers() const { return isDone() ? state_->head.headers : noHeaders; }
float HttpRequest::uploadProgress() const { return state_->upload; }
float HttpRequest::downloadProgress() const { return state_->download; }

}  // namespace base
