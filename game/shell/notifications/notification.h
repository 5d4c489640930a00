#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "engine/core/path.h"

namespace game {

struct NotificationData {
    std::optional<int> id = {};  // the manager sets it when the notification is queued
    std::string title = {}, body = {};
    std::string data = {};  // free for use by the sender
    int badgeNumber = 0;    // 0: none
    bool showInForeground = true;

    bool operator==(const NotificationData&) const = default;
};

struct PendingNotification {
    NotificationData notification;
    engine::DateTime deliveryTime;  // in local time
    bool reschedule = false;        // true: if it is still to come when the game ends, the next start keeps it
};

// The file of notifications that are still to come. Neither throws: what fails is logged.
namespace DefaultSerializer {
// If it can't write everything, the old file stays
void Serialize(const engine::Path&, const std::vector<PendingNotification>&);
std::vector<PendingNotification> Deserialize(const engine::Path&);  // a damaged file is deleted
}  // namespace DefaultSerializer

}  // namespace game
