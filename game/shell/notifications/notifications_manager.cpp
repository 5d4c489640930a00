#include "game/shell/notifications/notifications_manager.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/assets.h"
#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/input/screen.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/framework/core/singleton.h"

using namespace engine;

namespace game {

static Path File() { return Application::Info().persistent / "notifications.bin"; }
static DateTime Now() { return DateTime::Now().Local(); }

// ---- The queue

GameNotificationsManager* GameNotificationsManager::Instance() { return Find::First<GameNotificationsManager>(); }

void GameNotificationsManager::OnAwake() {
    for (PendingNotification& kept : DefaultSerializer::Deserialize(File()))
        ScheduleNotification(std::move(kept.notification), kept.deliveryTime, true);
}

int GameNotificationsManager::SendNotification(std::string title, std::string body, DateTime deliveryTime,
                                               std::optional<int> badgeNumber, bool reschedule) {
    const int id =
        ScheduleNotification({.title = std::move(title), .body = std::move(body), .badgeNumber = badgeNumber.value_or(0)},
                             deliveryTime, reschedule);
    const DateTime::Calendar time = deliveryTime.Local().Fields();
    Log::Info(
        fmt::format("[LOCAL_NOTIFICATION] Queued event with ID \"{}\" at time {:02}:{:02}", id, time.hour, time.minute));
    return id;
}

int GameNotificationsManager::ScheduleNotification(NotificationData notification, DateTime deliveryTime, bool reschedule) {
    if (!notification.id) notification.id = FreeId();
    pendingNotifications.push_back({std::move(notification), deliveryTime.Local(), reschedule});
    return *pendingNotifications.back().notification.id;
}

// Ids come from the clock, so that one which somebody has kept doesn't soon stand for another notification.
int GameNotificationsManager::FreeId() const {
    constexpr int kMask = 0x3FFF'FFFF;
    const auto taken = [this](int id) {
        return std::ranges::any_of(pendingNotifications,
                                   [id](const auto& pending) { return pending.notification.id == id; });
    };
    int id = int(DateTime::Now().ticks / 10 & kMask);
    while (taken(id)) id++;
    return id;
}

void GameNotificationsManager::CancelNotification(int notificationId) {
    std::erase_if(pendingNotifications, [&](const auto& pending) { return pending.notification.id == notificationId; });
}
void GameNotificationsManager::CancelAllNotifications() { pendingNotifications.clear(); }

// Shows one a frame, since listeners may change the queue. What the desktop doesn't show waits until the window is there
// again.
void GameNotificationsManager::OnUpdate() {
    const bool looksElsewhere = !inForeground_ || !Screen::HasInputFocus();
    if (!looksElsewhere) desktopListens_ = true;
    else if (!inForeground_ && !desktopListens_) return;
    const auto first = std::ranges::min_element(pendingNotifications, {}, &PendingNotification::deliveryTime);
    if (first == pendingNotifications.end() || first->deliveryTime > Now()) return;
    const PendingNotification due = std::move(*first);
    pendingNotifications.erase(first);
    if (looksElsewhere && desktopListens_) {
        StartRoutine(TellDesktop(due));
        return;
    }
    if (due.notification.showInForeground)
        StandaloneNotificationUI::ShowNotification(due.notification.title, due.notification.body);
    localNotificationDelivered.Raise(due);
}

Task<> GameNotificationsManager::TellDesktop(PendingNotification due) {
    if (co_await Desktop::Notify(due.notification.title, due.notification.body)) co_return Save();
    desktopListens_ = false;
    pendingNotifications.push_back(std::move(due));
}

void GameNotificationsManager::OnApplicationFocus(bool focused) {
    inForeground_ = focused;
    if (!focused) Save();
}

void GameNotificationsManager::Save() const {
    std::vector<PendingNotification> kept = pendingNotifications;
    std::erase_if(kept, [](const auto& pending) { return !pending.reschedule; });
    DefaultSerializer::Serialize(File(), kept);
}

void GameNotificationsManager::Describe(Type<GameNotificationsManager>& t) {
    t.Name("KRB.LocalNotifications.GameNotificationsManager").Base<Behaviour>();
}

// ---- The cards

static constexpr float NOTIFICATION_DURATION = 5, FADE_DURATION = 1;  // seconds
static constexpr float NOTIFICATION_WIDTH = 400, NOTIFICATION_HEIGHT = 80, NOTIFICATION_SPACING = 10, kMargin = 20;

void StandaloneNotificationUI::ShowNotification(std::string title, std::string body, const Behaviour* screen,
                                                Corner corner) {
    auto& overlay = FindOrCreate<StandaloneNotificationUI>("StandaloneNotificationUI", true);
    overlay.cards_.push_back({std::move(title), std::move(body), 0, -NOTIFICATION_HEIGHT, screen, corner});
    if (!overlay.Get<AudioSource>()) overlay.GetObject().Add<AudioSource>();
    if (AudioClip* sound = Assets::Load<AudioClip>("Sounds/notification")) overlay.Get<AudioSource>()->PlayOnce(sound);
}

void StandaloneNotificationUI::OnUpdate() {
    std::erase_if(cards_, [](const Card& card) { return !card.screen.IsNull() && !card.screen; });
    for (float upper = kMargin, lower = kMargin; Card & card : cards_) {
        float& place = card.corner == Corner::UpperRight ? upper : lower;
        card.age += Time::UnscaledDelta();
        card.y = Lerp(card.y, place, Clamp01(5 * Time::UnscaledDelta()));
        place += NOTIFICATION_HEIGHT + NOTIFICATION_SPACING;
    }
    std::erase_if(cards_, [](const Card& card) { return card.age >= NOTIFICATION_DURATION + FADE_DURATION; });
}

void StandaloneNotificationUI::OnGui() {
    namespace gui = ui::gui;
    const gui::Look box{.normal = {.text = {}, .fill = {0.1f, 0.1f, 0.1f, 0.9f}}};
    const gui::Look title{.size = 16, .style = ui::FontStyle::Bold, .markup = false, .normal = {Colour::White(), {}}};
    const gui::Look body{.size = 14, .markup = false, .wrap = true, .normal = {{0.9f, 0.9f, 0.9f, 1}, {}}};
    const float inner = NOTIFICATION_WIDTH - 20;
    for (const Card& card : cards_) {
        const bool upper = card.corner == Corner::UpperRight;
        const float x = upper ? float(Screen::Width()) - NOTIFICATION_WIDTH - kMargin : kMargin;
        const float y = upper ? card.y : float(Screen::Height()) - NOTIFICATION_HEIGHT - card.y;
        gui::tint.a = 1 - Clamp01((card.age - NOTIFICATION_DURATION) / FADE_DURATION);
        gui::Label({x, y, NOTIFICATION_WIDTH, NOTIFICATION_HEIGHT}, "", &box);
        gui::Label({x + 10, y + 10, inner, 20}, card.title, &title);
        gui::Label({x + 10, y + 35, inner, 35}, card.body, &body);
    }
}

void StandaloneNotificationUI::Describe(Type<StandaloneNotificationUI>& t) {
    t.Name("KRB.LocalNotifications.StandaloneNotificationUI").Base<Behaviour>();
}

}  // namespace game
