#include "backend/front/page.h"

namespace backend {

static constexpr const char* kBeforeTitle =
    "<!doctype html><html lang=\"en\"><meta charset=\"utf-8\">"
    "<meta name=\"viewport\" content=\"width=device-width\"><meta name=\"color-scheme\" content=\"light dark\">"
    "<style>body { font: 1.2em/1.5 sans-serif; max-width: 32em; margin: 2em auto; padding: 0 1em }"
    "h1, h2 { line-height: 1.2 } * { overflow-wrap: anywhere; box-sizing: border-box }"
    "pre { white-space: pre-wrap; font-size: 0.7em } textarea { width: 100% }"
    "textarea, button { font: inherit } button { padding: 0.3em 1em } input { width: 1.2em; height: 1.2em }</style>";

std::string escapeHtml(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    if (c == '&' || c == '<' || c == '"') {
      escaped += c == '&' ? "&amp;" : c == '<' ? "&lt;" : "&quot;";
    } else {
      escaped += c;
    }
  }
  return escaped;
}

// The page's address may contain a key, so it must be neither cached nor sent to other sites. The page's own forms need
// it: with "no-referrer", browsers send them with the origin "null", like those of other sites.
Response page(const std::string& title, const std::string& words) {
  return {.body = kBeforeTitle + ("<title>" + title + "</title><h1>" + title + "</h1>") + words,
          .type = "text/html; charset=utf-8",
          .headers = {{"Cache-Control", "no-store"}, {"Referrer-Policy", "same-origin"}}};
}

}  // namespace backend
