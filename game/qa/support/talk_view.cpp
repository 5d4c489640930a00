#include "game/qa/support/talk_view.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/qa/support/data_requests.h"
#include "game/qa/support/markdown.h"
#include "game/qa/support/pictures.h"
#include "game/screens/social/inbox_tab.h"

using namespace engine;

namespace game {

static constexpr double kLookEvery = 5;  // seconds

static std::string Said(const char* text) { return Language::GetTranslation(LanguageKey(text, text)); }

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
    attach_ = place.Find<doc::Button>("attach");
    attach_->clicked
        .Add([this] {
            if (talk_) talk_->draft->AddPicture();
        })
        .Forget();
    pictures_ = place.Find("pictures");
    send_->clicked
        .Add([this] {
            if (talk_) talk_->Send();
        })
        .Forget();
}

void SupportTalkView::Show(std::shared_ptr<SupportTalk> talk) {
    talk_ = std::move(talk);
    shown_ = -1;
    nextLook_ = 0;
    list_->Clear();
    pictures_->Clear();
    if (!talk_) return;
    reply_->SetQuietly(talk_->draft->Text());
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
    if (reply_->Value() != draft.Text()) reply_->SetQuietly(draft.Text());  // it was taken
    reply_->Enable(!talk_->sending);
    attach_->Enable(!talk_->sending && !draft.Uploading());
    send_->Enable(!talk_->sending && !draft.Uploading() && !draft.Empty());
    trouble_->Class("hidden", !talk_->failed && !talk_->silent);
    if (std::exchange(shown_, talk_->version) != talk_->version) AddBubbles();
}

void SupportTalkView::AddBubbles() {
    const std::vector<doc::Ptr<doc::Element>> before(list_->Children().begin(),
                                                     list_->Children().end());  // for their pictures
    list_->Clear();
    empty_->Class("hidden", !talk_->said.empty() || !talk_->version);
    for (const SupportTalk::Said& each : talk_->said) {
        doc::Element& bubble = *list_->AddNew();
        bubble.Class("bubble");
        bubble.Class("mine", each.mine);
        const std::string when = each.at ? "  ·  " + InboxTab::RelativeTime(*each.at, DateTime::Now()) : "";
        const auto head = bubble.AddNew<doc::Label>((each.mine ? Said("You") : each.name) + when);
        head->SetMarkup(false);
        head->Class("small"), head->Class("muted");
        if (!each.wants.empty()) {
            AddRequest(bubble, each);
        } else if (talk_->Formatted()) {
            SnagwireMarkdownRenderer::RenderTo(bubble, each.text);
        } else if (!each.text.empty()) {
            const auto text = bubble.AddNew<doc::Label>(each.text);
            text->SetMarkup(false);  // people write what they like
            text->Class("words");
        }
        AddSupportPictures(bubble, each.pictures);
        if (each.asks) AddQuestion(bubble, each);
    }
    list_->After(0, [list = list_.get()] { list->ScrollTo({0, kInfinity}); });
}

// In our own words, so that nobody is talked into something else. What exactly would leave this machine stands below.
void SupportTalkView::AddRequest(doc::Element& bubble, const SupportTalk::Said& request) {
    const char* const question =
        request.wants == "file" ? "The team asks for this file or folder of your game. Do you want to send it?"
        : request.wants == "look"
            ? "The team wants to look into your game while you play, and may change it. Do you let them?"
        : request.wants == "playerprefs" ? "The team asks for these settings of your game. Do you want to send them?"
                                         : "The team asks what kind of machine you play on. Do you want to tell?";
    bubble.AddNew<doc::Label>(Said(question))->Class("words");
    if (request.text.empty()) return;
    const auto what = bubble.AddNew<doc::Label>(request.text);
    what->SetMarkup(false);
    what->Class("words"), what->Class("accent");
    if (request.wants != "file" || !request.answer.empty()) return;
    const auto [count, bytes] = LookAtFiles(request.text);
    const double megabytes = std::ceil(double(bytes) / (1 << 20) * 10) / 10;  // a small file is not nothing
    const LanguageKey size("Files: {0}, together {1} MB", "Files: {0}, together {1} MB");
    const auto much =
        bubble.AddNew<doc::Label>(Language::GetTranslation(size.With(count, fmt::format("{:.1f}", megabytes))));
    much->Class("small");
}

void SupportTalkView::AddQuestion(doc::Element& bubble, const SupportTalk::Said& question) {
    if (!question.answer.empty()) {
        bubble.AddNew<doc::Label>(Said(question.answer == "approved" ? "You said yes" : "You said no"))->Class("accent");
        if (question.failed)
            bubble.AddNew<doc::Label>(Said("Nothing was sent: the game cannot give this away."))->Class("danger");
        return;
    }
    doc::Element& row = *bubble.AddNew();
    row.Class("row");
    for (const bool yes : {true, false}) {
        const auto button = row.AddNew<doc::Button>(Said(yes ? "Yes" : "No"));
        button->Enable(!talk_->Answering());
        button->clicked.Add([talk = talk_, question, yes] { talk->Answer(question, yes); }).Forget();
    }
}

}  // namespace game
