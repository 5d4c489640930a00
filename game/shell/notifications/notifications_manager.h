#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "game/shell/notifications/notification.h"

namespace game {

// Tells the player something at a later time: "Your reward is ready". What falls due appears as a card, or as a message of the
// desktop if the player looks at another window. A desktop shows nothing for a program that has ended: that waits for the next
// start. The player need not be asked for permission.
// Those sent with `reschedule` are kept in "notifications.bin" when the game is minimised or ends.
class GameNotificationsManager final : public engine::Behaviour {
public:
    std::vector<PendingNotification> pendingNotifications;
    engine::Event<const PendingNotification&> localNotificationDelivered;  // raised when the player sees it

    static GameNotificationsManager* Instance();  // nullptr: there is none

    // These return the notification's id. Times are local.
    int SendNotification(std::string title, std::string body, engine::DateTime deliveryTime,
                         std::optional<int> badgeNumber = {}, bool reschedule = false);
    int ScheduleNotification(NotificationData, engine::DateTime deliveryTime, bool reschedule = false);
    void CancelNotification(int notificationId);
    void CancelAllNotifications();

    void OnAwake() override;
    void OnUpdate() override;
    void OnApplicationFocus(bool focused) override;
    void OnApplicationQuit() override { Save(); }
    static void Describe(engine::Type<GameNotificationsManager>&);

private:
    void Save() const;
    int FreeId() const;
    engine::Task<> TellDesktop(PendingNotification);

    bool inForeground_ = true;
    // false: the desktop has failed to show a message. It is tried again once the player has been back
    bool desktopListens_ = true;
};

// Cards in a corner of the window, which stay five seconds and fade.
class StandaloneNotificationUI final : public engine::Behaviour {
public:
    enum class Corner { UpperRight, LowerLeft };  // take the one where the screen has no buttons

    // `screen`: the card goes with it, since the next screen may have something in that place
    static void ShowNotification(std::string title, std::string body, const Behaviour* screen = nullptr,
                                 Corner = Corner::UpperRight);

    void OnUpdate() override;
    void OnGui() override;
    static void Describe(engine::Type<StandaloneNotificationUI>&);

private:
    struct Card {
        std::string title, body;
        float age = 0, y = 0;  // seconds; pixels from the top or bottom, whichever is nearer
        engine::Ref<const Behaviour> screen;
        Corner corner = Corner::UpperRight;
    };
    std::vector<Card> cards_;
};

}  // namespace game
