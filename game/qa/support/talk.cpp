#include "game/qa/support/talk.h"

#include <algorithm>
#include <map>

#include "engine/assets/preferences.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/util/trim.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/support/data_requests.h"
#include "game/qa/support/device_snapshots.h"
#include "game/qa/support/email.h"
#include "game/qa/support/wish.h"

using namespace engine;

namespace game {

static std::map<std::string, std::shared_ptr<SupportTalk>> all;

void SupportTalk::EndAll() {
    all.clear();
    SupportDraft::EndAll();
}

std::shared_ptr<SupportTalk> SupportTalk::At(Place place) {
    auto& talk = all[place.read];
    if (!talk) talk = std::make_shared<SupportTalk>(std::move(place));
    return talk;
}

SupportTalk::SupportTalk(Place place) : draft(SupportDraft::At(place.read)), place_(std::move(place)) {
    if (place_.about == About::Bug) draft->uploads = "/api/v1/issues/comment-attachments";
}

// Each of the service's lists has its own names for the same things.
static SupportTalk::Said ReadSaid(const Json::Map& each) {
    const bool byTeam = each.GetBool("isStaff") || each.GetBool("authorIsStaff") || !each.GetBool("fromPlayer", true);
    std::string name;
    for (const char* key : {"userName", "author", "authorName"})
        if (name.empty()) name = each.GetString(key);
    const std::string wants = each.GetString("type") == "dataRequest" ? each.GetString("requestKind") : "";
    return {.id = each.GetString("id"),
            .name = !name.empty() ? name
                    : byTeam      ? Language::GetTranslation({"Team", "Team"})
                                  : Language::GetTranslation({"Player", "Player"}),
            .text = each.GetString("body"),
            .at = DateTime::Parse(each.GetString("createdAt")),
            .mine = each.GetString("sender") == "sdk" || each.GetBool("fromPlayer") || each.GetString("authorKind") == "sdk",
            .byTeam = byTeam,
            .isNew = each.GetBool("isUnread"),
            .isNotice = each.GetString("type") == "info",
            .deleted = !each["deletedAt"].IsNull(),
            .asks = each.GetString("type") == "resolution" || IsFulfillable(wants),
            .wants = wants,
            .answer = each.GetString("requestState") == "pending" ? "" : each.GetString("requestState"),
            .trouble = each.GetString("requestError"),
            .pictures = SupportMedia::ReadAll(each[each.Has("media") ? "media" : "attachments"])};
}

// ---- Reading

void SupportTalk::Refresh() {
    if (reading_.Done()) reading_ = Read();
}

// While a call for help is open, only what is new is fetched, with the newest known message: it may have been answered.
Task<> SupportTalk::Read() {
    const bool onlyNews = place_.about == About::Help && fresh && !newest_.empty();
    const auto result = co_await SnagwireHttp::Get(place_.read + (onlyNews ? "?since=" + Web::Escape(newest_) : ""));
    silent = !result.ok;
    if (!result.ok) co_return;
    const bool isFirst = !std::exchange(fresh, true);
    if (result.body == seen_) co_return;
    const Json::Map answer = Json::ParseObject(result.body);
    const Json::List* const list = answer[place_.list].AsList();
    if (!list) co_return;
    seen_ = result.body;
    if (const Json::Map* const item = answer["issue"].AsMap())
        issue = Issue{item->GetString("title"), item->GetString("description"), item->GetString("statusLabel"),
                      item->GetString("statusCategory"), SupportMedia::ReadAll((*item)["media"])};
    const std::vector<Said> before = onlyNews ? said : std::exchange(said, {});
    for (const Json& each : *list) {
        if (!each.AsMap()) continue;
        Said now = ReadSaid(*each.AsMap());
        newest_ = std::max(newest_, each.AsMap()->GetString("createdAt"));
        const auto known = std::ranges::find(said, now.id, &Said::id);
        if (known == said.end()) said.push_back(std::move(now));
        else *known = std::move(now);
    }
    if (place_.about == About::Bug) {
        const auto last = std::ranges::find_if(said.rbegin(), said.rend(), &Said::byTeam);
        if (last != said.rend()) last->isNew = true;
    } else if (!isFirst) {  // the service counts them as read now, but they are still new to the player
        for (const Said& old : before)
            if (const auto now = std::ranges::find(said, old.id, &Said::id); old.isNew && now != said.end())
                now->isNew = true;
    }
    version++;
}

// ---- Writing

void SupportTalk::Send() {
    if (sending || draft->Uploading() || draft->Empty()) return;
    writing_ = Write();
}

Task<> SupportTalk::Write() {
    sending = true, failed = false;
    Json::Map message{{"body", Trim(draft->Text())},
                      {place_.about == About::Bug ? "media" : "attachments", draft->Media()},
                      {"playerName", SnagwireRuntime::PlayerName()}};
    if (place_.about == About::Help) message.Set("context", BuildChatContextJson());
    if (const std::string email = Preferences::Text(kSupportEmail); place_.about == About::Wish && !email.empty())
        message.Set("email", email);
    draft->BeginSending();
    const auto result = co_await SnagwireHttp::PostJson(place_.write, Json(message).Serialize());
    sending = false;
    failed = !result.ok;
    draft->EndSending(result.ok);
    if (result.ok) co_await Read();
}

void SupportTalk::Answer(Said question, bool yes) {
    if (answering_.Done()) answering_ = WriteAnswer(std::move(question), yes);
}

Task<> SupportTalk::WriteAnswer(Said question, bool yes) {
    version++;  // so that the view is built anew, without the question's buttons
    if (yes && !question.wants.empty()) {
        failed = !co_await FulfillRequest({question.id, question.wants, question.text});
    } else {
        const Json::Map answer{{"messageId", question.id}, {"agreed", yes}};
        failed = !(co_await SnagwireHttp::PostJson("/api/v1/chat/resolution", Json(answer).Serialize())).ok;
    }
    newest_.clear();  // reads everything again, since the question may belong to an older message
    co_await Read();
    version++;
}

}  // namespace game
