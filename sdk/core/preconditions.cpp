#include "sdk/core/preconditions.h"

#include <mutex>

#include "base/text/format.h"
#include "base/text/text.h"

namespace sdk {
namespace {

constexpr size_t kMaxMessageLength = 8192;
constexpr uint32_t kMaxMessages = 16;

struct Callback {
  std::mutex lock;
  std::shared_ptr<const std::function<void(const std::string&)>> call;
};

Callback& callback() {
  static auto* instance = new Callback;
  return *instance;
}

}  // namespace

void Preconditions::EnablePreconditionFailCallback(std::function<void(const std::string&)> call) {
  auto shared = call ? std::make_shared<const std::function<void(const std::string&)>>(std::move(call)) : nullptr;
  const std::lock_guard guard(callback().lock);
  callback().call.swap(shared);
}

void Preconditions::DisablePreconditionFailCallback() { EnablePreconditionFailCallback(nullptr); }

PreconditionsResult Preconditions::fail(std::string_view defaultMessage, std::string_view message,
                                        std::span<const LogArg> args) {
  std::string custom(message);
  if (!args.empty()) {
    std::vector<std::string> texts;
    std::vector<base::FormatArg> places;
    texts.reserve(args.size());
    for (const LogArg& arg : args) places.push_back(base::formatArg(texts.emplace_back(arg.Text())));
    custom = base::formatList(base::Culture::invariant(), message, places.data(), places.size());
  }
  std::string text = "Precondition Failed! " + std::string(defaultMessage) + " " + custom;
  Log<PreconditionsFail>::Error(text);
  std::shared_ptr<const std::function<void(const std::string&)>> call;
  {
    const std::lock_guard guard(callback().lock);
    call = callback().call;
  }
  if (call) (*call)(text);
  return {std::move(text)};
}

PreconditionsResult Preconditions::HasUserAuth(const IServiceAuth* serviceClient) {
  return check(serviceClient && serviceClient->HasUserAuth(), "serviceClient has user auth.");
}

PreconditionsResult Preconditions::HasInternalAuth(const IServiceAuth* serviceClient) {
  return check(serviceClient && serviceClient->HasInternalAuth(), "serviceClient has internal auth.");
}

PreconditionsResult Preconditions::HasUserOrInternalAuth(const IServiceAuth* serviceClient) {
  MultiPreconditions checks;
  if (checks.NotNull(serviceClient, "serviceClient")) {
    checks.True(serviceClient->HasUserAuth() || serviceClient->HasInternalAuth(),
                "serviceClient has user or internal auth.");
  }
  return checks.AsPreconditionsResult();
}

PreconditionsResult Preconditions::authFor(const IServiceAuth* serviceClient, bool namesPlayer) {
  const std::optional<bool> playerId = namesPlayer ? std::optional(true) : std::nullopt;
  MultiPreconditions checks;
  if (checks.HasUserOrInternalAuth(serviceClient)) {
    if (serviceClient->HasUserAuth()) checks.NullStruct(playerId);
    if (serviceClient->HasInternalAuth()) checks.NotNullStruct(playerId);
  }
  return checks.AsPreconditionsResult();
}

PreconditionsResult MultiPreconditions::AsPreconditionsResult() const {
  return IsSuccessful() ? PreconditionsResult() : PreconditionsResult{errorMessage_};
}

PreconditionsResult MultiPreconditions::add(PreconditionsResult result) {
  if (result) return result;
  if (++failCount_ <= kMaxMessages) {
    if (failCount_ > 1) errorMessage_ += ";\n";
    const std::string& message = *result.ErrorMessage;
    errorMessage_ += base::utf16Length(message) > kMaxMessageLength
                         ? std::string(base::shortened(message, kMaxMessageLength - 3)) + "..."
                         : message;
    keptLength_ = errorMessage_.size();
  } else {
    errorMessage_.resize(keptLength_);
    errorMessage_ += "\n" + std::to_string(failCount_ - kMaxMessages) + " additional error messages not included";
  }
  return result;
}

}  // namespace sdk
