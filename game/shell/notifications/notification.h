#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "engine/core/path.h"

namespace KRB::LocalNotifications {

struct NotificationData {
    std::optional<int> Id = {};  // once it is queued
    std::string Title = {}, Body = {};
    std::string Data = {};  // the sender's own
    int BadgeNumber = 0;    // 0: none
    bool ShowInForeground = true;

    bool operator==(const NotificationData&) const = default;
};

struct PendingNotification {
    NotificationData Notification;
    engine::DateTime DeliveryTime;  // local
    bool Reschedule = false;        // it is still to come after the next start
};

// The file of those that are still to come. Neither throws: what fails is logged.
namespace DefaultSerializer {
void Serialize(const engine::Path&, const std::vector<PendingNotification>&);  // all, or the old file stays
std::vector<PendingNotification> Deserialize(const engine::Path&);             // a damaged file is deleted
}  // namespace DefaultSerializer

}  // namespace KRB::LocalNotifications

namespace game {
using namespace KRB::LocalNotifications;
}
