#include "backend/front/gate.h"

#include <openssl/crypto.h>

#include <algorithm>

#include "backend/front/responses.h"
#include "base/data/hash.h"
#include "base/data/random.h"
#include "base/text/text.h"

namespace backend {

// The player's browser opens these without the secret. Those that show a player's data need a key in their address
// instead.
static constexpr std::string_view kPagesWithoutSecret[] = {"help", "portal", "privacy-policy", "terms-of-service"};

static bool isLoopback(std::string_view host) {
  const size_t colon = host.rfind(':');
  if (colon != std::string_view::npos && host.find(']', colon) == std::string_view::npos) host = host.substr(0, colon);
  return host == "127.0.0.1" || host == "[::1]" || base::equalIgnoringCase(host, "localhost");
}

std::string newSecret() {
  std::string bytes(16, '\0');
  base::randomBytes(bytes.data(), bytes.size());
  return base::hex(bytes);
}

bool Gate::admit(Request& head) const {
  const std::string first = head.path.substr(0, head.path.find('/'));
  // The time that this takes must not tell how many digits are right.
  const bool isKnown = first.size() == secret_.size() && CRYPTO_memcmp(first.data(), secret_.data(), first.size()) == 0;
  const bool isPage = std::ranges::find(kPagesWithoutSecret, first) != std::end(kPagesWithoutSecret);
  if (!isKnown && !isPage) throw Refusal({404, "", "text/plain"});
  if (!isKnown && !head.isFromOwnUser)
    throw Refusal(
        {403, "This page stays closed: your system can't tell the game whose browser this is.", "text/plain"});
  // Other web pages must not reach the services through the player's browser, even from another port of this computer.
  const std::string_view host = head.header("Host"), origin = head.header("Origin");
  if (!isLoopback(host) || (!origin.empty() && origin != "http://" + std::string(host)))
    throw Refusal({403, "Only this computer may call.", "text/plain"});
  if (isKnown) head.path.erase(0, std::min(head.path.find_first_not_of('/', first.size()), head.path.size()));
  return isKnown;
}

}  // namespace backend
