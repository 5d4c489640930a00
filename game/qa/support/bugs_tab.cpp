#include "game/qa/support/bugs_tab.h"

#include <algorithm>

#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/small_letters.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/support/pictures.h"
#include "game/qa/support/pressable.h"
#include "game/screens/social/inbox_tab.h"

using namespace engine;

namespace game {

// Shows what the maker says about a bug, or else its category.
static void ShowStatus(doc::Label& label, const std::string& status, const std::string& category) {
    label.SetClasses("status is-" + category);
    label.Set(Said(!status.empty()                                     ? status
                   : category == "started"                             ? "In progress"
                   : category == "completed"                           ? "Fixed"
                   : category == "canceled" || category == "cancelled" ? "Closed"
                                                                       : "Reported"));
}

// Others are reports by somebody else, which the team has linked to this player. What was said about them is private.
static bool IsOwn(const Json::Map& bug) { return InSmallLetters(bug.GetString("issueType")) == "bug_report"; }

SupportBugsTab::SupportBugsTab(doc::Element& body, std::function<void(std::string)> report)
    : body_(body.shared_from_this()), view_(*body.Find("bug-talk")) {
    const auto text = body.Find<doc::TextField>("bug-text");
    const auto send = body.Find<doc::Button>("bug-send");
    const auto draft = SupportDraft::At("bug");
    text->SetQuietly(draft->Text());
    text->On<doc::Changed<std::string>>([send = send.get(), draft](auto& change) {
        draft->SetText(change.now);
        send->Enable(!draft->Empty());
    });
    send->Enable(!draft->Empty());
    send->clicked
        .Add([report = std::move(report), draft] {
            const std::string written = draft->Text();
            draft->Clear();
            report(written);
        })
        .Forget();
    body.Find<doc::Button>("bug-new")->clicked.Add([this] { Write(); }).Forget();
    ShowElement(body, "no-bugs", false);  // hidden until the list has been loaded
    ShowPage("bug-list");
}

// ---- The list

void SupportBugsTab::Refresh() {
    if (loading_.Done()) loading_ = Load();
}

Task<> SupportBugsTab::Load() {
    const auto result = co_await SnagwireHttp::Get("/api/v1/issues/impacting");
    ShowElement(*body_, "bugs-trouble", !result.ok);
    if (!result.ok) co_return;
    const Json::Map answer = Json::ParseObject(result.body);
    bugs_.clear();
    if (const Json::List* const issues = answer["issues"].AsList())
        for (const Json& each : *issues)
            if (const Json::Map* const issue = each.AsMap()) bugs_.push_back(*issue);
    std::ranges::sort(bugs_, std::greater(), [](const Json::Map& bug) { return bug.GetString("lastUpdateAt"); });
    ShowList();
    if (changed) changed();
}

bool SupportBugsTab::HasNews() const { return std::ranges::any_of(News(), &IsOwn); }

std::vector<Json::Map> SupportBugsTab::News() const {
    std::vector<Json::Map> news;
    std::ranges::copy_if(bugs_, std::back_inserter(news), [](const Json::Map& bug) { return bug.GetBool("unread"); });
    return news;
}

void SupportBugsTab::ShowList() {
    ShowElement(*body_, "no-bugs", std::ranges::none_of(bugs_, &IsOwn));
    const auto list = body_->Find<doc::ScrollView>("bugs");
    list->Clear();
    for (const Json::Map& bug : bugs_) {
        if (!IsOwn(bug)) continue;
        const auto row = list->AddNew();
        row->Class("support-row"), row->Class("row");
        row->Class("news", bug.GetBool("unread"));
        const auto title = row->AddNew<doc::Label>(bug.GetString("title", "Bug report"));
        title->SetMarkup(false);
        title->Class("grow"), title->Class("words");

        const auto side = row->AddNew();
        side->Class("side");
        ShowStatus(*side->AddNew<doc::Label>(), bug.GetString("statusLabel"), bug.GetString("statusCategory"));
        if (const auto raised = DateTime::Parse(bug.GetString("raisedAt"))) {
            const LanguageKey when =
                LanguageKey("Raised {0}", "Raised {0}").With(InboxTab::RelativeTime(*raised, DateTime::Now()));
            side->AddNew<doc::Label>(Language::GetTranslation(when))->Class("small");
        }
        side->AddNew<doc::Label>(Said(bug.GetBool("seenByTeam") ? "✓ Seen by team" : "Awaiting review"))->Class("small");
        MakePressable(*row, [this, bug] { ShowBug(bug.GetString("issueId"), bug.GetString("title", "Bug report")); });
    }
}

// ---- Its pages

static std::shared_ptr<SupportTalk> TalkAt(const std::string& path) {
    return SupportTalk::At({SupportTalk::About::Bug, path, "comments", path + "/comment"});
}
std::shared_ptr<SupportTalk> SupportBugsTab::TalkAbout(const std::string& id) {
    return TalkAt("/api/v1/issues/bug_report/" + Web::Escape(id));
}

void SupportBugsTab::ShowBug(const std::string& id, const std::string& title) {
    const auto bug = std::ranges::find(bugs_, id, [](const Json::Map& each) { return each.GetString("issueId"); });
    if (bug != bugs_.end()) bug->Set("unread", false);
    const bool isOwn = bug == bugs_.end() || IsOwn(*bug);
    ShowElement(*body_, "bug-sides", isOwn);  // of others' bugs, players read only what becomes of them
    const auto heading = body_->Find<doc::Label>("bug-title");
    heading->SetMarkup(false);
    heading->Set(title);
    talk_ = isOwn ? TalkAbout(id) : TalkAt("/api/v1/issues/issue/" + Web::Escape(id));
    view_.Show(talk_);
    ShowPage("bug-page");
    ShowReport();
}

// Shows what the player has reported, beside the talk about it.
void SupportBugsTab::ShowReport() {
    shown_ = talk_->version;
    const auto about = body_->Find<doc::ScrollView>("bug-report");
    const std::vector<doc::Ptr<doc::Element>> before(about->Children().begin(),
                                                     // keeps their pictures loaded until the new ones use them
                                                     about->Children().end());
    about->Clear();
    ShowElement(*body_, "bug-status", talk_->issue.has_value());
    if (!talk_->issue) return;
    const SupportTalk::Issue& issue = *talk_->issue;
    if (!issue.title.empty()) body_->Find<doc::Label>("bug-title")->Set(issue.title);
    ShowStatus(*body_->Find<doc::Label>("bug-status"), issue.status, issue.category);
    const auto text = about->AddNew<doc::Label>(issue.text.empty() ? Said("No description provided.") : issue.text);
    text->SetMarkup(false);
    text->Class("words");
    AddSupportPictures(*about, issue.pictures);
    if (issue.pictures.empty()) return;
    const char* const count = issue.pictures.size() == 1 ? "1 attachment" : "{0} attachments";
    const LanguageKey attached = LanguageKey(count, count).With(int(issue.pictures.size()));
    about->AddNew<doc::Label>(Language::GetTranslation(attached))->SetClasses("small muted");
}

// A report that was refused comes back while the player is writing.
void SupportBugsTab::ShowDraft() {
    const auto draft = SupportDraft::At("bug");
    if (const auto text = body_->Find<doc::TextField>("bug-text"); text->Value() != draft->Text())
        text->SetQuietly(draft->Text());
    body_->Find("bug-send")->Enable(!draft->Empty());
}

void SupportBugsTab::Write() {
    ShowPage("bug-form");
    body_->Find<doc::TextField>("bug-text")->Focus();
}

void SupportBugsTab::ShowPage(std::string_view name) {
    page_ = name;
    if (name != "bug-page") {
        view_.Show(nullptr);
        body_->Find("bug-report")->Clear();
    }
    for (const std::string_view each : {"bug-list", "bug-page", "bug-form"}) ShowElement(*body_, each, each == name);
}

void SupportBugsTab::Update() {
    if (page_ == "bug-form") ShowDraft();
    if (page_ != "bug-page") return;
    view_.Update();
    if (shown_ != talk_->version) ShowReport();
}

bool SupportBugsTab::Back() {
    if (page_ == "bug-list") return false;
    ShowPage("bug-list");
    Refresh();
    return true;
}

}  // namespace game
