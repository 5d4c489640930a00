#include "game/screens/social/inbox_tab.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "engine/app/desktop.h"
#include "engine/assets/assets.h"
#include "engine/types/type.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/online/messages/notification_service.h"

using namespace engine;

namespace game {

static bool IsUnread(const MessageData& message) {
    if (message.read) return !*message.read;
    return message.IsGlobal() && NotificationService::Instance().IsGlobalUnread(message.id);
}

std::string InboxTab::RelativeTime(DateTime created, DateTime now) {
    const auto text = [](const char* key, const char* english, int64_t count) {
        return Language::GetTranslation(LanguageKey(key, english).With(int(count)));
    };
    const int64_t minutes = int64_t(now.Utc().SecondsSince(created.Utc())) / 60;
    if (minutes < 1) return Language::GetTranslation({"just now", "just now"});
    if (minutes < 60) return text("inbox_minutes_ago", "{0}m ago", minutes);
    if (minutes < 24 * 60) return text("inbox_hours_ago", "{0}h ago", minutes / 60);
    if (minutes < 7 * 24 * 60) return text("inbox_days_ago", "{0}d ago", minutes / (24 * 60));
    return FormatDate(created.Local(), Language::GetTranslation({"inbox_date", "MMM d"}), Language::GetDateTimeFormatInfo());
}

void InboxTab::OnWired() {
    OnClick("inbox-login-btn", [this] { SignIn([this] { OnShown(); }); });
    NotificationService& service = NotificationService::Instance();
    countsChanged_ = service.OnCountsChanged.Add([this](MessageCounts counts) { UpdateBadge(counts); });
    UpdateBadge(service.Counts());
}

void InboxTab::UpdateBadge(const MessageCounts& counts) const {
    const std::string text = UnreadText(counts);
    WriteText(*Menu().Root(), "inbox-badge", text);
    ShowElement(*Menu().Root(), "inbox-badge", !text.empty());
}

void InboxTab::OnShown() {
    if (loading_.Done()) loading_ = Load();
}

Task<> InboxTab::Load() {
    const auto show = [this](std::string_view state) {
        for (const std::string_view each : {"inbox-loading", "inbox-empty", "inbox-gate", "inbox-list"})
            ShowElement(Panel(), each, each == state);
    };
    show("inbox-loading");
    const bool valid = co_await HasAccount();
    if (IsDestroyed()) co_return;
    if (!valid) {
        show("inbox-gate");
        co_return ShowGate("inbox-gate", true);
    }
    const std::vector<MessageData> messages = co_await FetchMerged();
    if (IsDestroyed()) co_return;
    BuildRows(messages);
    show(messages.empty() ? "inbox-empty" : "inbox-list");
    co_await MarkShownRead(messages);
}

Task<std::vector<MessageData>> InboxTab::FetchMerged() {
    std::vector<MessageData> all, merged;
    for (const char* type : {"", "global"}) {
        const auto answer = co_await MessageClient::GetMessages(type);
        all.insert(all.end(), answer.Value().begin(), answer.Value().end());
    }
    std::set<std::string> known;
    for (MessageData& message : all)
        if (!message.id.empty() && known.insert(message.id).second) merged.push_back(std::move(message));
    std::ranges::sort(merged, std::greater(), [](const MessageData& message) { return std::pair(message.at, message.id); });
    co_return merged;
}

Task<> InboxTab::MarkShownRead(std::vector<MessageData> shown) {
    std::vector<std::string> ids;
    std::optional<int64_t> globalBefore;
    for (const MessageData& message : shown) {
        if (message.IsGlobal()) globalBefore = std::max(globalBefore.value_or(0), message.at);
        else if (message.read == false) ids.push_back(message.id);
    }
    if (ids.empty() && !globalBefore) co_return;
    co_await MessageClient::MarkRead(std::move(ids), globalBefore);
    NotificationService::Instance().Refresh();
}

// ---- Rows

void InboxTab::BuildRows(const std::vector<MessageData>& messages) {
    auto& list = *Panel().Find<doc::ScrollView>("inbox-list");
    list.Clear();
    for (const MessageData& message : messages) {
        doc::Element& row = *list.AddNew();
        Assets::Load<doc::Markup>("UI/InboxRow")->CloneInto(row);
        WriteText(row, "Body", EscapeRichText(message.body));
        WriteText(row, "Time", RelativeTime(message.CreatedAt(), DateTime::Now()));
        ShowElement(row, "UnreadDot", IsUnread(message));
        BindCta(row, message);
    }
}

// Opens a web page, or does what a button of the main menu does.
void InboxTab::BindCta(doc::Element& row, const MessageData& message) {
    const std::string label = message.data["ctaLabel"].Text(), address = message.data["ctaUrl"].Text();
    ShowElement(row, "CTA", !label.empty());
    const auto button = row.Find<doc::Button>("CTA");
    button->Set(EscapeRichText(label));
    Menu().WireClickInternal(button, [this, address, message] {
        if (!address.empty()) Desktop::OpenAddress(address);
        const std::string action = message.data["ctaAction"].Text();
        if (action.empty()) return;
        const MessageData followed = message;  // a copy, since closing the menu deletes this button and its message
        Menu().Close();
        OnCallToAction.Raise(action, followed);
    });
}

void InboxTab::Describe(Type<InboxTab>& t) { t.Name("InboxTab").Base<ProfileMenuTab>(); }

}  // namespace game
