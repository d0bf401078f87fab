#include "game/shell/short_number.h"

#include <algorithm>

#include "base/text/number.h"
#include "game/shell/words.h"

namespace game {

std::string ShortNumber(int64_t number) {
  struct Form {
    int64_t from;
    double unit;
    const char *form, *key;
  };
  constexpr Form kForms[] = {{100'000'000'000, 1e9, "N0", "NumBillions"},
                             {10'000'000'000, 1e9, "N1", "NumBillions"},
                             {1'000'000'000, 1e9, "N2", "NumBillions"},
                             {100'000'000, 1e6, "N0", "NumMillions"},
                             {10'000'000, 1e6, "N1", "NumMillions"},
                             {1'000'000, 1e6, "N2", "NumMillions"},
                             {100'000, 1e3, "N0", "NumThousands"},
                             {10'000, 1e3, "N1", "NumThousands"},
                             {INT64_MIN, 1, "N0", "Num"}};
  const Form& form = *std::ranges::find_if(kForms, [&](const Form& f) { return number >= f.from; });
  const double shown = static_cast<double>(number) / form.unit;
  return T("Dialogs", form.key, {{"num", base::Any(base::toText(shown, form.form, playersCulture()))}});
}

}  // namespace game
