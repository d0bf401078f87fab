/*
 * Gives the lower-case text of a sort order; an order without text stays empty.
 */
#include "sdk/forms/guilds.h"

#include "base/text/text.h"

namespace sdk::forms {

base::OptText GuildsUtil::ToFinderService(GuildFieldSort order) {
  base::OptText text = guilds::TextOf(order);
  if (text) text = base::lowerInvariant(*text);
  return text;
}

}  // namespace sdk::forms
