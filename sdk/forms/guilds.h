// Helpers of the teams client under their promised API.
#pragma once

#include "sdk/services/guilds/guild_operations.h"

namespace sdk::forms {

// The service's answer after creating something; only the first object is used.
template <class T>
struct GuildCreateSuccess {
  int64_t Id = 0;
  std::string Location;
  T Object{};

  // The `reader` gets the JSON under "object" and its result becomes `Object`. No result is
  // returned if there is no first object; other failures leave as exceptions from the calls below.
  template <class F>
  static std::optional<GuildCreateSuccess> Parse(const base::Value& json, F reader) {
    // If "objects" is not a list, null stands in for it, so FirstCreated only gets answers with a
    // list and both cases end in the one null check below.
    const base::Value first = json["objects"].isList() ? guilds::FirstCreated(json) : base::Value();
    if (first.isNull()) return std::nullopt;
    // The braces are evaluated from left to right, so the location is read before `reader` runs.
    // `Id` holds 0 until the next statement fills it.
    GuildCreateSuccess made{0, CollectionsUtil::GetString(first, "location"), reader(first["object"])};
    // The id is read last, so `reader` has already run if this throws.
    made.Id = CollectionsUtil::GetLongOrThrow(first, "id");
    return made;
  }
  template <class F>
  static std::optional<GuildCreateSuccess> Parse(const std::string& text, F reader) {
    return Parse(ReadJson(text), reader);
  }
  // `Id` is written as a string: 42 becomes "42" in quotes. As "object" is just the text "...",
  // the created object cannot be restored from this output.
  base::Value ToJson() const {  // for the log, so without the object
    return base::Value::map({{"id", std::to_string(Id)}, {"location", Location}, {"object", "..."}});
  }
  std::string ToString() const { return sdk::JsonText(ToJson()); }
};

// Has no state: every function is static and hands its work to the service helpers. The Parse
// functions for requests differ in what they make of a success: a value from a reader, a plain
// result, or an enum looked up by the answer's code.
struct GuildsUtil {
  using GuildResponse = guilds::GuildResponse;

  // ---- names used by the service ----
  template <class E>
  using Known = base::OrderedMap<std::string, E>;
  // Returns a reference, but ParseDataResponse takes its table by value, so each request works on
  // a copy and cannot change the shared table.
  static const ServiceErrorTable<GuildError>& GuildErrors() { return ErrorTableOf<GuildError>(); }
  // Each call builds a new map through `known`, as do the three functions below, so keep the
  // result rather than calling again in a loop.
  static Known<RequestJoinGuildResponseCode> GuildSuccessCodes() { return known<RequestJoinGuildResponseCode>(); }
  static Known<GuildInviteStatus> GuildInviteStatuses() { return known<GuildInviteStatus>(); }
  static Known<GuildPresenceStatus> GuildPresenceStatuses() { return known<GuildPresenceStatus>(); }
  static Known<GuildRole> GuildRoles() { return known<GuildRole>(); }

  static std::vector<std::string> ToGuildServiceFlags(GuildRole roles) { return guilds::NamesOf(roles); }
  // The argument's enum picks the overload. Roles give a plain string, while a sort order or
  // result format may have no text, which callers must check for.
  static std::string ToGuildService(GuildRole roles) { return guilds::TextOf(roles); }
  static base::OptText ToGuildService(GuildFieldSort order) { return guilds::TextOf(order); }
  static base::OptText ToFinderService(GuildFieldSort order);  // "asc", "desc"
  static base::OptText ToGuildService(GuildResultFormat format) { return guilds::TextOf(format); }
  static base::Value ToJson(const guilds::Transactions& transactions) { return sdk::ToJson(transactions); }

  // ---- answers of the service ----
  template <class E, class F>
  static auto ParseDataResponse(Task<StringResult> request, ServiceErrorTable<E> errors, E unknown, E internal,
                                F reader) {
    // The lambda keeps its own copy of `reader`, as the request may finish after this function has
    // returned. Anything the reader itself refers to must live that long too. It sees only the
    // answer's `Data`, not the code or message.
    return ServiceUtils::ExtractResponse(
        std::move(request), std::move(errors), unknown, internal,
        [reader](const base::OptText& reply) { return reader(GuildResponse::ParseSuccess(reply).Data); });
  }
  template <class E>
  static Task<Result<E>> ParseDataResponse(Task<StringResult> request, ServiceErrorTable<E> errors, E unknown,
                                           E internal) {
    // Without a reader there is nothing to extract, so the result only tells success or an error
    // of type E.
    return ServiceUtils::CheckIfResponseSuccessful(std::move(request), std::move(errors), unknown, internal);
  }
  // For answers whose code is the result.
  template <class E, class Success>
  static auto ParseDataResponse(Task<StringResult> request, ServiceErrorTable<E> errors, E unknown, E internal,
                                Known<Success> successes) {
    return ServiceUtils::ExtractResponse(std::move(request), std::move(errors), unknown, internal,
                                         [successes](const base::OptText& reply) {
                                           // The map is captured by value for the same reason as a
                                           // reader: the lambda can run after the caller's map is
                                           // gone.
                                           const GuildResponse answer = GuildResponse::ParseSuccess(reply);
                                           const std::string code = answer.Code.value_or("");
                                           // A missing code counts as "" and is looked up like any
                                           // other. For a code that is not in the map, the
                                           // exception joins code and message: "X" with "Y" gives
                                           // "X-Y", and both missing gives "-".
                                           if (!successes.contains(code))
                                             throw base::BadOperation(code + "-" + answer.Message.value_or(""));
                                           return successes.at(code);
                                         });
  }
  template <class F>
  static auto ParseGuildResponse(Task<StringResult> request, F reader) {
    return ParseDataResponse(std::move(request), GuildErrors(), GuildError::Unknown, GuildError::Internal, reader);
  }
  static Task<Result<GuildError>> ParseGuildResponse(Task<StringResult> request) {
    return ParseDataResponse(std::move(request), GuildErrors(), GuildError::Unknown, GuildError::Internal);
  }
  static base::Value ParseReadOnlyDictionary(const base::Value& json) { return guilds::ValuesIn(json); }
  static guilds::Currencies ParseIntReadOnlyDictionary(const base::Value& json) {
    return FromJson<guilds::Amounts>(json);
  }
  // Gives two results: the roles as the return value, and `names`, which is passed on by reference
  // so that RolesIn can change the caller's list.
  static GuildRole ParseCustomRoles(const base::Value& list, std::vector<std::string>& names) {
    return guilds::RolesIn(list, names);
  }

 private:
  template <class E>
  static Known<E> known() {
    Known<E> all;
    // The list holds plain numbers, hence the cast back to E. The names become the keys, so codes
    // from the service can be looked up as text.
    for (const base::EnumName& one : base::Names<E>::list) all.set(std::string(one.name), static_cast<E>(one.value));
    return all;
  }
};

}  // namespace sdk::forms
