#include "game/qa/support/wish_form.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/text.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/support/draft.h"
#include "game/scripting/assistant/text.h"

using namespace engine;

namespace game {
namespace {

constexpr double kSimilar = 0.85;  // the player is asked if another wish is at least so similar (1: the same)
constexpr std::size_t kTitle = 180, kExcerpt = 240;  // letters

// The first line is the title. One that is too long for that stands whole in the description.
std::pair<std::string, std::string> TitleAndRest(std::string_view idea, std::string_view note) {
    const std::size_t end = std::min(idea.find('\n'), idea.size());
    const std::string line = AiText::CollapseSpaces(idea.substr(0, end));
    std::string title = Shortened(line, kTitle, "..."), rest(Trim(title == line ? idea.substr(end) : idea));
    if (!rest.empty() && !note.empty()) rest += "\n\n";
    return {std::move(title), rest.append(note)};
}

}  // namespace

SupportWishForm::SupportWishForm(doc::Element& body, Host host)
    : body_(body.shared_from_this()),
      host_(std::move(host)),
      idea_(SupportDraft::At("wish")),
      note_(SupportDraft::At("wish note")) {
    const auto press = [&](std::string_view button, std::function<void()> call) {
        body.Find<doc::Button>(button)->clicked.Add(std::move(call)).Forget();
    };
    Link("wish-text", "wish-text-length", *idea_);
    Link("wish-note", "wish-note-length", *note_);
    idea_->ShowPictures(*body.Find("wish-pictures"));
    press("wish-attach", [this] {
        idea_->AddPicture();
        body_->Find<doc::TextField>("wish-text")->Focus();  // most players write on
    });
    press("wish-send", [this] { sending_ = Post(false, host_.hold()); });
    press("similar-post", [this] { sending_ = Post(true, host_.hold()); });
    press("similar-vote", [this] {
        if (!similar_.voted) host_.vote(similar_.id);
        else host_.showPage("wish-list");  // the player has voted already, and another vote would take that back
    });
}

// What the player writes is kept, and counted below.
void SupportWishForm::Link(const char* field, const char* count, SupportDraft& draft) {
    const auto text = body_->Find<doc::TextField>(field);
    const auto tell = [text = text.get(), label = body_->Find<doc::Label>(count).get()] {
        label->Set(fmt::format("{}/{}", ui::Units(text->Value()), text->edit.limit));
    };
    text->SetQuietly(draft.Text());
    text->On<doc::Changed<std::string>>([tell, draft = draft.shared_from_this()](auto& change) {
        draft->SetText(change.now);
        tell();
    });
    tell();
}

void SupportWishForm::Open() {
    host_.showPage("wish-form");
    body_->Find<doc::TextField>("wish-text")->Focus();
}

void SupportWishForm::SetTags(std::vector<SupportTag> tags) {
    tags_ = std::move(tags);
    std::erase_if(chosen_, [this](const auto& id) { return std::ranges::count(tags_, id, &SupportTag::id) == 0; });
    ShowTags();
}

void SupportWishForm::ShowTags() {
    ShowElement(*body_, "tag-heading", !tags_.empty());
    const auto row = body_->Find("tag-picker");
    row->Clear();
    for (const SupportTag& tag : tags_)
        AddTagChip(*row, tag, chosen_.contains(tag.id), [this, id = tag.id] {
            if (chosen_.erase(id) == 0) chosen_.insert(id);
            ShowTags();
        });
}

void SupportWishForm::Update() {
    const bool isFree = sending_.Done(), isWritten = !Trim(idea_->Text()).empty();
    for (const char* button : {"wish-send", "similar-post", "similar-vote"})
        body_->Find<doc::Button>(button)->Enable(isFree && !idea_->Uploading() && isWritten);
    if (std::exchange(checking_, !isFree) == isFree)
        body_->Find<doc::Button>("wish-send")->Set(Said(isFree ? "Submit Feature Request" : "Checking…"));
    for (const char* field : {"wish-text", "wish-note"}) body_->Find(field)->Enable(isFree);
    body_->Find("wish-attach")->Enable(isFree && !idea_->Uploading());
    idea_->Update();
}

Task<> SupportWishForm::Post(bool evenIfSimilar, std::shared_ptr<const void>) {
    const auto [title, description] = TitleAndRest(Trim(idea_->Text()), Trim(note_->Text()));
    if (title.empty()) co_return;
    host_.say("");
    if (!evenIfSimilar && co_await OfferSimilar(title, description)) co_return;
    Json::Map wish{{"title", title}, {"description", description}};
    if (evenIfSimilar) wish.Set("bypassSimilarity", true);
    wish.Set("attachments", idea_->Media());
    wish.Set("tags", Json::List(chosen_.begin(), chosen_.end()));
    wish.Set("playerName", SnagwireRuntime::PlayerName());
    const auto result = co_await SnagwireHttp::PostJson("/api/feedback", Json(wish).Serialize());
    if (!result.ok) {
        Log::Warning(fmt::format("[Snagwire.FeedbackBoard] Create failed (HTTP {}).", result.code));
        host_.say(Said("Could not submit feedback. Please try again."));
        co_return;
    }
    idea_->Clear(), note_->Clear();
    chosen_.clear();
    ShowTags();
    for (const char* field : {"wish-text", "wish-note"}) body_->Find<doc::TextField>(field)->Set("");
    host_.posted();
}

// Asks the player if there is a similar wish. If the service doesn't answer, the wish is posted.
Task<bool> SupportWishForm::OfferSimilar(std::string title, std::string description) {
    const Json::Map wish{{"title", title}, {"description", description}};
    const auto result = co_await SnagwireHttp::PostJson("/api/feedback/similarity", Json(wish).Serialize());
    Json::Map answer;
    try {
        if (result.ok) answer = Json::ParseObject(result.body);
    } catch (const FormatError&) {
    }
    const Json::Map* best = nullptr;
    double highest = kSimilar;
    if (const Json::List* const matches = answer["matches"].AsList())
        for (const Json& each : *matches)
            if (const Json::Map* const match = each.AsMap(); match && (*match)["score"].AsNumber().value_or(0) > highest)
                best = match, highest = *(*match)["score"].AsNumber();
    if (!best) co_return false;
    similar_ = SupportWish::Read(*best);
    for (const auto& [label, text] :
         {std::pair("similar-title", similar_.title.empty() ? Said("(untitled)") : similar_.title),
          {"similar-body", Shortened(similar_.body, kExcerpt)},
          {"similar-votes", CountedVotes(similar_.votes)}}) {
        body_->Find<doc::Label>(label)->SetMarkup(false);
        body_->Find<doc::Label>(label)->Set(text);
    }
    ShowElement(*body_, "similar-body", !similar_.body.empty());
    host_.showPage("wish-similar");
    co_return true;
}

}  // namespace game
