#include "base/io/crash_file.h"

#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <csignal>
#include <cstring>

#include "base/error/error.h"
#include "base/io/files.h"

namespace base {

namespace {

#ifdef CITY_SANITIZED
constexpr int kSignals[] = {SIGABRT};  // the sanitizer handles the others
#else
constexpr int kSignals[] = {SIGABRT, SIGSEGV, SIGBUS, SIGFPE, SIGILL};
#endif

// A crash handler must not allocate or lock: everything it writes is prepared in fixed buffers.
struct Note {
  std::array<char, CrashFile::kMaxTextBytes> text;
  size_t size = 0;
};
Note notes[2];
std::atomic<int> currentNote{0};
char reportPath[4096], crashCause[1024];
std::array<char, 64 << 10> spareStack;  // the normal stack may have overflowed

// The handlers installed before ours. They are called as well: the test runner's handler names the test that crashed.
struct PreviousHandlers {
  struct sigaction signals[std::size(kSignals)];
  stack_t stack;
  const std::terminate_handler terminate = std::get_terminate();

  PreviousHandlers() {
    for (size_t i = 0; i < std::size(kSignals); ++i) ::sigaction(kSignals[i], nullptr, &signals[i]);
    ::sigaltstack(nullptr, &stack);
  }
  void restoreSignals() const {
    for (size_t i = 0; i < std::size(kSignals); ++i) ::sigaction(kSignals[i], &signals[i], nullptr);
  }
};
const PreviousHandlers& previousHandlers() {
  static const PreviousHandlers first;
  return first;
}

void writeTo(int file, const char* text, size_t size) {
  while (size > 0) {
    const ssize_t written = ::write(file, text, size);
    if (written <= 0) return;
    text += written;
    size -= static_cast<size_t>(written);
  }
}
void writeTo(int file, const char* text) { writeTo(file, text, std::strlen(text)); }

const char* nameOfSignal(int signal) {
  switch (signal) {
    case SIGSEGV:
      return "SIGSEGV";
    case SIGBUS:
      return "SIGBUS";
    case SIGFPE:
      return "SIGFPE";
    case SIGILL:
      return "SIGILL";
    default:
      return "SIGABRT";
  }
}

void onSignal(int signal) {
  previousHandlers().restoreSignals();  // first, in case this handler crashes too
  const int file = ::open(reportPath, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (file >= 0) {
    writeTo(file, crashCause[0] ? crashCause : nameOfSignal(signal));
    writeTo(file, "\n");
    const Note& note = notes[currentNote];
    writeTo(file, note.text.data(), note.size);
    writeTo(file, "\n");
    void* frames[48];
    ::backtrace_symbols_fd(frames, ::backtrace(frames, 48), file);
    ::close(file);
  }
  ::raise(signal);  // ends the process as without this handler
}

void onTerminate() {
  const std::string text = describe(std::current_exception());
  std::strncpy(crashCause, text.empty() ? "Terminated" : text.c_str(), sizeof crashCause - 1);
  previousHandlers().terminate();
}

}  // namespace

CrashFile::CrashFile(std::string file) {
  previousHandlers();
  std::set_terminate(onTerminate);
  std::strncpy(reportPath, file.c_str(), sizeof reportPath - 1);
  void* first[1];
  ::backtrace(first, 1);  // the first call loads libraries, which must not happen in a crash
  stack_t stack{};
  stack.ss_sp = spareStack.data();
  stack.ss_size = spareStack.size();
  ::sigaltstack(&stack, nullptr);
  struct sigaction action {};
  action.sa_handler = onSignal;
  action.sa_flags = SA_ONSTACK;
  for (const int signal : kSignals) ::sigaction(signal, &action, nullptr);
}

CrashFile::~CrashFile() {
  previousHandlers().restoreSignals();
  std::set_terminate(previousHandlers().terminate);
  ::sigaltstack(&previousHandlers().stack, nullptr);
}

void CrashFile::remember(std::string_view text) {
  const int next = 1 - currentNote;
  Note& note = notes[next];
  if (text.size() > kMaxTextBytes) text.remove_prefix(text.size() - kMaxTextBytes);
  std::memcpy(note.text.data(), text.data(), text.size());
  note.size = text.size();
  currentNote = next;
}

std::optional<std::string> CrashFile::take(const std::string& file) {
  if (!fileExists(file)) return std::nullopt;
  std::string words = readText(file);
  removeFile(file);
  return words;
}

}  // namespace base
