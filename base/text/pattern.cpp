/*
 * Runs regular expressions with ICU directly on UTF-8 text. A Pattern compiles its expression once
 * into Data, which copies of the Pattern share and don't change. Each call builds its own Search,
 * with a matcher, limits and an error status, so no search state outlives the call. ICU calls do
 * nothing once the status holds a failure, so several can run in a row before check turns it into
 * an exception.
 */
#include "base/text/pattern.h"

#include <unicode/regex.h>
#include <unicode/utext.h>

#include "base/error/error.h"
#include "base/text/text.h"

namespace base {
namespace {

constexpr int32_t kMaxSteps = 2'000;          // time limit in the regex engine's units, about a millisecond each
// 8 MiB. A search that needs more fails with an error status, which check reports as TimedOut.
constexpr int32_t kBacktrackBytes = 8 << 20;  // on the heap

}  // namespace

struct Pattern::Data {
  std::string expression;
  std::unique_ptr<icu::RegexPattern> compiled;

  // One search over a text; positions are bytes.
  struct Search {
    UText text = UTEXT_INITIALIZER;
    std::unique_ptr<icu::RegexMatcher> matcher;
    UErrorCode status = U_ZERO_ERROR;

    Search(const Data& data, std::string_view bytes) {
      // The UText refers to the caller's bytes without copying them, so they must outlive the
      // Search. An empty view may hold a null pointer, hence the "".
      utext_openUTF8(&text, bytes.data() ? bytes.data() : "", static_cast<int64_t>(bytes.size()), &status);
      matcher.reset(data.compiled->matcher(status));
      // Must come before the matcher is used, as there is none if its creation failed.
      check(data);
      matcher->setTimeLimit(kMaxSteps, status);
      matcher->setStackLimit(kBacktrackBytes, status);
      matcher->reset(&text);
      check(data);
    }
    ~Search() {
      // The matcher goes first, since it reads through the text closed next.
      matcher.reset();
      utext_close(&text);
    }
    Search(const Search&) = delete;

    bool check(const Data& data, bool result = true) const {
      if (U_SUCCESS(status)) return result;
      throw TimedOut("The pattern \"" + data.expression + "\" takes too long on this text.");
    }
  };
};

Pattern::Pattern(std::string_view expression) {
  auto data = std::make_shared<Data>();
  data->expression = expression;
  UParseError parseError{};
  UErrorCode status = U_ZERO_ERROR;
  const std::u16string wide = toUtf16(expression);
  // With UREGEX_UNIX_LINES only \n ends a line for '.', '^' and '$'.
  data->compiled.reset(icu::RegexPattern::compile(icu::UnicodeString(wide.data(), static_cast<int32_t>(wide.size())),
                                                  UREGEX_UNIX_LINES, parseError, status));
  if (U_FAILURE(status)) {
    throw BadFormat("The pattern \"" + data->expression + "\" is invalid at character " +
                    std::to_string(parseError.offset) + ".");
  }
  data_ = std::move(data);
}

bool Pattern::isFoundIn(std::string_view text) const {
  Data::Search search(*data_, text);
  const bool isFound = search.matcher->find(search.status);
  return search.check(*data_, isFound);
}

std::optional<Pattern::Match> Pattern::first(std::string_view text, size_t from) const {
  // A start equal to the size is allowed, so that an empty match at the end can be found.
  if (from > text.size()) return std::nullopt;
  Data::Search search(*data_, text);
  const bool isFound = search.matcher->find(static_cast<int64_t>(from), search.status);
  if (!search.check(*data_, isFound)) return std::nullopt;
  Match match;
  // groupCount leaves out group 0, the whole match, hence the <=.
  for (int32_t group = 0; group <= search.matcher->groupCount(); ++group) {
    const int64_t begin = search.matcher->start64(group, search.status),
                  end = search.matcher->end64(group, search.status);
    if (group == 0) {
      match.begin = begin;
      match.end = end;
    }
    // A group that took no part begins at -1 and becomes nullopt, unlike one that matched empty
    // text: "(a)|(b)" on "b" gives "b", nullopt, "b".
    match.groups.push_back(begin < 0 ? std::nullopt : std::optional<std::string>(text.substr(begin, end - begin)));
  }
  return match;
}

std::string Pattern::replaced(std::string_view text, std::string_view with) const {
  Data::Search search(*data_, text);
  std::string out;
  size_t copied = 0;
  // Each round appends the text since the previous match, then the replacement: "(b)" on "abc"
  // with "[$1]" gives "a[b]c".
  while (search.check(*data_, search.matcher->find(search.status))) {
    const size_t begin = search.matcher->start64(search.status), end = search.matcher->end64(search.status);
    out += text.substr(copied, begin - copied);
    copied = end;
    for (size_t i = 0; i < with.size(); ++i) {
      // A group number is a single digit: "$12" is group 1 followed by "2", and "$0" is the whole
      // match. A '$' without a digit, or with a number beyond the groups, is copied as it stands.
      const int group = with[i] == '$' && i + 1 < with.size() ? with[i + 1] - '0' : -1;
      if (group < 0 || group > 9 || group > search.matcher->groupCount()) {
        out += with[i];
        continue;
      }
      ++i;
      const int64_t from = search.matcher->start64(group, search.status),
                    to = search.matcher->end64(group, search.status);
      // A group that took no part inserts nothing.
      if (from >= 0) out += text.substr(from, to - from);
    }
  }
  return out.append(text.substr(copied));
}

const std::string& Pattern::expression() const { return data_->expression; }

}  // namespace base
