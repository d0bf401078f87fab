/*
 * Lists the fields of a controller and its nested records under the names they have in the
 * authored form.
 */
#include "engine/motion/animator_controller.h"

CITY_TABLE_OF(engine, AnimatorController::Parameter, field<&T::name>("name"), field<&T::kind>("kind"),
              field<&T::value>("value"));
// `value` is compared by the last four kinds of condition; Set and Unset ignore it.
CITY_TABLE_OF(engine, AnimatorController::Condition, field<&T::parameter>("parameter"), field<&T::is>("is"),
              field<&T::value>("value"));
// `after` is in loops of the clip, `seconds` in seconds.
CITY_TABLE_OF(engine, AnimatorController::Transition, field<&T::to>("to"), field<&T::when>("when"),
              field<&T::after>("after"), field<&T::seconds>("seconds"));
CITY_TABLE_OF(engine, AnimatorController::State, field<&T::name>("name"), field<&T::clip>("clip"),
              field<&T::speed>("speed"), field<&T::behaviours>("behaviours"), field<&T::transitions>("transitions"));
CITY_TABLE_OF(engine, AnimatorController, field<&T::parameters>("parameters"), field<&T::states>("states"),
              field<&T::anywhere>("anywhere"));
