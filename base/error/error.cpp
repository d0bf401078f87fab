#include "base/error/error.h"

#include "base/error/demangled.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <cerrno>
#include <cstring>
#include <memory>

namespace base {

std::string demangled(const char* name) {
  int status = 0;
  std::unique_ptr<char, void (*)(void*)> text(abi::__cxa_demangle(name, nullptr, nullptr, &status), std::free);
  return status == 0 ? text.get() : name;
}

std::string shortName(const std::type_info& type) {
  const std::string fullName = demangled(type.name());
  const size_t last = fullName.substr(0, fullName.find('<')).rfind("::");
  return last == std::string::npos ? fullName : fullName.substr(last + 2);
}

namespace {

std::string stackText(void* const* frames, int count) {
  std::string text;
  for (int i = 0; i < count; ++i) {
    Dl_info info{};
    const bool isKnown = dladdr(frames[i], &info) != 0;
    if (!text.empty()) text += '\n';
    text += "  at ";
    if (isKnown && info.dli_sname) {
      text += demangled(info.dli_sname);
    } else if (isKnown && info.dli_fname) {
      // The offset within the binary: `addr2line -fCe PROGRAM OFFSET` names it, whatever address it was loaded at.
      const char* slash = std::strrchr(info.dli_fname, '/');
      char offset[32];
      std::snprintf(offset, sizeof offset, "+0x%zx",
                    static_cast<size_t>(static_cast<char*>(frames[i]) - static_cast<char*>(info.dli_fbase)));
      text += std::string(slash ? slash + 1 : info.dli_fname) + offset;
    } else {
      char address[24];
      std::snprintf(address, sizeof address, "%p", frames[i]);
      text += address;
    }
  }
  return text;
}

}  // namespace

Error::Error(std::string message, std::vector<std::exception_ptr> inner)
    : message_(std::move(message)), inner_(std::move(inner)), frameCount_(::backtrace(frames_, kMaxFrames)) {}

std::string Error::stack() const { return stackText(frames_ + 1, frameCount_ > 1 ? frameCount_ - 1 : 0); }

std::string currentStack(int skip) {
  void* frames[64];
  const int count = ::backtrace(frames, 64);
  skip += 1;
  return count > skip ? stackText(frames + skip, count - skip) : std::string();
}

std::string nameOf(const std::exception_ptr& error) {
  if (!error) return {};
  try {
    std::rethrow_exception(error);
  } catch (const Error& e) {
    return std::string(e.name());
  } catch (const std::exception& e) {
    return demangled(typeid(e).name());
  } catch (...) {
    return "unknown error";
  }
}

std::string messageOf(const std::exception_ptr& error) {
  if (!error) return {};
  try {
    std::rethrow_exception(error);
  } catch (const std::exception& e) {
    return e.what();
  } catch (...) {
    return {};
  }
}

std::string describe(const std::exception_ptr& error) { return nameOf(error) + ": " + messageOf(error); }

IoError IoError::fromErrno(int code, const std::string& message) {
  IoKind kind = IoKind::Other;
  switch (code) {
    case ENOENT:
    case ENOTDIR:
      kind = IoKind::NotFound;
      break;
    case ENOSPC:
    case EDQUOT:
      kind = IoKind::NoSpace;
      break;
    case EACCES:
    case EPERM:
    case EROFS:
      kind = IoKind::Denied;
      break;
    case EEXIST:
      kind = IoKind::Exists;
      break;
    case ETIMEDOUT:
      kind = IoKind::TimedOut;
      break;
    default:
      break;
  }
  return IoError(kind, message + ": " + std::strerror(code));
}

}  // namespace base
