#include "game/qa/support/talk_view.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/core/time.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/qa/reports/short_text.h"
#include "game/qa/support/data_requests.h"
#include "game/qa/support/email.h"
#include "game/qa/support/markdown.h"
#include "game/qa/support/pictures.h"
#include "game/screens/social/inbox_tab.h"

using namespace engine;

namespace game {

static constexpr double kLookEvery = 5;  // seconds

// The initials of the first two words: "AL" for Ada Lovelace
static std::string Initials(std::string_view name) {
    std::string initials;
    for (int words = 0; words < 2 && !Trim(name).empty(); words++) {
        name = Trim(name);
        initials += FirstLetters(name, 1);
        name.remove_prefix(std::min(name.find(' '), name.size()));
    }
    return initials.empty() ? "?" : InCapitals(initials);
}

namespace {

struct Words {
    const char *nothing, *reply, *send;
};

// Texts for each kind of talk
constexpr Words kWords[] = {{"Say hi — the dev team will reply here.", "Type a message…", "Send"},
                            {"No updates yet — the team will reply here.", "Reply to the team…", "Send"},
                            {"No comments yet. Be the first to reply.", "Reply to this thread…", "Post"}};

}  // namespace

SupportTalkView::SupportTalkView(doc::Element& place) {
    Assets::Load<doc::Markup>("UI/SupportTalk")->CloneInto(place);
    LocalizeTree(place);
    list_ = place.Find<doc::ScrollView>("said");
    empty_ = place.Find<doc::Label>("nothing-said");
    trouble_ = place.Find<doc::Label>("not-sent");
    reply_ = place.Find<doc::TextField>("reply");
    send_ = place.Find<doc::Button>("send");
    reply_->On<doc::Changed<std::string>>([this](auto& change) {
        if (talk_) talk_->draft->SetText(change.now);
    });
    reply_->On<doc::KeyDown>(
        [this](doc::KeyDown& e) {
            if (reply_->edit.multiline || (e.key != Key::Enter && e.key != Key::NumpadEnter)) return;
            e.Stop();
            SendReply();
        },
        doc::Phase::Down);
    email_ = place.Find<doc::TextField>("email");
    email_->On<doc::Changed<std::string>>([](auto& change) {
        if (MayBeAddress(change.now) && !Trim(change.now).empty()) Preferences::Set(kSupportEmail, Trim(change.now));
    });
    attach_ = place.Find<doc::Button>("attach");
    attach_->clicked
        .Add([this] {
            if (!talk_) return;
            talk_->draft->AddPicture();
            reply_->Focus();  // most players write on
        })
        .Forget();
    pictures_ = place.Find("pictures");
    send_->clicked.Add([this] { SendReply(); }).Forget();
}

// Sends the reply. The field keeps the focus, so that the next line can be written at once.
void SupportTalkView::SendReply() {
    if (!talk_) return;
    talk_->Send();
    reply_->Focus();
}

// Shows the draft, which may have several lines if it was written elsewhere or could not be sent.
void SupportTalkView::ShowDraft() {
    const std::string& text = talk_->draft->Text();
    reply_->edit.multiline = talk_->Subject() != SupportTalk::About::Bug || text.contains('\n');
    reply_->Class("lines", reply_->edit.multiline);
    reply_->SetQuietly(text);
}

void SupportTalkView::Show(std::shared_ptr<SupportTalk> talk) {
    talk_ = std::move(talk);
    shown_ = -1, shownCount_ = 0;
    nextLook_ = 0;
    list_->Clear();
    pictures_->Clear();
    if (!talk_) return;
    talk_->fresh = false;
    const bool isWish = talk_->Subject() == SupportTalk::About::Wish;
    const Words& words = kWords[int(talk_->Subject())];
    empty_->Set(Said(words.nothing));
    reply_->placeholder = Said(words.reply);
    send_->Set(Said(words.send));
    sending_ = false;
    email_->Parent()->Class("hidden", !isWish);
    email_->SetQuietly(Preferences::Text(kSupportEmail));
    ShowDraft();
    talk_->draft->ShowPictures(*pictures_);
}

void SupportTalkView::Update() {
    if (!talk_) return;
    if (const double now = Time::Real(); now > nextLook_) {
        nextLook_ = now + kLookEvery;
        talk_->Refresh();
    }
    SupportDraft& draft = *talk_->draft;
    draft.Update();
    if (reply_->Value() != draft.Text()) ShowDraft();
    if (std::exchange(sending_, talk_->sending) != talk_->sending && talk_->Subject() == SupportTalk::About::Wish)
        send_->Set(Said(sending_ ? "Posting…" : "Post"));
    attach_->Enable(!draft.Uploading());
    send_->Enable(!talk_->sending && !draft.Uploading() && !draft.Empty());
    trouble_->Class("hidden", !talk_->failed && !talk_->silent);
    if (std::exchange(shown_, talk_->version) != talk_->version) AddBubbles();
}

// Adds new messages. Scrolls to the end only if the player was there already.
void SupportTalkView::AddBubbles() {
    constexpr float kNearEnd = 24;
    const bool isOwn = !talk_->said.empty() && talk_->said.back().mine && talk_->said.size() != shownCount_;
    const bool follows = shownCount_ == 0 || isOwn || list_->Down().High() - list_->Offset().y <= kNearEnd;
    shownCount_ = talk_->said.size();
    const std::vector<doc::Ptr<doc::Element>> before(list_->Children().begin(),
                                                     // keeps their pictures loaded until the new bubbles use them
                                                     list_->Children().end());
    list_->Clear();
    empty_->Class("hidden", !talk_->said.empty() || !talk_->version);
    std::optional<DateTime> last;
    const bool isChat = talk_->Subject() == SupportTalk::About::Help;
    for (const SupportTalk::Said& each : talk_->said) {
        if (isChat) AddPause(std::exchange(last, each.at), each.at);
        doc::Element& bubble = *list_->AddNew();
        bubble.Class(each.isNotice ? "notice" : "bubble");
        bubble.Class("mine", each.mine);
        bubble.Class("new", each.isNew);
        if (!each.isNotice && !(isChat && each.mine)) AddHead(bubble, each);
        AddText(bubble, each);
        if (!each.deleted) AddSupportPictures(bubble, each.pictures);
        if (each.asks) AddQuestion(bubble, each);
    }
    const Vec2 to{0, follows ? kInfinity : list_->Offset().y};
    list_->After(0, [list = list_.get(), to] { list->ScrollTo(to); });
}

// In a chat, tells the time where nobody had written for a while. Comments show their time beside each name.
void SupportTalkView::AddPause(std::optional<DateTime> last, std::optional<DateTime> next) {
    constexpr double kShort = 5 * 60;
    if (!next || (last && next->SecondsSince(*last) <= kShort)) return;
    const std::string time = FormatDate(next->Local(), Language::GetTranslation({"talk_time", "MMM d, h:mm tt"}),
                                        Language::GetDateTimeFormatInfo());
    list_->AddNew<doc::Label>(time)->SetClasses("notice small muted");
}

void SupportTalkView::AddHead(doc::Element& bubble, const SupportTalk::Said& each) {
    doc::Element& head = *bubble.AddNew();
    head.Class("row"), head.Class("said-by");
    const auto write = [&](const std::string& text, const char* look) {
        const auto label = head.AddNew<doc::Label>(text);
        label->SetMarkup(false);
        label->Class("small"), label->Class(look);
    };
    if (!each.mine) write(Initials(each.name), "initials");
    write(each.mine ? Said("You") : each.name, "muted");
    if (each.byTeam) write(Said("staff"), "badge");
    if (each.isNew) write(Said("New"), "badge");
    if (each.at && talk_->Subject() != SupportTalk::About::Help)
        write("·  " + InboxTab::RelativeTime(*each.at, DateTime::Now()), "muted");
}

void SupportTalkView::AddText(doc::Element& bubble, const SupportTalk::Said& each) {
    if (!each.wants.empty()) return AddRequest(bubble, each);
    if (!each.deleted && talk_->Subject() == SupportTalk::About::Wish)
        return SnagwireMarkdownRenderer::RenderTo(bubble, each.text);
    if (!each.deleted && each.text.empty()) return;
    const auto text = bubble.AddNew<doc::Label>(each.deleted ? Said("[deleted]") : each.text);
    text->SetMarkup(false);  // players and supporters may write anything
    text->Class("words"), text->Class("muted", each.deleted || each.isNotice);
}

// Asks in the game's own words, so that nobody can talk the player into something else. What exactly would leave this
// machine stands below.
void SupportTalkView::AddRequest(doc::Element& bubble, const SupportTalk::Said& request) {
    const char* const question =
        request.wants == "file" ? "The team asks for this file or folder of your game. Do you want to send it?"
        : request.wants == "look"
            ? "The team wants to look into your game while you play, and may change it. Do you let them?"
        : request.wants == "script"
            ? "The team asks to run these lines in your game. They can change a run, but have no files. Do you let them?"
        : request.wants == "playerprefs" ? "The team asks for these settings of your game. Do you want to send them?"
                                         : "The team asks what kind of machine you play on. Do you want to tell?";
    bubble.AddNew<doc::Label>(Said(question))->Class("words");
    if (request.text.empty()) return;
    const auto what = bubble.AddNew<doc::Label>(request.text);
    what->SetMarkup(false);
    what->Class("words"), what->Class("accent");
    if (request.wants != "file" || !request.answer.empty()) return;
    const auto [count, bytes] = LookAtFiles(request.text);
    // rounded up, so that a small file isn't shown as 0
    const double megabytes = std::ceil(double(bytes) / (1 << 20) * 10) / 10;
    const LanguageKey size("Files: {0}, together {1} MB", "Files: {0}, together {1} MB");
    const auto much =
        bubble.AddNew<doc::Label>(Language::GetTranslation(size.With(count, fmt::format("{:.1f}", megabytes))));
    much->Class("small");
}

void SupportTalkView::AddQuestion(doc::Element& bubble, const SupportTalk::Said& question) {
    const bool isSolved = question.wants.empty();  // asks whether the problem is solved
    if (!question.answer.empty()) {
        const bool yes = question.answer == "approved";
        const char* const outcome = isSolved ? yes ? "You confirmed it's solved." : "Reopened — we'll keep looking."
                                    : yes    ? "You said yes"
                                             : "You said no";
        bubble.AddNew<doc::Label>(Said(outcome))->SetClasses("words accent");
        if (!question.trouble.empty())
            bubble
                .AddNew<doc::Label>(Said(question.trouble.contains("too large")
                                             ? "Nothing was sent: it is too large."
                                             : "Nothing was sent: the game cannot give this away."))
                ->Class("danger");
        return;
    }
    doc::Element& row = *bubble.AddNew();
    row.SetClasses("row composer");
    for (const bool yes : {true, false}) {
        const char* const text = isSolved ? yes ? "Yes, it's solved" : "Not yet" : yes ? "Yes" : "No";
        const auto button = row.AddNew<doc::Button>(Said(text));
        button->Enable(!talk_->Answering());
        button->clicked.Add([talk = talk_, question, yes] { talk->Answer(question, yes); }).Forget();
    }
}

}  // namespace game
