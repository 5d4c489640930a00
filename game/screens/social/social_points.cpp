#include "game/screens/social/social_points.h"

#include <algorithm>

#include "engine/app/machine.h"
#include "engine/assets/preferences.h"
#include "engine/core/date_time.h"
#include "engine/core/log.h"
#include "game/framework/qa/debug_tool.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game::SocialPoints {
namespace {

constexpr const char* SocialDebugMode = "FRIEND_LIST_DEBUG_MODE";
void SetDebugMode(bool on) { Preferences::Set(SocialDebugMode, int(on)); }
const DebugTool free{kForTeam, "Career", "Social points for nothing", &IsDebugMode, &SetDebugMode};

const LanguageKey kClaiming("claiming_reward", "Claiming reward..."),
    kFailed("claim_reward_failed", "Failed to receive social points, please try again."),
    kOffline("claim_reward_no_internet", "YOU NEED TO BE CONNECTED TO THE INTERNET TO CLAIM SOCIAL POINTS!"),
    kSuccess("claim_reward_success", "YOU EARNED {0} SOCIAL POINTS!");

// Claims points from the server. It returns the new total, which is then stored for the account on this machine.
Task<bool> Claim(std::string function, Parse::Map parameters, int points) {
    if (!IsDebugMode() && !Machine::Online()) {
        DialogUtil::ShowInfoDialog(kOffline);
        co_return false;
    }
    const auto call = ParseUtil::CallCloudFunc<int>(function, std::move(parameters), {}, CloudFuncOptions::SendOnce);
    DialogUtil::SpinnerForTask(kClaiming, Awaited(call));
    const Response<int> total = co_await call;
    const auto user = ParseAccountAPI::User();
    if (!total.Success() || !user) {
        DialogUtil::ShowReportableError(kFailed, total.Typeless(), function);
        co_return false;
    }
    user->SetClaimedSocialPoints(total.Value());
    Log::Info("[FRIENDS_LIST] Reward has been successfully received.");
    DialogUtil::ShowInfoDialog(LanguageKey(kSuccess).With(points));
    co_return true;
}

}  // namespace

// ---- For testers

bool IsDebugMode() { return Preferences::Int(SocialDebugMode) == 1; }

bool DebugClaimGate(std::function<void()> claim) {
    if (!IsDebugMode()) return false;
    DialogUtil::ShowConfirmationDialog({"reward_social_points", "Reward Social Points"}, std::move(claim),
                                       {"Claim", "Claim"}, {"No", "No"}, [] { DialogUtil::ShowInfoDialog(kFailed); });
    return true;
}

// ---- For players

int Claimed() {
    const auto user = ParseAccountAPI::User();
    return user ? user->claimedSocialPoints() : 0;
}
int Unclaimed() {
    const auto user = ParseAccountAPI::User();
    return user ? user->unclaimedSocialPoints() : 0;
}

double CooldownLeft(const std::string& key, int cooldown) {
    const std::optional<DateTime> last = DateTime::Parse(Preferences::Text(key));
    return last ? std::max(cooldown - DateTime::Now().SecondsSince(last->Utc()), 0.0) : 0;
}

Task<bool> ReceiveReward(std::string key, int points, int cooldown) {
    if (CooldownLeft(key, cooldown) > 0) co_return false;
    if (!co_await Claim("IncreaseClaimedSocialPoints", {{"claimedSocialPointsToAdd", points}}, points)) co_return false;
    Preferences::Set(key, std::string_view(DateTime::Now().Text()));
    co_return true;
}

Task<bool> ReceiveUnclaimed() {
    const int points = Unclaimed();
    if (points <= 0) {
        DialogUtil::ShowInfoDialog({"no_claimable_social_points", "No social points available to claim."});
        co_return false;
    }
    if (!co_await Claim("ClaimUnclaimedSocialPoints", {}, points)) co_return false;
    if (const auto user = ParseAccountAPI::User()) user->SetUnclaimedSocialPoints(0);
    co_return true;
}

Task<> ThankFriend(std::string username) {
    const auto call =
        ParseUtil::CallCloudFunc<Parse::Data>("ThankFriend", {{"username", username}}, {}, CloudFuncOptions::SendOnce);
    DialogUtil::SpinnerForTask(kClaiming, Awaited(call));
    const Response<Parse::Data> answer = co_await call;
    if (!answer.Success()) co_return DialogUtil::ShowErrorDialog(answer.Typeless());
    DialogUtil::ShowInfoDialog(LanguageKey("friend_thanked", "{0} gets 5 social points for inviting you.").With(username));
}

}  // namespace game::SocialPoints
