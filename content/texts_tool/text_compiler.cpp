/*
 * Compiles the JSON source of one language into a package of strings with their grammar. For each
 * text, named placeholders are replaced by numbers, and the record keeps the names, by which
 * conditions and attributes then find their place. Helpers report a fault by throwing; the loop
 * over the texts catches it, adds file, line and path, and goes on, so that one run shows the
 * faults of all texts. A translation is also compared with the English package and then merged
 * into a copy of it.
 */
#include "content/texts_tool/text_compiler.h"

#include "base/data/json.h"
#include "base/error/error.h"
#include "base/text/text.h"

namespace content {
namespace {

using base::Value;
using namespace sdk::localization;

// Being [[noreturn]], it lets callers go on as if the tested condition held, as placeholderIndex
// does with its pointer.
[[noreturn]] void fail(const std::string& cause) { throw base::BadFormat(cause); }

// "fem plural" or "fem,plural"
LocStringAttributes attributesOf(std::string_view words) {
  LocStringAttributes attributes;
  // Commas count as blanks because wordingFor already splits at blanks: there, several words for
  // one place can only be joined by commas.
  for (const std::string& word : base::split(base::replaceAll(words, ",", " "), " ", base::EmptyParts::Drop)) {
    // Each word is tried as gender, article, case and plural in this order, and the first kind
    // that knows it wins. The flags come after these.
    if (const auto gender = LocaleEnums::GenderFromString(word))
      attributes.SetGender(gender);
    else if (const auto article = LocaleEnums::ArticleFromString(word))
      attributes.SetArticle(article);
    else if (const auto grammaticalCase = LocaleEnums::CaseFromString(word))
      attributes.SetCase(grammaticalCase);
    else if (const auto plural = LocaleEnums::PluralFromString(word))
      attributes.SetPlural(plural);
    else if (word == "possessive")
      attributes.SetFlag(LocStringAttributes::possessiveMask);
    else if (word == "object")
      attributes.SetFlag(LocStringAttributes::objectMask);
    else if (word == "silent")
      attributes.SetFlag(LocStringAttributes::silentMask);
    else if (word == "name")
      attributes.SetFlag(LocStringAttributes::nameMask);
    else
      fail("\"" + word + "\" is not a grammatical word");
  }
  return attributes;
}

bool isName(std::string_view text) {
  if (text.empty() || (text[0] >= '0' && text[0] <= '9')) return false;
  // The cast matters for text beyond ASCII: isalnum is undefined for a negative char.
  for (const char c : text)
    if (!std::isalnum(static_cast<unsigned char>(c)) && c != '_') return false;
  return true;
}

// Numbers the named placeholders in order of appearance.
std::string numberPlaceholders(std::string_view text, LocString& record) {
  std::string out;
  // "{who} gives {what} to {who}" becomes "{0} gives {1} to {0}". Names already in the record keep
  // their numbers, so the wordings of a text share its numbering.
  for (size_t from = 0;;) {
    const size_t open = text.find('{', from);
    // Without a further brace, open is npos and the length is huge; substr then stops at the end
    // of the text, which copies the rest.
    out.append(text.substr(from, open - from));
    if (open == std::string_view::npos) return out;
    const size_t close = text.find('}', open);
    if (close == std::string_view::npos) fail("a placeholder is opened with { but never closed");
    const std::string_view name = text.substr(open + 1, close - open - 1);
    from = close + 1;
    if (!isName(name))
      fail("\"{" + std::string(name) + "}\" is not a placeholder: its name may have only letters, digits and _");
    const int32_t* found = record.NamedParameters.find(name);
    // The next number is the count of names so far. Numbers thus run from 0 without gaps and can
    // index vectors with one element per placeholder.
    const auto index = found ? *found : static_cast<int32_t>(record.NamedParameters.size());
    if (!found) record.NamedParameters.set(std::string(name), index);
    out += "{" + std::to_string(index) + "}";
  }
}

size_t placeholderIndex(const LocString& record, std::string_view name) {
  const int32_t* index = record.NamedParameters.find(name);
  if (!index) fail("the text has no placeholder {" + std::string(name) + "}");
  return static_cast<size_t>(*index);
}

std::string_view textOf(const Value& value) {
  if (!value.isText()) fail("expected a text");
  return value.asText();
}

// "days=singular who=fem,plural" sets a condition for each placeholder; a word without placeholders is described as a
// whole.
std::vector<LocStringAttributes> wordingFor(const LocString& record, std::string_view condition) {
  // A text without placeholders gives one element, from words such as "fem plural".
  if (record.NamedParameters.empty()) return {attributesOf(condition)};
  // With days as 0 and who as 1, "who=fem,plural" fills element 1 and leaves element 0 with
  // default attributes. If a place is given twice, the last one counts.
  std::vector<LocStringAttributes> attributes(record.NamedParameters.size());
  for (const std::string& part : base::split(condition, " ", base::EmptyParts::Drop)) {
    const size_t equals = part.find('=');
    if (equals == std::string::npos) fail("the wording \"" + part + "\" needs the form place=words");
    attributes[placeholderIndex(record, std::string_view(part).substr(0, equals))] =
        attributesOf(std::string_view(part).substr(equals + 1));
  }
  return attributes;
}

LocString compile(const Value& source, LocPackage& package) {
  LocString record;
  if (source.isText()) {
    record.Value = package.AddStringData(numberPlaceholders(source.asText(), record));
    return record;
  }
  if (!source.isMap()) fail("expected a text or a record with \"text\"");
  // Compiled before the other fields, wherever it stands in the source, because "asks" and "forms"
  // look up the placeholders that it defines.
  record.Value = package.AddStringData(numberPlaceholders(textOf(source["text"]), record));
  for (const auto& [field, value] : source.asMap()) {
    if (field == "text") continue;
    if (field == "is") {
      record.Attributes = attributesOf(textOf(value));
    } else if (field == "asks" && value.isMap()) {
      // One element per placeholder, in the order of their numbers; those that "asks" does not
      // mention keep default attributes.
      record.ReplacementAttributes.resize(record.NamedParameters.size());
      for (const auto& [placeholder, words] : value.asMap()) {
        record.ReplacementAttributes[placeholderIndex(record, placeholder)] = attributesOf(textOf(words));
      }
    } else if (field == "forms" && value.isMap()) {
      for (const auto& [condition, wording] : value.asMap()) {
        LocVariationEntry variation;
        variation.Attributes = wordingFor(record, condition);
        // A wording may leave out placeholders of the text but not add any. A new name would make
        // the count grow, and the vectors sized by the earlier count would no longer fit.
        const size_t places = record.NamedParameters.size();
        variation.StringValue = package.AddStringData(numberPlaceholders(textOf(wording), record));
        if (record.NamedParameters.size() != places)
          fail("the wording for \"" + condition.str() + "\" has a placeholder that the text lacks");
        record.Variations.push_back(std::move(variation));
      }
    } else {
      fail("\"" + field.str() + "\" is not a field of a text");
    }
  }
  return record;
}

// What a translator may have misspelt.
void compareWithEnglish(const LocString& translation, const LocString* english) {
  if (!english) fail("there is no such text in en_US.json");
  // Names are compared, not numbers, since a translation numbers its placeholders in its own
  // order. One that leaves out an English placeholder is accepted.
  for (const auto& [name, index] : translation.NamedParameters) {
    if (english->NamedParameters.contains(name)) continue;
    std::string known;
    for (const auto& [other, otherIndex] : english->NamedParameters)
      known += (known.empty() ? "{" : ", {") + other + "}";
    fail("the English text has no placeholder {" + name + "}" + (known.empty() ? "" : ", only " + known));
  }
}

LocPackage compileAll(std::string_view source, const std::string& file, const WantedBundles& wanted,
                      const LocPackage* english) {
  // A file that cannot be parsed fails at once, as there are no single texts to report on yet.
  const Value bundles = base::parseAuthoredJson(source, file);
  if (!bundles.isMap()) fail(file + ": expected bundles of texts");
  LocPackage package;
  std::string faults;
  // The path of bundle and key serves twice: to find the line in the source and to name the text
  // in the message.
  const auto addFault = [&](const std::vector<std::string_view>& path, const std::string& cause) {
    faults += (faults.empty() ? "" : "\n") + file + ":" + std::to_string(base::lineOfMember(source, path)) + ": " +
              base::join(std::vector<std::string>(path.begin(), path.end()), "/") + ": " + cause;
  };
  for (const auto& [name, texts] : bundles.asMap()) {
    // Skipped before any check, so faults in an unwanted bundle are not reported by this call.
    if (!wanted(name)) continue;
    if (!texts.isMap()) {
      addFault({name}, "expected keys with their texts");
      continue;
    }
    LocBundle bundle;
    for (const auto& [key, text] : texts.asMap()) {
      // Caught for each text, so the next ones are still compiled. The record is stored only after
      // the comparison with English has passed.
      try {
        LocString record = compile(text, package);
        if (english) compareWithEnglish(record, english->Find(name, key));
        bundle.Strings.set(key.str(), std::move(record));
      } catch (const base::Error& error) {
        addFault({name, key}, error.message());
      }
    }
    package.Bundles.set(name.str(), std::move(bundle));
  }
  // One fault is enough to refuse the whole package, so strings already added for a faulty text
  // never reach the caller.
  if (!faults.empty()) fail(faults);
  return package;
}

}  // namespace

LocPackage compileTexts(std::string_view source, const std::string& file, const WantedBundles& wanted) {
  // Without an English package there is nothing to compare with.
  return compileAll(source, file, wanted, nullptr);
}

LocPackage compileTranslation(std::string_view source, const std::string& file, const WantedBundles& wanted,
                              const LocPackage& english) {
  // A copy, so the caller can use the same English package for further languages. It must have
  // been compiled with the same `wanted`: a bundle missing from it would make each of its
  // translated texts a fault.
  LocPackage package = english;
  package.Merge(compileAll(source, file, wanted, &english));
  return package;
}

}  // namespace content
