/*
 * Decides whether to ask the player for a rating, and runs the dialog that does so.
 * TryPromptUserForAppRating checks a switch, the app version and a cooldown, then opens one screen
 * with two pages. Submitting the stars commits a transaction; five stars lead to the store, and
 * fewer turn the same screen to a page of feedback options, whose choice goes to tracking. The
 * stars and options are small models that find the screen above them, pass taps to it and redraw
 * when it changes, so the selection itself is kept in the screen alone.
 */
#include "game/social/app_rating.h"

#include "base/data/hold.h"
#include "base/tasks/clock.h"
#include "base/tasks/life.h"
#include "base/text/number.h"
#include "engine/device/browser.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/engine_notices.h"
#include "game/shell/local_player_info.h"
#include "game/shell/market.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/app_rating.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/screens/screen.h"
#include "sdk/tasks/task.h"

namespace game {

namespace {
struct Rating {
  static constexpr std::string_view FullName = "Tallmast.Social.AppRatingHelper";
};
using RatingLog = sdk::Log<Rating>;

}  // namespace

// ---- when to ask ---------------------------------------------------------------------------------------------------

bool AppRatingHelper::IsRatingPromptEnabled(const CityRoot& root) {
  // Only the exact text "ON" enables the prompt; a missing setting compares unequal and leaves it
  // off.
  return root.ProtoDB->SettingAsText("rating_prompt_ON_OFF") == "ON";
}

bool AppRatingHelper::IsPlayerEligibleToRateOnDevice(const CityRoot& root, const std::string& buildVersion,
                                                     const std::string& platform) {
  const std::string cooldown = root.ProtoDB->SettingAsText("rating_autopop_cooldown").value_or("");
  int32_t hours = 0;
  // Text that is not a number means no prompt at all, rather than a cooldown of zero hours.
  if (base::parse(cooldown, hours) != base::Parse::Ok) {
    RatingLog::Error("Unable to convert ratingAutopopCooldown={0} to integer", cooldown);
    return false;
  }
  // The history is kept by platform, so a rating on one does not delay the question on another.
  // Without an entry the player may be asked at once.
  const AppRatingData* last = root.LocalPlayerInfo->Blob.AppRatingHistory.TryGetValue(platform);
  if (!last) return true;
  // Both conditions must hold. With a cooldown of 48 hours, that is 172,800 seconds, a player who
  // rated version 1.2 is asked again after two days at the earliest, and then only in a build
  // other than 1.2. The factor 3600.0 makes this a double, so many hours cannot overflow the
  // integer.
  return last->ReleaseVersion != buildVersion &&
         base::offsetNow() - last->LastRating >= base::TimeSpan::exactSeconds(hours * 3600.0);
}

// ---- the screen ----------------------------------------------------------------------------------------------------

class AppRatingViewModel final : public ScreenModel {
 public:
  // Stars are counted from 0 to 4 inside the screen, so 5 is the first value that cannot be a
  // star.
  static constexpr int32_t kNoStar = 5;
  // Not owned: the city root has to outlive the screen, which uses it when submitting and when
  // opening the store.
  const CityRoot* root = nullptr;
  std::string platform, version;

  int32_t StarCount() const { return rating_; }
  int32_t RatingScreen() const { return asksForFeedback_; }  // 0: stars; 1: what could be better
  // These two keys are swapped in the translations, too: "Rating_Feedback_Title" is the question above the stars.
  std::string RatingPromptTitleText() const {
    return asksForFeedback_ ? "Rating_Prompt_Title" : "Rating_Feedback_Title";
  }
  std::string RatingPromptDescText() const { return asksForFeedback_ ? "Rating_Feedback_Desc" : "Rating_Prompt_Desc"; }
  std::string RatingPromptSubmitText() const {
    return asksForFeedback_ ? "Rating_Feedback_Submit" : "Rating_Prompt_Submit";
  }
  std::string RatingPromptCancelText() const { return "Rating_Prompt_Cancel"; }
  // For layouts with a separate page for feedback.
  std::string RatingFeedbackDescText() const { return "Rating_Feedback_Desc"; }
  std::string RatingFeedbackSubmitText() const { return "Rating_Feedback_Submit"; }
  std::vector<std::string> FeedbackOptionLocIDs() const {
    std::vector<std::string> options;
    // The keys count from 1, "Rating_Feedback_Option1" to "Rating_Feedback_Option5", while chosen_
    // and the taps count from 0.
    for (size_t i = 1; i <= chosen_.size(); ++i) options.push_back(optionKey(i));
    return options;
  }
  static std::string optionKey(size_t option) { return "Rating_Feedback_Option" + std::to_string(option); }
  // The first page needs a star; feedback may be sent with no option chosen.
  bool CanSubmit() const { return asksForFeedback_ || rating_ != kNoStar; }

  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    ScreenModel::Initialize(parent, models);
    TrackCount({"dialog", "rating_prompt_dialog", "rating_prompt_view"});
  }
  void OnTap_Star(int32_t star) {
    rating_ = star;
    NotifyAllPropertiesChanged();
  }
  void OnTap_FeedbackChoice(int32_t option) {
    // The test for a negative option comes first, because the cast would turn it into a huge
    // index.
    if (option < 0 || static_cast<size_t>(option) >= chosen_.size()) return;
    chosen_[static_cast<size_t>(option)] ^= true;
    NotifyAllPropertiesChanged();
  }
  bool IsFeedbackIndexSelected(int32_t option) const {
    return option >= 0 && static_cast<size_t>(option) < chosen_.size() && chosen_[static_cast<size_t>(option)];
  }
  void OnTap_Submit() {
    if (asksForFeedback_) return OnTap_FeedbackSubmit();
    OnTap_RatingSubmit();
  }
  void OnTap_RatingSubmit() {
    // A second tap while the transaction is pending is ignored, so one rating is not committed
    // twice.
    if (!isSending_) sdk::LogExceptions(submitStars());
  }
  void OnTap_FeedbackSubmit() {  // "0-2": the first and the third option
    std::string options;
    for (size_t i = 0; i < chosen_.size(); ++i) {
      // The dash goes before each number except the first. If nothing is chosen the text stays
      // empty, and is tracked all the same.
      if (chosen_[i]) options += (options.empty() ? "" : "-") + std::to_string(i);
    }
    TrackCount({"dialog", "feedback_prompt_dialog", "feedback_prompt_submit", options});
    Close();
  }
  void OnTap_RatingCancel() {
    if (asksForFeedback_) {
      TrackCount({"dialog", "feedback_prompt_dialog", "feedback_prompt_dismiss"});
    } else {
      TrackCount({"dialog", "rating_prompt_dialog", "rating_prompt_dismiss"});
    }
    Close();
  }
  void SendUserToStore() {
    const std::string page = MarketURLHelper::GetPlatformMarketURL(sdk::DeviceInfo::Platform(), *root->ProtoDB);
    if (page.empty())
      return RatingLog::Error("There is no store redirect after the apprating for the current platform!");
    if (!engine::openAddress(page)) RatingLog::Error("The store page cannot be opened: {0}", page);
  }

 private:
  base::Task<> submitStars() {
    isSending_ = true;
    // Clears the flag however the coroutine ends, an exception included; otherwise the submit
    // button would stay dead. The reference is tested because the screen may be gone by then.
    base::Hold sendingHold([self = engine::Ref<AppRatingViewModel>(this)] {
      if (self) self->isSending_ = false;
    });
    const int32_t stars = rating_ + 1;
    if (rating_ == kNoStar) RatingLog::Error("Rating should never be higher than 5!");
    // The transaction is given the platform, version and time, but not the number of stars, which
    // goes to tracking below.
    const auto committing =
        root->TransactionProcessor->CommitAsync(std::make_shared<AppRating>(platform, version, base::offsetNow()));
    const TransactionResultPtr result = co_await base::within(life_, committing);
    sendingHold.release();
    // Success decides only whether the stars are tracked. After a refused transaction the player
    // still goes on to the store or the feedback page.
    if (result->IsSuccess())
      TrackCount(
          {.counter = "dialog", .kingdom = "rating_prompt_dialog", .phylum = "rating_prompt_submit", .value = stars});
    if (stars == 5) {
      SendUserToStore();
      co_return Close();
    }
    // The titles, texts and CanSubmit all depend on this flag, hence the notice for all
    // properties.
    asksForFeedback_ = true;
    NotifyAllPropertiesChanged();
    TrackCount({"dialog", "feedback_prompt_dialog", "feedback_prompt_view"});
  }

  int32_t rating_ = kNoStar;
  bool asksForFeedback_ = false, isSending_ = false;
  // Its size sets how many options are listed and which indexes are accepted.
  std::array<bool, 5> chosen_{};
  base::Life life_;
};

// One of the stars, or one of the feedback options.
class RatingChoiceViewModel : public ViewModelBase {
 public:
  // Counts from 1, unlike the screen, so the derived models subtract 1 when they talk to it.
  int32_t Index = 1;
  void onStarted() override {
    // The search starts at the parent and goes upwards. It may find nothing, so each use of
    // screen_ tests it first.
    screen_ = engine::Ref<AppRatingViewModel>(object().parent()->above<AppRatingViewModel>());
    if (screen_) starSubscription_ = screen_->OnProperty("StarCount", [this] { NotifyAllPropertiesChanged(); });
    NotifyAllPropertiesChanged();
  }

 protected:
  engine::Ref<AppRatingViewModel> screen_;

 private:
  base::Subscription starSubscription_;
};

class RatingStarViewModel final : public RatingChoiceViewModel {
 public:
  bool IsSelected() const {
    // If the third star was tapped, StarCount is 2: indexes 1 to 3 are selected, as 2 >= 2 still
    // holds for the third, and 4 is not. Without the test for kNoStar, its value 5 would light up
    // all the stars.
    return screen_ && screen_->StarCount() != AppRatingViewModel::kNoStar && screen_->StarCount() >= Index - 1;
  }
  void OnTap_Star() {
    if (screen_) screen_->OnTap_Star(Index - 1);
  }
};

class AppRatingFeedbackChoiceViewModel final : public RatingChoiceViewModel {
 public:
  // Index is used unshifted here, since the keys count from 1 too.
  std::string LocKey() const { return AppRatingViewModel::optionKey(static_cast<size_t>(Index)); }
  bool IsSelected() const { return screen_ && screen_->IsFeedbackIndexSelected(Index - 1); }
  void OnTap_FeedbackChoice() {
    if (screen_) screen_->OnTap_FeedbackChoice(Index - 1);
  }
};

bool AppRatingHelper::TryPromptUserForAppRating(const CityRoot& root, bool forceSpawn) {
  const std::string version = JXPlugin::GetBundleVersion(), platform = base::nameOf(sdk::DeviceInfo::Platform());
  // Forcing skips both the switch and the cooldown. The result tells whether the dialog was
  // requested, not whether the player rated.
  if (!forceSpawn && !(IsRatingPromptEnabled(root) && IsPlayerEligibleToRateOnDevice(root, version, platform)))
    return false;
  ShowRatingDialog(root, version, platform);
  return true;
}

void AppRatingHelper::ShowRatingDialog(const CityRoot& root, const std::string& buildVersion,
                                       const std::string& platform) {
  // The strings are copied into the lambda, but root is captured by reference and then kept as a
  // pointer.
  ShowScreen<AppRatingViewModel>({"app_rating"}, [=, &root](auto& model) {
    model.root = &root;
    model.platform = platform;
    model.version = buildVersion;
  });
}

}  // namespace game

BINDABLE(AppRatingViewModel, ScreenModel, StarCount, RatingScreen, RatingPromptTitleText, RatingPromptDescText,
         RatingPromptSubmitText, RatingPromptCancelText, RatingFeedbackDescText, RatingFeedbackSubmitText,
         FeedbackOptionLocIDs, CanSubmit, OnTap_Star, OnTap_FeedbackChoice, OnTap_Submit, OnTap_RatingSubmit,
         OnTap_FeedbackSubmit, OnTap_RatingCancel, SendUserToStore);
BINDABLE(RatingChoiceViewModel, ViewModelBase, Index);
BINDABLE(RatingStarViewModel, RatingChoiceViewModel, IsSelected, OnTap_Star);
BINDABLE(AppRatingFeedbackChoiceViewModel, RatingChoiceViewModel, LocKey, IsSelected, OnTap_FeedbackChoice);

namespace game {

void RegisterAppRating() {
  // The common base of the two choice models is left out, as only the derived ones are used as
  // components.
  engine::registerComponents<AppRatingViewModel, RatingStarViewModel, AppRatingFeedbackChoiceViewModel>();
}

}  // namespace game
