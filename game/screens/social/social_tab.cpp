#include "game/screens/social/social_tab.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/input/screen.h"
#include "engine/types/type.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/disable_legacy_ui.h"
#include "game/framework/ui/menu_keys.h"
#include "game/online/backend/account.h"
#include "game/online/backend/home_server.h"
#include "game/screens/collection/reward_progression.h"
#include "game/screens/customisation/inspector_menu.h"
#include "game/screens/social/share_photo.h"
#include "game/screens/social/social_points.h"
#include "game/shell/notifications/notifications_manager.h"

using namespace engine;

namespace game {
namespace {

// The points must be the same as for these parts in screens/customisation.
constexpr RewardPreview kRewards[] = {
    {5, "Exhaust Flames", "flames", 0.1f}, {25, "Adjustable Suspension", "spring", 0.3f},
    {50, "Parts Colors", "paint", 0.5f},   {75, "Patrol Lights", "patrol", 0.7f},
    {100, "Custom Tyres", "tyre", 0.9f},
};
constexpr float kProgressionMax = 100;

constexpr const char *kPhotoKey = "SHARE_PHOTO", *kFreePhotos = "IGNORE_CD";
constexpr int kFreeInARow = 3, kPhotoPoints = 1;

constexpr const char* kInviteKey = "FRIEND_INVITE";
constexpr int kInvitePoints = 2;

int CooldownFor(int players) { return SocialPoints::IsDebugMode() ? 90 : players; }  // seconds between two rewards
int PhotoRest() { return CooldownFor(43'200); }
int InviteRest() { return CooldownFor(86'400); }

int FreePhotos() {
    const bool isRested = SocialPoints::CooldownLeft(kPhotoKey, PhotoRest()) <= 0;
    return isRested ? kFreeInARow : Preferences::Int(kFreePhotos, kFreeInARow);
}
int PhotoCooldown() { return FreePhotos() > 0 ? 0 : PhotoRest(); }

void AnnounceNextReward() {
    if (auto* notifications = GameNotificationsManager::Instance())
        notifications->SendNotification("Your photo sharing reward is now available!", "Share a photo to earn your reward.",
                                        DateTime::Now().Local().After(PhotoRest()), {},
                                        true);  // shown even if the game has ended by then
}

void ShowPoints(doc::Element& panel, float number, float onBar) {
    const RewardProgression bar{kRewards};
    bar.UpdateRewardProgressionBar(*panel.Find("social-markers"), bar.CalculateSliderValue(onBar, kProgressionMax));
    WriteText(panel, "social-points-value", std::to_string(int(std::nearbyint(number))));
}

}  // namespace

void SocialTab::OnWired() {
    OnClick("social-login-btn", [this] { SignIn([this] { Refresh(); }); });
    OnClick("social-reward-sharephoto", [this] { SharePhoto().Forget(); });
    OnClick("social-claim-btn", [this] { ClaimUnclaimed().Forget(); });
    if (!Panel().Find("social-thank-btn")) return;  // the screen after a run only has the parts above
    OnClick("social-save-photo", [this] { SavePhoto().Forget(); });
    OnClick("social-reward-invite", [this] { InviteFriends().Forget(); });
    OnClick("social-thank-btn", [] {
        DialogUtil::ShowTextInputDialog({"social_who_invited", "Who invited you? Type their name here."},
                                        [](std::string name) { SocialPoints::ThankFriend(std::move(name)).Forget(); },
                                        {.confirmKey = {"OK", "OK"}});
    });
}

void SocialTab::Refresh() {
    if (refreshing_.Done()) refreshing_ = RefreshConnectState();
}

Task<> SocialTab::RefreshConnectState() {
    const bool valid = co_await HasAccount();
    if (valid) co_await ParseAccountAPI::RefreshUser();  // the backend may have granted something since the login
    if (IsDestroyed() || Menu().IsClosing()) co_return;  // the screen may be gone: after a run, many press DONE at once
    ShowGate("social-gate", !valid);
    ShowElement(Panel(), "social-content", valid);
    if (!valid) co_return;
    UpdateProgression();
    AlertUnclaimedSocialPoints();
}

void SocialTab::UpdateProgression() {
    const int points = SocialPoints::Claimed(), unclaimed = SocialPoints::Unclaimed();
    const int before = std::exchange(points_, points).value_or(points);
    if (before != points) countedFrom_ = before, countingSince_ = before < points ? Time::Real() : -1;
    if (countingSince_ < 0) ShowPoints(Panel(), float(points), float(points));
    ShowElement(Panel(), "social-claim-btn", unclaimed > 0);
    WriteText(Panel(), "social-unclaimed", fmt::format("+{}", unclaimed));
    ShowElement(Panel(), "social-unclaimed", unclaimed > 0);
    Reward_InspectorMenu::Refresh();  // the garage may be open below this screen
}

// The number counts up first, then the bar grows.
void SocialTab::CountUp() {
    if (countingSince_ < 0) return;
    constexpr double kNumber = 0.5, kNumberTakes = 1, kBar = 1.5, kBarTakes = 2;  // seconds
    const double age = Time::Real() - countingSince_;
    const auto counted = [&](double begins, double takes) {
        return Lerp(float(countedFrom_), float(*points_), Clamp01(float((age - begins) / takes)));
    };
    ShowPoints(Panel(), counted(kNumber, kNumberTakes), counted(kBar, kBarTakes));
    if (age > kBar + kBarTakes) countingSince_ = -1;
}

void SocialTab::AlertUnclaimedSocialPoints() {
    if (!asksToClaim || !alertUnclaimed_ || SocialPoints::Unclaimed() <= 0) return;
    DialogUtil::ShowConfirmationDialog(
        LanguageKey("claimable_social_points", "YOU HAVE {0} SOCIAL POINTS AVAILABLE TO CLAIM!")
            .With(SocialPoints::Unclaimed()),
        [self = Ref(this)] {
            if (self) self->ClaimUnclaimed().Forget();
        },
        {"Claim", "Claim"}, {"Remind me Later", "Remind me Later"}, [] { alertUnclaimed_ = false; });
}

Task<> SocialTab::ClaimUnclaimed() {
    co_await SocialPoints::ReceiveUnclaimed();
    if (!IsDestroyed()) UpdateProgression();
}

// ---- Friends. How an invitation reaches them is up to the player.

Task<> SocialTab::InviteFriends() {
    const auto user = ParseAccountAPI::User();
    if (!user) co_return;
    const auto claim = [self = Ref(this)] {
        if (self) self->ClaimInvitation().Forget();
    };
    if (SocialPoints::DebugClaimGate(claim)) co_return;
    const std::string server = HomeServer::Invitation();
    Screen::SetClipboard(Language::GetTranslation(
        server.empty() ? LanguageKey("invitation", "Play Gravelmaw. Come join me! My name there is {0}.").With(user->Name())
                       : LanguageKey("invitation_with",
                                     "Play Gravelmaw. Come join me! My name there is {0}. Start it with: ./play --with {1}")
                             .With(user->Name(), server)));
    StandaloneNotificationUI::ShowNotification(
        Language::GetTranslation({"invitation_copied", "Invitation copied"}),
        Language::GetTranslation({"invitation_copied_where", "Paste it where your friends are."}));
    claim();
}

Task<> SocialTab::ClaimInvitation() {
    if (co_await SocialPoints::ReceiveReward(kInviteKey, kInvitePoints, InviteRest()) && !IsDestroyed()) UpdateProgression();
}

// ---- Photos. The first three count at once; then one in twelve hours does.

Task<> SocialTab::SharePhoto() {
    const auto claim = [self = Ref(this)] {
        if (self) self->ClaimPhoto().Forget();
    };
    if (SocialPoints::DebugClaimGate(claim) || std::exchange(sharing_, true)) co_return;
    TokenBucket::Token truckAlone = DisableLegacyUI::DisableUI();
    Menu().Hide();
    bool isOnline = false;
    try {
        co_await RealSeconds(0.25);  // until the main menu has faded out
        isOnline = (co_await SharePhoto::UploadScreenAsync()).Success();
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
    }
    truckAlone.Dispose();
    if (!IsDestroyed() && !Menu().IsClosing()) Menu().Show();
    if (isOnline) co_await ClaimPhoto();
    if (!IsDestroyed()) sharing_ = false;
}

Task<> SocialTab::ClaimPhoto() {
    const int free = FreePhotos();
    if (co_await SocialPoints::ReceiveReward(kPhotoKey, kPhotoPoints, PhotoCooldown())) {
        Preferences::Set(kFreePhotos, std::max(free - 1, 0));
        if (PhotoCooldown() > 0) AnnounceNextReward();
    }
    if (!IsDestroyed()) UpdateProgression();
}

Task<> SocialTab::SavePhoto() {
    if (std::exchange(sharing_, true)) co_return;
    TokenBucket::Token truckAlone = DisableLegacyUI::DisableUI();
    Menu().Hide();
    bool saved = false;
    try {
        co_await RealSeconds(0.25);  // until the main menu has faded out
        saved = co_await SharePhoto::SaveScreenAsync();
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
    }
    truckAlone.Dispose();
    if (IsDestroyed()) co_return;
    if (!Menu().IsClosing()) Menu().Show();
    sharing_ = false;
    // A dialog, since a card would cover the menu's tabs.
    DialogUtil::ShowInfoDialog(saved ? LanguageKey("photo_saved_in", "Photo saved. It is in your Pictures folder.")
                                     : LanguageKey("photo_not_shared", "The photo could not be saved."));
}

void SocialTab::ShowPhotoBadge() {
    const int seconds = int(std::ceil(SocialPoints::CooldownLeft(kPhotoKey, PhotoCooldown())));
    if (std::exchange(shownSeconds_, seconds) == seconds) return;
    WriteText(Panel(), "social-reward-sharephoto-badge",
              seconds > 0 ? fmt::format("{:02}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60)
                          : fmt::format("+{}", kPhotoPoints));
}

void SocialTab::OnUpdate() {
    if (Menu().IsWired()) ShowPhotoBadge(), CountUp();
}

void SocialTab::Describe(Type<SocialTab>& t) { t.Name("SocialTab").Base<ProfileMenuTab>(); }

}  // namespace game
