// Reads records from JSON text without building a tree. The caller asks for the members it expects; others are skipped:
//
//   for (const std::string& name : reader.ReadObject(true)) {
//     if (name == "coins") coins = reader.ReadInt64().value_or(0);
//   }
//
// Throws on unexpected input, with the position and what was expected there. Null is always read as nullopt. Positions
// count UTF-16 units.
#pragma once

#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>

#include "base/data/names.h"
#include "base/error/error.h"
#include "base/text/text.h"

namespace game::lightweight_json {

enum class Token : int32_t {
  EndOfInput,
  InvalidJson,
  ObjectStart,
  ObjectEnd,
  ArrayStart,
  ArrayEnd,
  Colon,
  Comma,
  String,
  Number,
  True,
  False,
  Null
};

class UnexpectedTokenException : public base::Error {
 public:
  UnexpectedTokenException(lightweight_json::Token token, int32_t position, std::string expected);
  std::string_view name() const noexcept override { return "UnexpectedTokenException"; }
  const lightweight_json::Token Token;
  const int32_t Position;
  const std::string Expected;
};

class UnexpectedEndOfInputException : public base::Error {
 public:
  explicit UnexpectedEndOfInputException(std::string beingParsed);
  std::string_view name() const noexcept override { return "UnexpectedEndOfInputException"; }
  const std::string BeingParsed;
};

class JsonStringReader;

// Iterates over the values of an object or array. Skips a value that the caller has not read.
class Steps {
 public:
  Steps(JsonStringReader& reader, bool object);
  bool next(std::string* name, Token* element);

 private:
  enum class State { Start, AfterValue, AfterComma, End };
  void finishValue();
  bool hold(std::string* name, Token* element);

  JsonStringReader* reader_;
  bool object_;
  size_t begin_;
  State state_ = State::Start;
  size_t value_ = std::string_view::npos;  // start of the current value
  bool first_ = true;
};

// An object's member names, or the tokens of an array's elements, read during iteration. False if ReadObject or
// ReadArray found null.
template <class T>
class Sequence {
 public:
  Sequence() = default;  // an empty sequence
  static Sequence none() {
    Sequence sequence;
    sequence.present_ = false;
    return sequence;
  }
  explicit Sequence(Steps steps) : steps_(steps) {}
  explicit operator bool() const { return present_; }

  class iterator {
   public:
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    explicit iterator(std::optional<Steps> steps) : steps_(steps) { ++*this; }
    const T& operator*() const { return value_; }
    iterator& operator++() {
      if constexpr (std::is_same_v<T, Token>) {
        if (steps_ && !steps_->next(nullptr, &value_)) steps_.reset();
      } else {
        if (steps_ && !steps_->next(&value_, nullptr)) steps_.reset();
      }
      return *this;
    }
    void operator++(int) { ++*this; }
    friend bool operator==(const iterator& at, std::default_sentinel_t) { return !at.steps_; }

   private:
    std::optional<Steps> steps_;
    T value_{};
  };
  iterator begin() const { return iterator(steps_); }  // every loop starts at the opening bracket
  std::default_sentinel_t end() const { return {}; }

 private:
  std::optional<Steps> steps_;
  bool present_ = true;
};

class JsonStringReader {
 public:
  // The text must outlive the reader.
  explicit JsonStringReader(std::string_view input) : input_(input) {}
  JsonStringReader(std::string_view input, int32_t offset, int32_t length);

  int32_t Position() const {  // counts on from the last answer, so it may be asked at every element
    if (at_ < countedBytes_) countedBytes_ = countedUnits_ = 0;
    countedUnits_ += base::unitAt(input_.substr(countedBytes_), at_ - countedBytes_);
    countedBytes_ = at_;
    return static_cast<int32_t>(countedUnits_);
  }
  void SetPosition(int32_t position) { at_ = base::byteAt(input_, static_cast<size_t>(position)); }

  Token CurrentToken();  // the next token; only skips blanks
  Sequence<std::string> ReadObject(bool returnEmptyOnNull);
  Sequence<Token> ReadArray(bool returnEmptyOnNull);
  std::optional<bool> ReadBool();
  base::OptText ReadString();
  std::optional<int64_t> ReadInt64();
  std::optional<double> ReadDouble();
  bool Skip();  // skips one value; false, without moving, if there is none

 private:
  friend Steps;
  [[noreturn]] void unexpected(const char* expected);
  bool readNull();
  std::string_view word() const;  // up to the next delimiter
  void readText(std::string* text);

  std::string_view input_;
  size_t at_ = 0;
  mutable size_t countedBytes_ = 0, countedUnits_ = 0;
  int depth_ = 0;
};

}  // namespace game::lightweight_json

template <>
struct base::Names<game::lightweight_json::Token> {
  using enum game::lightweight_json::Token;
  static constexpr EnumName list[] = {{"EndOfInput", EndOfInput},
                                      {"InvalidJson", InvalidJson},
                                      {"ObjectStart", ObjectStart},
                                      {"ObjectEnd", ObjectEnd},
                                      {"ArrayStart", ArrayStart},
                                      {"ArrayEnd", ArrayEnd},
                                      {"Colon", Colon},
                                      {"Comma", Comma},
                                      {"String", String},
                                      {"Number", Number},
                                      {"True", True},
                                      {"False", False},
                                      {"Null", Null}};
};
