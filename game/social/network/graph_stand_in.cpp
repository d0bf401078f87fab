/*
 * Answers questions to the social network with requests to the local services. Ask puts its fields
 * into the query, Invite writes a JSON body and may first wait for the player's consent; both end
 * in send, which adds the access token and starts the request. A coroutine then waits for its end
 * and turns data or failure into a Reply for the same callback.
 */
#include "game/social/network/graph_stand_in.h"

#include "base/data/json.h"
#include "base/io/url.h"
#include "sdk/tasks/task.h"

namespace game {

using base::Value;

static SocialGraph::Reply replyOf(const sdk::Task<sdk::WebResult>& request) {
  if (!request.succeeded() || !request.value().IsSuccessful() || !request.value().Response)
    return {.Error = "The social network does not answer."};
  const base::OptText& text = request.value().Response->Text;
  try {
    const Value result = base::parseJson(text.value_or(""));
    // An "error" that is not a text leaves Error empty and stays readable in Result.
    const Value* error = result.find<base::Kind::Text>("error");
    return {.Error = error ? base::OptText(std::string(error->asText())) : std::nullopt, .Result = result, .Raw = text};
  } catch (const base::Error& error) {
    return {.Error = error.message(), .Raw = text};
  }
}

static base::Task<> answerWhenSent(sdk::Task<sdk::WebResult> request, SocialGraph::OnReply onReply) {
  co_await sdk::WaitForEnd(request);
  onReply(replyOf(request));
}

void SocialGraphStandIn::send(sdk::WebMethod method, const std::string& path, base::OptText body, OnReply onReply) {
  const auto token = network_->CurrentAccessToken();
  const auto request = web_->CreateRequest(method, services_ + "network/" + path, std::move(body));
  // This runs inside the call itself, so onReply can be called before Ask returns.
  if (!token || !request) return onReply({.Error = "No player is logged in."});
  request->Call.Headers.set("Network-Token", base::encodeUrlPart(token->TokenString));
  sdk::LogExceptions(answerWhenSent(request->Send(), std::move(onReply)));
}

void SocialGraphStandIn::Ask(const std::string& method, const std::string& path, Fields fields, OnReply onReply) {
  std::string address = path;
  for (const auto& [name, value] : fields) {
    // A path may bring its own query: with limit=5, "me" becomes "me?limit=5" and "me?a=1" becomes
    // "me?a=1&limit=5".
    address += address.find('?') == std::string::npos ? '?' : '&';
    address += base::encodeUrlPart(name) + "=" + base::encodeUrlPart(value);
  }
  send(method == "DELETE" ? sdk::WebMethod::Delete : sdk::WebMethod::Get, address, std::nullopt, std::move(onReply));
}

void SocialGraphStandIn::Invite(Invitation invitation, OnReply onReply) {
  Value to = Value::list();
  for (const std::string& recipient : invitation.Recipients) to.asList().push_back(recipient);
  // Written before the invitation is moved away. The title is not sent; AskPlayer can still show
  // it.
  const std::string body = base::writeJson(Value::map(
      {{"message", invitation.Message}, {"data", invitation.Data}, {"to", to}, {"filter", invitation.Filter}}));
  sdk::LogExceptions(askAndInvite(std::move(invitation), body, std::move(onReply)));
}

base::Task<> SocialGraphStandIn::askAndInvite(Invitation invitation, std::string body, OnReply onReply) {
  if (AskPlayer) {
    const auto prompt = AskPlayer(invitation);
    const bool isWanted = co_await prompt.inlined();
    if (!isWanted) co_return onReply({.Cancelled = true});
  }
  send(sdk::WebMethod::Post, "apprequests", std::move(body), std::move(onReply));
}

}  // namespace game
