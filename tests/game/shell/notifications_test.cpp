#include "engine/assets/files.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/shell/notifications/notifications_manager.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class NotificationsTest : public EngineTest {
protected:
    static GameNotificationsManager& Start() { return SceneObject::Create("Notifications").Add<GameNotificationsManager>(); }
    static DateTime In(double seconds) { return DateTime::Now().Local().After(seconds); }

    const Path file_ = folder_ / "notifications.bin";
};

TEST_F(NotificationsTest, WhatIsDueComesOnceAndWhatIsCancelledNever) {
    auto& manager = Start();
    std::vector<std::string> delivered;
    const Subscription listening =
        manager.localNotificationDelivered.Add([&](const auto& due) { delivered.push_back(due.notification.title); });
    manager.SendNotification("Later", "", In(3600));
    manager.SendNotification("Now", "", In(-1));
    manager.CancelNotification(manager.SendNotification("Never", "", In(-2)));
    Run(1);
    EXPECT_EQ(delivered, std::vector<std::string>{"Now"});
    EXPECT_TRUE(Find::First<StandaloneNotificationUI>());
}

TEST_F(NotificationsTest, OnlyThoseToRescheduleOutliveTheProgram) {
    auto& manager = Start();
    manager.SendNotification("Once", "", In(3600));
    manager.SendNotification("Past", "", In(-1), {}, true);
    manager.SendNotification("Reward", std::string(300, 'x'), In(3600), 2, true);
    manager.OnApplicationQuit();
    const auto& kept = Start().pendingNotifications;
    ASSERT_EQ(kept.size(), 2u);
    EXPECT_EQ(kept[0].notification.title, "Past");  // the notification is shown now
    EXPECT_EQ(kept[1].notification, manager.pendingNotifications[2].notification);
    EXPECT_EQ(kept[1].deliveryTime, manager.pendingNotifications[2].deliveryTime);
}

TEST_F(NotificationsTest, FilesThatLieOrBreakOffAreDiscarded) {
    DefaultSerializer::Serialize(file_, {{{.id = 7, .title = "A", .body = "B"}, In(60)}});
    const Bytes sound = *Files::Read(file_);
    std::vector<Bytes> damaged;
    for (std::size_t size = 0; size < sound.size(); size++) damaged.emplace_back(sound.begin(), sound.begin() + long(size));
    // Damages a count, a length and a time.
    for (const std::size_t at : {4, 10, 26}) damaged.emplace_back(sound)[at] = std::byte{0x7F};
    for (const Bytes& bytes : damaged) {
        Files::Replace(file_, bytes);
        EXPECT_TRUE(DefaultSerializer::Deserialize(file_).empty());
        EXPECT_FALSE(std::filesystem::exists(file_));
    }

    Bytes first = sound;  // the first version of the format had no data
    first[0] = std::byte{0};
    first.erase(first.begin() + 14);
    Files::Replace(file_, first);
    EXPECT_EQ(DefaultSerializer::Deserialize(file_).at(0).notification.body, "B");
}

}  // namespace game
