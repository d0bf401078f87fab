/*
 * Feeds bytes into one OpenSSL digest as they arrive, and finishes a copy of it whenever the hash
 * is asked for.
 */
#include "base/data/running_hash.h"

#include <openssl/evp.h>

namespace base {

struct RunningSha256::State {
  EVP_MD_CTX* context = EVP_MD_CTX_new();
  State() { EVP_DigestInit_ex(context, EVP_sha256(), nullptr); }
  ~State() { EVP_MD_CTX_free(context); }
};

RunningSha256::RunningSha256() : state_(std::make_unique<State>()) {}
// Defaulted here, where State is complete, as the unique_ptr needs.
RunningSha256::~RunningSha256() = default;
// The source is left without a state: assign to it before calling `add` or `soFar` again.
RunningSha256::RunningSha256(RunningSha256&&) noexcept = default;
RunningSha256& RunningSha256::operator=(RunningSha256&&) noexcept = default;

void RunningSha256::add(std::string_view bytes) { EVP_DigestUpdate(state_->context, bytes.data(), bytes.size()); }

std::string RunningSha256::soFar() const {
  // Finishing ends a context, so the original must stay unfinished for further `add` calls.
  const State copy;
  unsigned char out[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  EVP_MD_CTX_copy_ex(copy.context, state_->context);
  EVP_DigestFinal_ex(copy.context, out, &size);
  // The 32 raw bytes, not hex digits.
  return std::string(reinterpret_cast<char*>(out), size);
}

}  // namespace base
