#include "engine/assets/preferences.h"
#include "game/online/messages/message_client.h"
#include "game/online/messages/notification_service.h"
#include "game/screens/social/inbox_tab.h"
#include "game/screens/social/social_points.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

class InboxTest : public ScriptedBackendTest {};

TEST_F(InboxTest, TellsWhatIsNewOnceAndForgetsItWithTheAccount) {
    LogIn("ann");
    otherwise_ = Says(
        R"({"result":{"messages":[{"id":"a","type":"global","body":"Hi","at":5},{"body":"no id"},7],"counts":{"global":1,"player":2}}})");
    NotificationService& service = NotificationService::Instance();
    std::vector<int> totals, fresh;
    const Subscription counts = service.OnCountsChanged.Add([&](MessageCounts now) { totals.push_back(now.Total()); });
    const Subscription news =
        service.OnNewMessages.Add([&](const std::vector<MessageData>& now) { fresh.push_back(int(now.size())); });
    Run(0.5);
    service.Refresh();
    Run(0.5);
    EXPECT_EQ(totals, std::vector{3});
    EXPECT_EQ(fresh, std::vector{1});
    EXPECT_TRUE(service.IsGlobalUnread("a"));
    ParseAccountAPI::ForceInvalidateCurrentUser();
    Run(0.2);
    EXPECT_EQ(service.Counts().Total(), 0);
    EXPECT_FALSE(service.IsGlobalUnread("a"));
}

TEST_F(InboxTest, SaysHowLongAgoAndHowMany) {
    const DateTime now = DateTime::From({2031, 5, 14, 12, 0, 0});
    for (const auto& [seconds, text] : {std::pair<double, std::string>{-100, "just now"},
                                        {59, "just now"},
                                        {3599, "59m ago"},
                                        {3600, "1h ago"},
                                        {7 * 86400 - 1, "6d ago"},
                                        {7 * 86400, "May 7"}})
        EXPECT_EQ(InboxTab::RelativeTime(now.After(-seconds), now), text) << seconds;
    EXPECT_EQ(UnreadText({}), "");
    EXPECT_EQ(UnreadText({.global = 90, .player = 9}), "99");
    EXPECT_EQ(UnreadText({.player = 100}), "99+");
}

TEST_F(InboxTest, ARewardHasAClockOfItsOwn) {
    LogIn("ann");
    replies_ = {Says(R"({"result":4})")};
    EXPECT_TRUE(Await(SocialPoints::ReceiveReward("SHARE_PHOTO", 1, 0)));
    EXPECT_EQ(SocialPoints::Claimed(), 4);
    EXPECT_NEAR(SocialPoints::CooldownLeft("SHARE_PHOTO", 600), 600, 30);
    EXPECT_EQ(SocialPoints::CooldownLeft("FRIEND_INVITE", 600), 0);
    EXPECT_FALSE(Await(SocialPoints::ReceiveReward("SHARE_PHOTO", 1, 600)));

    replies_ = {Refuses(119)};  // after a failure, the player can try again at once
    EXPECT_FALSE(Await(SocialPoints::ReceiveReward("SHARE_TRAILER", 3, 60)));
    EXPECT_EQ(SocialPoints::CooldownLeft("SHARE_TRAILER", 60), 0);
}

}  // namespace
}  // namespace game
