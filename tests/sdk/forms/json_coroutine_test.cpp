/*
 * Checks that JSON written in slices equals the text written in one go, and that the list may
 * shrink between slices.
 */
#include "sdk/forms/json_coroutine.h"

#include "sdk/core/json.h"

using namespace sdk;
using base::Value;

TEST(JsonCoroutine, WritesOverSeveralFrames) {
  Value save = Value::list();
  for (int i = 0; i < 1000; ++i)
    save.asList().push_back(Value::map({{"id", i}, {"tags", Value::list({"a", nullptr})}, {"none", Value::map()}}));
  JsonCoroutine writer(save, base::TimeSpan());
  // Starts at one because the call that returns false is a slice too.
  int slices = 1;
  while (writer.MoveNext()) ++slices;
  EXPECT_GT(slices, 50);
  EXPECT_EQ(writer.Text(), Json::Serialize(save));

  JsonCoroutine changed(save, base::TimeSpan());
  changed.MoveNext();
  save.asList().clear();  // a list that gets shorter just ends earlier
  while (changed.MoveNext()) {
  }
  EXPECT_TRUE(changed.Text().ends_with("]"));
}
