// Pages for the player's browser.
#pragma once

#include "backend/front/responses.h"

namespace backend {

std::string escapeHtml(std::string_view text);

// `words` is HTML. A form without an "action" is sent to the page's own address.
Response page(const std::string& title, const std::string& words);

}  // namespace backend
