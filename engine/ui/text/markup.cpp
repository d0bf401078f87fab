/*
 * Turns tagged text into plain text plus spans that say how each stretch looks. Reader walks the
 * source once: stretches without a bracket go straight to add, and a bracket is tried as a tag,
 * falling back to a literal character if it is malformed or unknown. Open tags wait in open_, and
 * add combines them into the span of the text it appends.
 */
#include "engine/ui/text/markup.h"

#include <algorithm>
#include <charconv>

#include "base/text/text.h"

namespace engine {

namespace {

// A character that never occurs in texts; shown as "<" but never begins a tag.
constexpr std::string_view kLiteralBracket = "\uFDD0";
constexpr std::string_view kSpriteText = "\uFFFC";  // stands for a sprite in line breaking and text direction

struct Tag {
  std::string_view name, value;
  bool isClosing = false;
  size_t length = 0;
};

// Only a matching pair of quotes is removed; a lone or mixed quote stays part of the value.
std::string_view unquoted(std::string_view text) {
  text = base::trim(text);
  if (text.size() >= 2 && (text[0] == '"' || text[0] == '\'') && text.back() == text[0])
    text = text.substr(1, text.size() - 2);
  return text;
}

// Parses a tag at a "<", if there is a well-formed one.
std::optional<Tag> tagAt(std::string_view text) {
  const size_t end = text.find('>');
  // A second opening bracket before the closing one means that the first was mere text. In "a < b
  // <b>" the first stays a character and the second still becomes a tag.
  if (end == std::string_view::npos || text.substr(1, end).find('<') != std::string_view::npos) return std::nullopt;
  Tag tag;
  tag.length = end + 1;
  std::string_view content = text.substr(1, end - 1);
  if (content.starts_with('/')) {
    tag.isClosing = true;
    content.remove_prefix(1);
  }
  if (content.ends_with('/')) content.remove_suffix(1);
  const size_t split = content.find_first_of(" =");
  tag.name = content.substr(0, split);
  if (split == std::string_view::npos) return tag;
  // Only the first equals sign separates, so a link's address may contain more of them. Without
  // one, as in "size 80%", the whole rest is the value.
  std::string_view rest = base::trim(content.substr(split));
  // <sprite name="coin"> and <sprite="coin"> are equivalent.
  if (const size_t equals = rest.find('='); equals != std::string_view::npos) rest = rest.substr(equals + 1);
  tag.value = unquoted(rest);
  return tag;
}

class Reader {
 public:
  explicit Reader(std::string_view source) : source_(source) {}

  RichText read() {
    for (size_t i = 0; i < source_.size();) {
      if (source_[i] != '<') {
        const size_t next = std::min(source_.find('<', i), source_.size());
        add(source_.substr(i, next - i));
        i = next;
        continue;
      }
      const auto tag = tagAt(source_.substr(i));
      if (tag && apply(*tag)) {
        i += tag->length;
      } else {
        add("<");
        ++i;
      }
    }
    return std::move(out_);
  }

 private:
  // An open tag and the values it changes.
  struct Open {
    std::string_view tag;
    TextSpan change;
  };

  void add(std::string_view piece, int sprite = -1) {
    if (piece.empty()) return;
    TextSpan span;
    span.sprite = sprite;
    // Outer tags come first, so inner ones override font, colour and link, while scales multiply:
    // 50% inside 80% gives 0.4.
    for (const Open& open : open_) {
      if (!open.change.font.empty()) span.font = open.change.font;
      if (open.change.color) span.color = open.change.color;
      if (open.change.link >= 0) span.link = open.change.link;
      span.scale *= open.change.scale;
    }
    span.from = out_.text.size();
    out_.text += base::replaceAll(piece, kLiteralBracket, "<");
    span.to = out_.text.size();
    if (!out_.spans.empty() && out_.spans.back().looksLike(span))
      out_.spans.back().to = span.to;
    else
      out_.spans.push_back(std::move(span));
  }

  // False for an unknown tag, which is then shown as text.
  bool apply(const Tag& tag) {
    if (tag.isClosing) {
      const auto found =
          std::find_if(open_.rbegin(), open_.rend(), [&](const Open& open) { return open.tag == tag.name; });
      if (found == open_.rend()) return false;
      // Converts the reverse iterator to the element itself. Just that tag is removed: tags opened
      // inside it and not yet closed stay in force.
      open_.erase(std::next(found).base());
      return true;
    }
    if (tag.name == "br") {
      add("\n");
      return true;
    }
    if (tag.name == "b") return open(tag, [](TextSpan& span) { span.font = "Title"; });
    // The tags below need a value; without one they are shown as text.
    if (tag.value.empty()) return false;
    if (tag.name == "font") return open(tag, [&](TextSpan& span) { span.font = tag.value; });
    if (tag.name == "sprite") {
      out_.sprites.emplace_back(tag.value);
      add(kSpriteText, static_cast<int>(out_.sprites.size()) - 1);
      return true;
    }
    if (tag.name == "link") {
      out_.links.emplace_back(tag.value);
      return open(tag, [&](TextSpan& span) { span.link = static_cast<int>(out_.links.size()) - 1; });
    }
    if (tag.name == "color") {
      const auto color = parseColor(tag.value);
      return color && open(tag, [&](TextSpan& span) { span.color = color; });
    }
    if (tag.name == "size" && tag.value.ends_with('%')) {
      float percent = 0;
      const char* end = tag.value.data() + tag.value.size() - 1;
      const auto read = std::from_chars(tag.value.data(), end, percent);
      // The number must reach right up to the percent sign: "80%" gives 0.8, while "8x%" is
      // refused. A failed read leaves 0, which the range refuses too.
      return read.ptr == end && percent >= 10 && percent <= 400 &&
             open(tag, [&](TextSpan& span) { span.scale = percent / 100; });
    }
    return false;
  }

  template <class F>
  bool open(const Tag& tag, F&& change) {
    // The name is a view into the source, which therefore has to outlive the reader.
    open_.push_back({tag.name, {}});
    change(open_.back().change);
    return true;
  }

  std::string_view source_;
  RichText out_;
  std::vector<Open> open_;
};

}  // namespace

RichText readMarkup(std::string_view text) { return Reader(text).read(); }

RichText withoutMarkup(std::string_view text) {
  RichText out;
  out.text = base::replaceAll(text, kLiteralBracket, "<");
  // Empty text gets no span, just as in readMarkup.
  if (!out.text.empty()) out.spans.push_back({0, out.text.size()});
  return out;
}

std::string escapeMarkup(std::string_view text) { return base::replaceAll(text, "<", kLiteralBracket); }

}  // namespace engine
