#include "game/screens/levels/level_review_dialog.h"

#include <map>

#include "engine/types/type.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/online/backend/ownership.h"
#include "game/online/levels/user_level_rating.h"
#include "game/screens/levels/level_views.h"

using namespace engine;

namespace game {

// What players wrote before leaving, by player and level
static std::map<std::pair<std::string, std::string>, LevelReviewDialog::Review> unsent;

static Task<Response<UserLevelRating::Held>> FetchOwnReview(std::string levelId) {
    const ScopedSpinner spinner({"parse_popup_userinfo", "Checking user info..."});
    FirebaseAnalyticsUtility::LogCurrentScreen("opening_review_submission");
    const auto own = co_await UserLevelRating::GetByLevelAndCurrentUser(std::move(levelId), CloudFuncOptions::ErrorPopup);
    FirebaseAnalyticsUtility::LogCurrentScreen(own.Success() ? "opening_review_submission_success"
                                                             : "opening_review_submission_failed");
    co_return own;
}

Task<bool> LevelReviewDialog::OpenReviewSubmission(HeldLevel level) {
    if (const bool signedIn = co_await RequireUser(); !signedIn) co_return false;
    const auto own = co_await FetchOwnReview(level->Id());
    if (!own.Success()) co_return false;
    auto& dialog = Spawn<LevelReviewDialog>();
    dialog.levelID_ = level->Id();
    if (const auto& review = own.Value()) dialog.sent_ = {review->Rating(), review->Text()};
    const auto left = unsent.find({Ownership::Player(), level->Id()});
    dialog.shown_ = left == unsent.end() ? dialog.sent_ : left->second;
    co_return co_await dialog.WaitForResult<bool>();
}

void LevelReviewDialog::Fill() {
    for (int stars = 1; stars <= kMostStars; stars++) {
        const auto button = Part("stars").AddNew<doc::Button>();
        button->SetName("star-" + std::to_string(stars));
        button->Class("flat");
        AddBox(*button, "star");
        OnClick(button->Name(), [this, stars] { ShowStars(shown_.rating = stars); });
        WireCallback<doc::PointerEnter>(button, [this, stars](doc::PointerEnter&) { ShowStars(stars); });
        WireCallback<doc::PointerLeave>(button, [this](doc::PointerLeave&) { ShowStars(shown_.rating); });
    }
    ShowStars(shown_.rating);
    Part<doc::TextField>("review").SetQuietly(shown_.text);
    ShowPart("review", OnlineChat::IsAllowed());
    OnClick("cancel-review", [this] { Close(); });
    OnClick("send-review", [this] { StartRoutine(Submit()); });
    Part("star-3").Focus();
}

bool LevelReviewDialog::ConfirmClose() {
    if (IsWired()) shown_.text = Part<doc::TextField>("review").Value();
    const std::pair key(Ownership::Player(), levelID_);
    if (shown_ == sent_) unsent.erase(key);
    else unsent[key] = shown_;
    return true;
}

void LevelReviewDialog::ShowStars(int stars) {
    for (const auto& button : Part("stars").Children()) button->Children().front()->Class("unlit", button->Index() >= stars);
}

Task<> LevelReviewDialog::Submit() {
    Part("send-review").Enable(false);
    const Review review{shown_.rating, Part<doc::TextField>("review").Value()};
    const auto saved =
        co_await UserLevelRating::SaveReview(levelID_, review.rating, review.text, CloudFuncOptions::ErrorPopup, Life());
    if (IsGone()) co_return;
    Part("send-review").Enable(true);
    if (saved.Success()) sent_ = review, SetResult(true), Close();
}

void LevelReviewDialog::Describe(Type<LevelReviewDialog>& t) {
    t.Name("KRB.OnlineLevelStore.LevelReviewDialog").Base<StoreDialog>();
}

}  // namespace game
