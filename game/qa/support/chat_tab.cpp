#include "game/qa/support/chat_tab.h"

#include <strings.h>

#include <algorithm>

#include "engine/core/time.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/menu_keys.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/support/chat_banner.h"
#include "game/qa/support/pressable.h"

using namespace engine;

namespace game {

static constexpr double kLookEvery = 5;  // seconds
static constexpr std::size_t kMostBugs = 2;

SupportChatTab::SupportChatTab(doc::Element& body, std::shared_ptr<SupportBugsTab> bugs, ShowBug showBug)
    : body_(body.shared_from_this()),
      bugs_(std::move(bugs)),
      showBug_(std::move(showBug)),
      talk_(SupportTalk::At({SupportTalk::About::Help, "/api/v1/chat/messages", "messages", "/api/v1/chat/message"})),
      view_(*body.Find("chat-talk")) {
    body.Find<doc::Label>("chat-hours")->SetMarkup(false);
    bugs_->changed = [this] { ShowBugs(); };
    view_.Show(talk_);
}

SupportChatTab::~SupportChatTab() { bugs_->changed = {}; }

void SupportChatTab::Refresh() {
    talk_->Refresh();
    if (asking_.Done()) asking_ = ShowHours(body_);
}

// Whether the last message is from the team, and not answered yet.
bool SupportChatTab::HasNews() const {
    const auto last = std::ranges::find_if_not(talk_->said.rbegin(), talk_->said.rend(), &SupportTalk::Said::isNotice);
    return last != talk_->said.rend() && !last->mine && last->answer.empty();
}

void SupportChatTab::Update() {
    view_.Update();
    if (const double now = Time::Real(); now > nextLook_) {
        nextLook_ = now + kLookEvery;
        bugs_->Refresh();
    }
    if (std::exchange(seen_, talk_->version) == talk_->version) return;
    SnagwireChatBanner::Hide();
    SnagwireHttp::PostJson("/api/v1/chat/read", "{}").Forget();
}

void SupportChatTab::ShowBugs() {
    std::vector<Json::Map> news = bugs_->News();
    news.resize(std::min(news.size(), kMostBugs));
    const std::string state = Json(Json::List(news.begin(), news.end())).Serialize();
    if (std::exchange(shownBugs_, state) == state) return;  // unchanged cards stay, since a new one would lose the focus
    const auto cards = body_->Find("chat-bugs");
    cards->Clear();
    for (const Json::Map& bug : news) {
        doc::Element& card = *cards->AddNew();
        card.SetClasses("support-row row news");
        doc::Element& words = *card.AddNew();
        words.SetClasses("grow shrink");
        words.AddNew<doc::Label>(Said("An issue affecting you was updated"))->Class("small");
        const std::string title = bug.GetString("title", "Issue");
        const auto name = words.AddNew<doc::Label>(title);
        name->SetMarkup(false);
        name->Class("words"), name->Class("strong");
        if (const std::string status = bug.GetString("statusLabel"); !status.empty())
            card.AddNew<doc::Label>(Said(status))->Class("accent");
        MakePressable(card, [this, id = bug.GetString("issueId"), title] { showBug_(id, title); });
    }
}

// The team may be away, or take no questions at all.
Task<> SupportChatTab::ShowHours(doc::Ptr<doc::Element> body) {
    const auto result = co_await SnagwireHttp::Get("/api/v1/chat/hours");
    if (!result.ok) co_return;
    const Json::Map hours = Json::ParseObject(result.body);
    const bool isClosed = hours.GetBool("disabled") || !hours.GetBool("enabled", true) ||
                          strcasecmp(hours.GetString("status").c_str(), "disabled") == 0;
    const bool isAway = hours.GetBool("isOffHours") || strcasecmp(hours.GetString("status").c_str(), "off_hours") == 0;
    const std::string message = hours.GetString("message");
    WriteText(*body, "chat-hours",
              isClosed          ? Said("Chat is unavailable right now.")
              : message.empty() ? Said("Outside support hours — we'll get back to you.")
                                : message);
    ShowElement(*body, "chat-hours", isClosed || isAway);
    ShowElement(*body, "chat-talk", !isClosed);
}

}  // namespace game
