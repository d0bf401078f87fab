// A small page for the player's browser.
#pragma once

#include "backend/front/responses.h"

namespace backend {

// The page's address may contain a key, so it must be neither cached nor sent to other sites. `words` is HTML.
inline Response page(const std::string& title, const std::string& words) {
  return {.body = "<!doctype html><meta charset=\"utf-8\"><title>" + title +
                  "</title><body style=\"font:20px sans-serif;max-width:30em;margin:3em auto\"><h1>" + title + "</h1>" +
                  words,
          .type = "text/html; charset=utf-8",
          .headers = {{"Cache-Control", "no-store"}, {"Referrer-Policy", "no-referrer"}}};
}

}  // namespace backend
