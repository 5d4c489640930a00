#include "game/qa/support/chat_poller.h"

#include <algorithm>
#include <charconv>
#include <string>

#include "engine/assets/preferences.h"
#include "engine/core/date_time.h"
#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "game/framework/io/json.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/support/chat_banner.h"

using namespace engine;

namespace game {
namespace {

constexpr const char *kDismissed = "snagwire.chat.bannerDismissedAt", *kActivity = "snagwire.chat.activityLastSeenMs";
constexpr double kFirst = 10, kLimit = 10;  // seconds

// Dates are texts that sort by time.
struct State {
    std::string shownAt, dismissedAt;  // the newest unread message at that time
    int shownCount = 0;
    int64_t lastSeenMs = 0, activityMs = -1;
};
State state;

int64_t Ms(const DateTime& time) { return int64_t(time.UnixSeconds() * 1000); }

double NextWait() {
    const double days = state.activityMs > 0 ? double(Ms(DateTime::Now()) - state.activityMs) / 86'400'000 : 1e9;
    return days < 3 ? 30 : days < 7 ? 60 : 300;
}

struct News {
    std::string newestUnread;
    int unread = 0;
    int64_t newestMs = 0;
};

News Read(const Json::Map& answer) {
    News news;
    const Json::List* const messages = answer["messages"].AsList();
    for (const Json& each : messages ? *messages : Json::List()) {
        if (!each.AsMap()) continue;
        const std::string at = each.AsMap()->GetString("createdAt");
        if (const auto time = DateTime::Parse(at)) news.newestMs = std::max(news.newestMs, Ms(*time));
        if (each.AsMap()->GetString("sender") != "qa" || !each.AsMap()->GetString("readBySdkAt").empty()) continue;
        news.unread++;
        news.newestUnread = std::max(news.newestUnread, at);
    }
    return news;
}

void Show(const News& news, bool isAll) {
    if (news.newestUnread.empty()) {
        if (!isAll) return;
        state.shownAt.clear(), state.dismissedAt.clear();
        Preferences::Delete(kDismissed);
        return SnagwireChatBanner::Hide();
    }
    if (news.newestUnread <= state.dismissedAt) return;
    if (news.newestUnread <= state.shownAt && news.unread == state.shownCount) return;
    state.shownAt = news.newestUnread, state.shownCount = news.unread;
    SnagwireChatBanner::Show(news.unread);
}

Task<> Tick() {
    // asks for the whole talk, since a banner counts all unread messages
    const bool isAll = state.lastSeenMs < 1 || !state.shownAt.empty();
    const std::string since = isAll ? "" : "?since=" + std::to_string(state.lastSeenMs);
    const SnagwireHttp::Result answer = co_await SnagwireHttp::Get("/api/v1/chat/thread" + since, kLimit);
    if (answer.code == 404) state.shownAt.clear();
    if (!answer.ok) co_return;
    const News news = Read(Json::ParseObject(answer.body));
    state.lastSeenMs = std::max(state.lastSeenMs, news.newestMs);
    if (news.newestMs > state.activityMs) {
        state.activityMs = news.newestMs;
        Preferences::Set(kActivity, std::to_string(state.activityMs));
    }
    Show(news, isAll);
}

}  // namespace

Task<> SnagwirePoller::Run() {
    state = {};
    state.dismissedAt = Preferences::Text(kDismissed);
    const std::string activity = Preferences::Text(kActivity);
    std::from_chars(activity.data(), activity.data() + activity.size(), state.activityMs);
    for (double wait = kFirst;; wait = NextWait()) {
        co_await RealSeconds(wait);
        try {
            co_await Tick();
        } catch (const FormatError& failure) {
            Log::Warning(std::string("[Snagwire.SnagwirePoller] ") + failure.what());
        }
    }
}

void SnagwirePoller::NotifyBannerOpened() {
    state.dismissedAt.clear();
    Preferences::Delete(kDismissed);
}

void SnagwirePoller::NotifyBannerDismissed() {
    state.dismissedAt = state.shownAt;
    Preferences::Set(kDismissed, state.dismissedAt);
    SnagwireHttp::PostJson("/api/v1/chat/read", "{}", kLimit).Forget();
}

}  // namespace game
