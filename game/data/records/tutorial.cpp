/*
 * Lists the stored fields of tutorial steps, macros and lessons, each with its text name and a
 * wire number that is unique within its table.
 */
#include "game/data/records/tutorial.h"

#include "game/data/records/field_facts.h"

CITY_TABLE(ProtoAction, field<&T::actionType>("actionType").wire(1), field<&T::skip>("skip").wire(2),
           field<&T::protoId>("protoId").wire(3), field<&T::locator>("locator").wire(4),
           field<&T::integer>("integer").wire(5), field<&T::durationSeconds>("durationSeconds").wire(6),
           field<&T::text>("text").wire(7), field<&T::milestone>("milestone").wire(8),
           field<&T::header>("header").wire(9), field<&T::body>("body").wire(10));

CITY_TABLE(ProtoActionSequenceMacro, field<&T::actions>("actions").wire(10));

// `skipped` has no row because it is never stored. The wire numbers have gaps, so give a new field
// a free number instead of counting rows.
CITY_TABLE(ProtoFTUE, field<&T::spawnsFrom>("spawnsFrom").wire(4).about(&kRefersTo<ProtoFTUE>),
           field<&T::startState>("startState").wire(6), field<&T::startLevel>("startLevel").wire(7),
           field<&T::flag>("flag").wire(8), field<&T::job>("job").wire(9),
           field<&T::notSkippable>("notSkippable").wire(10), field<&T::feature>("feature").wire(11),
           field<&T::actions>("actions").wire(28));
