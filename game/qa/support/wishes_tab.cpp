#include "game/qa/support/wishes_tab.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/preferences.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialogs_cfg.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/reports/short_text.h"
#include "game/qa/support/markdown.h"
#include "game/qa/support/pictures.h"

using namespace engine;

namespace game {
namespace {

constexpr double kLimit = 20;  // seconds for an answer
constexpr int kPageSize = 25;
constexpr double kSimilar = 0.85;                    // of 1, where the player is asked
constexpr std::size_t kTitle = 180, kPreview = 160;  // letters
constexpr const char* kEmail = "qz_feedback_email";

std::string Shortened(std::string_view text, std::size_t letters, std::string_view sign) {
    const bool fits = FirstLetters(text, letters).size() == text.size();
    return fits ? std::string(text) : FirstLetters(text, letters - 3) + std::string(sign);
}

// The first line is the title.
std::pair<std::string, std::string> TitleAndRest(std::string_view idea) {
    const std::size_t end = std::min(idea.find('\n'), idea.size());
    const std::string_view line = Trim(idea.substr(0, end));
    const std::string title = Shortened(line, kTitle, "...");
    return {title, std::string(Trim(title == line ? idea.substr(end) : idea))};
}

std::string Said(const char* text) { return Language::GetTranslation(LanguageKey(text, text)); }
std::string Counted(int count, const char* one, const char* more) {
    return Language::GetTranslation(LanguageKey(count == 1 ? one : more, count == 1 ? one : more).With(count));
}

}  // namespace

SupportWishesTab::SupportWishesTab(doc::Element& body)
    : body_(body.shared_from_this()), talk_(*body.Find("wish-talk")), draft_(SupportDraft::At("wish")) {
    const auto press = [&](std::string_view button, std::function<void()> call) {
        body.Find<doc::Button>(button)->clicked.Add(std::move(call)).Forget();
    };
    body.Find<doc::TextField>("wish-search")->On<doc::Changed<std::string>>([this](auto& change) {
        search_ = GetWords(change.now);
        ShowList();
    });
    body.Find<doc::Toggle>("wish-mine")->On<doc::Changed<bool>>([this](auto& change) {
        onlyMine_ = change.now;
        ShowList();
    });
    press("wish-more", [this] {
        if (loading_.Done()) loading_ = Load(pages_ + 1);
    });
    press("wish-new", [this] {
        ShowPage("wish-form");
        body_->Find<doc::TextField>("wish-text")->Focus();
    });
    const auto text = body.Find<doc::TextField>("wish-text");
    text->SetQuietly(draft_->Text());
    text->On<doc::Changed<std::string>>([draft = draft_](auto& change) { draft->SetText(change.now); });
    draft_->ShowPictures(*body.Find("wish-pictures"));
    press("wish-attach", [this] { draft_->AddPicture(); });
    press("wish-send", [this] { sending_ = Post(false); });
    press("wish-vote", [this] {
        if (sending_.Done()) sending_ = Vote(shown_.id, shown_.voted);
    });
    press("similar-post", [this] { sending_ = Post(true); });
    press("similar-vote", [this] {
        if (!similar_.voted) sending_ = Vote(similar_.id);
        else ShowPage("wish-list");  // a second vote would take back the first
    });
    ShowElement(body, "no-wishes", false);  // nobody knows yet
    ShowPage("wish-list");
}

// ---- Reading

void SupportWishesTab::Refresh() {
    if (tags_.empty() && loadingTags_.Done()) loadingTags_ = LoadTags();
    askedAgain_ = !loading_.Done();
    if (!askedAgain_) loading_ = Load(1);
}

bool SupportWishesTab::HasNews() const { return std::ranges::any_of(wishes_, &Wish::news); }

static std::vector<std::string> TextsIn(const Json& list, std::string_view key = {}) {
    std::vector<std::string> texts;
    if (const Json::List* const all = list.AsList())
        for (const Json& each : *all) {
            if (const std::string* text = each.AsText()) texts.push_back(*text);
            else if (const Json::Map* const map = each.AsMap()) texts.push_back(map->GetString(key));
        }
    return texts;
}

SupportWishesTab::Wish SupportWishesTab::ReadWish(const Json::Map& item) {
    return {.id = item.GetString("id"),
            .title = item.GetString("title"),
            .body = item.GetString("body"),
            .author = item.GetString("authorName"),
            .votes = item.GetInt("voteCount"),
            .comments = item.GetInt("commentCount"),
            .voted = item.GetBool("hasMyVote"),
            .own = item.GetString("createdBy") == "device:" + SnagwireHttp::DeviceId(),
            .news = item.GetInt("unreadReplyCount") > 0,
            .tags = TextsIn(item["tagIds"]),
            .pictures = TextsIn(item["media"], "url")};
}

Task<> SupportWishesTab::LoadTags() {
    const auto result = co_await SnagwireHttp::Get("/api/feedback/tags", kLimit);
    const Json::Map answer = Json::ParseObject(result.ok ? result.body : "{}");
    if (const Json::List* const tags = answer["tags"].AsList())
        for (const Json& each : *tags)
            if (const Json::Map* const tag = each.AsMap(); tag && !tag->GetString("id").empty())
                tags_.push_back({tag->GetString("id"), tag->GetString("name", "tag"),
                                 Colour::FromHex(tag->GetString("color")).value_or(Colour(0.89f, 0.38f, 0.1f))});
    ShowTags();
    ShowList();
}

Task<> SupportWishesTab::Load(int page) {
    const auto result =
        co_await SnagwireHttp::Get(fmt::format("/api/feedback?sort=votes&page={}&pageSize={}", page, kPageSize), kLimit);
    if (!result.ok) {
        Say(Language::GetTranslation(
            LanguageKey("Could not load feedback (HTTP {0}).", "Could not load feedback (HTTP {0}).").With(result.code)));
        co_return;
    }
    if (page_ == "wish-list") Say("");
    const Json::Map answer = Json::ParseObject(result.body);
    if (page == 1) wishes_.clear();
    if (const Json::List* const items = answer["items"].AsList())
        for (const Json& each : *items)
            if (const Json::Map* const item = each.AsMap()) wishes_.push_back(ReadWish(*item));
    pages_ = page;
    hasMore_ = answer.GetBool("hasMore");
    ShowList();
}

void SupportWishesTab::Update() {
    if (askedAgain_ && loading_.Done()) Refresh();
    const bool isFree = sending_.Done();
    for (const char* button : {"wish-send", "similar-post", "similar-vote"})
        body_->Find<doc::Button>(button)->Enable(isFree && !draft_->Uploading() && !Trim(draft_->Text()).empty());
    body_->Find("wish-text")->Enable(isFree);
    body_->Find("wish-attach")->Enable(isFree && !draft_->Uploading());
    draft_->Update();
    if (page_ == "wish-page") talk_.Update();
}

// ---- The list

static void AddTagChip(doc::Element& row, const std::string& name, Colour colour, bool filled,
                       std::function<void()> pressed) {
    const auto chip = row.AddNew<doc::Button>(Language::GetTranslation(LanguageKey(name, name)));
    chip->SetClasses("ui-button about");
    chip->Inline().BackgroundColour(filled ? colour : colour.WithAlpha(0.22f));
    const bool isLight = 0.299f * colour.r + 0.587f * colour.g + 0.114f * colour.b > 0.6f;
    chip->Inline().TextColour(!filled ? colour : isLight ? Colour::Black() : Colour::White());
    if (pressed) chip->clicked.Add(std::move(pressed)).Forget();
    else chip->focusable = chip->picks = false;
}

// Above the list they choose what is shown, below a new wish what it is about.
void SupportWishesTab::ShowTags() {
    for (const auto& [name, chosen] : {std::pair("tag-filter", &filterTagIds_), {"tag-picker", &ownTagIds_}}) {
        const auto row = body_->Find(name);
        row->Clear();
        for (const Tag& tag : tags_)
            AddTagChip(*row, tag.name, tag.colour, chosen->contains(tag.id), [this, chosen, id = tag.id] {
                if (chosen->erase(id) == 0) chosen->insert(id);
                ShowTags();
                if (chosen == &filterTagIds_) ShowList();
            });
    }
}

void SupportWishesTab::ShowList() {
    const auto list = body_->Find<doc::ScrollView>("wishes");
    list->Clear();
    for (const Wish& wish : wishes_)
        if ((wish.own || !onlyMine_) &&
            (filterTagIds_.empty() ||
             std::ranges::any_of(wish.tags, [&](const auto& tag) { return filterTagIds_.contains(tag); })) &&
            MatchesFilter(wish.title + " " + wish.body, search_))
            AddRow(*list, wish);
    ShowElement(*body_, "no-wishes", list->Children().empty());
    WriteText(*body_, "no-wishes",
              Said(wishes_.empty() ? "No feature requests yet. Be the first to suggest something!"
                   : onlyMine_ && search_.empty() && filterTagIds_.empty() ? "You haven't requested any features yet."
                                                                           : "No feedback matches your filters."));
    ShowElement(*body_, "wish-more", hasMore_);
}

void SupportWishesTab::AddTags(doc::Element& below, const Wish& wish) const {
    if (wish.tags.empty()) return;
    doc::Element& about = *below.AddNew();
    about.Class("row");
    for (const Tag& tag : tags_)
        if (std::ranges::count(wish.tags, tag.id) > 0) AddTagChip(about, tag.name, tag.colour, false, {});
}

static std::string ByWhom(const std::string& author) {
    return author.empty() ? "" : Language::GetTranslation(LanguageKey("lvl_by", "by {0}").With(author));
}

void SupportWishesTab::AddRow(doc::Element& list, const Wish& wish) {
    doc::Element& row = *list.AddNew();
    row.Class("support-row"), row.Class("row");
    row.Class("news", wish.news);
    doc::Element& middle = *row.AddNew();
    middle.Class("grow"), middle.Class("shrink");
    const auto write = [&](const std::string& text, const char* look) {
        if (text.empty()) return;
        const auto label = middle.AddNew<doc::Label>(text);
        label->SetMarkup(false);
        label->Class("words"), label->Class(look);
    };
    write(wish.title.empty() ? Said("(untitled)") : wish.title, "strong");
    write(ByWhom(wish.author), "small");
    write(Shortened(SnagwireMarkdownRenderer::StripForPreview(wish.body), kPreview, "…"), "small");
    if (wish.comments) write(Counted(wish.comments, "{0} comment", "{0} comments"), "small");
    AddTags(middle, wish);

    const auto vote = row.AddNew<doc::Button>(fmt::format("▲ {}", wish.votes));
    vote->SetName("vote");
    vote->Class("vote");
    vote->Class("primary", wish.voted);
    vote->clicked
        .Add([this, id = wish.id, voted = wish.voted] {
            if (sending_.Done()) sending_ = Vote(id, voted);
        })
        .Forget();
    row.Tap([this, wish] { ShowWish(wish); });
}

void SupportWishesTab::ShowWish(const Wish& wish) {
    const auto title = body_->Find<doc::Label>("wish-title");
    title->SetMarkup(false);
    title->Set(wish.title);
    const auto body = body_->Find("wish-body");
    body->Clear();
    if (const std::string author = ByWhom(wish.author); !author.empty()) {
        const auto label = body->AddNew<doc::Label>(author);
        label->SetMarkup(false);
        label->Class("small");
    }
    AddTags(*body, wish);
    SnagwireMarkdownRenderer::RenderTo(*body, wish.body);
    const auto pictures = body_->Find("wish-own-pictures");
    pictures->Clear();
    AddSupportPictures(*pictures, wish.pictures);
    shown_ = wish;
    ShowVotes();
    const std::string path = "/api/feedback/" + Web::Escape(wish.id) + "/comments";
    talk_.Show(SupportTalk::At({path, "comments", path, true}));
    ShowPage("wish-page");
    if (wish.news) SnagwireHttp::PostJson("/api/v1/feedback/" + Web::Escape(wish.id) + "/read", "{}", kLimit).Forget();
}

void SupportWishesTab::ShowVotes() {
    const auto vote = body_->Find<doc::Button>("wish-vote");
    vote->Set("▲ " + Counted(shown_.votes, "{0} vote", "{0} votes"));
    vote->Class("primary", shown_.voted);
}

void SupportWishesTab::ShowPage(std::string_view name) {
    page_ = name;
    Say("");
    if (name != "wish-page") {
        body_->Find("wish-own-pictures")->Clear();
        talk_.Show(nullptr);
    }
    for (const std::string_view each : {"wish-list", "wish-page", "wish-form", "wish-similar"})
        ShowElement(*body_, each, each == name);
}

void SupportWishesTab::Say(std::string_view trouble) {
    WriteText(*body_, "wish-trouble", trouble);
    ShowElement(*body_, "wish-trouble", !trouble.empty());
}

bool SupportWishesTab::Back() {
    if (page_ == "wish-list") return false;
    ShowPage(page_ == "wish-similar" ? "wish-form" : "wish-list");
    Refresh();
    return true;
}

// ---- Voting and posting

// As the service takes them. He may also leave it empty.
static bool MayBeAddress(const std::string& typed) {
    const std::string_view text = Trim(typed);
    const std::size_t at = text.find('@');
    return text.empty() || (at != 0 && at + 1 < text.size() && at == text.rfind('@') && text.size() <= 320 &&
                            text.find_first_of(" \t\r\n") == text.npos);
}

// The player is asked once, at his first vote, where he can be told of answers.
static Task<> OfferEmail() {
    constexpr const char* kAsked = "qz_feedback_email_asked";
    if (Preferences::Int(kAsked) == 1) co_return;
    Preferences::Set(kAsked, 1);
    const Promise<> closed;
    auto builder = TextInputDialogBuilder::Create(
        &MayBeAddress,
        {"qa_email_prompt",
         "Want updates when the team replies?\n\nOptional — we'll only email you when someone posts a reply."});
    builder.WithAssetKey(DialogsCfg::TextInputDialogAsset()).WithPlaceholderText(LanguageKey::Raw("anna@example.com"));
    builder.WithCancelKey({"Skip", "Skip"}).WithEnterKey({"Save", "Save"});
    builder.WithEnterCallback([](std::string address) {
        if (const std::string_view text = Trim(address); !text.empty()) Preferences::Set(kEmail, text);
        Preferences::Save();
    });
    builder.WithDialogCloseCallback([closed] { closed.TrySet(); });  // also when it went with the scene
    if (builder.Build()) co_await closed;
}

Task<> SupportWishesTab::Vote(std::string id, bool takesBack) {
    if (!takesBack) co_await OfferEmail();
    Json::Map vote;
    if (const std::string email = Preferences::Text(kEmail); !takesBack && !email.empty()) vote.Set("email", email);
    const auto result =
        co_await SnagwireHttp::PostJson("/api/feedback/" + Web::Escape(id) + "/vote", Json(vote).Serialize(), kLimit);
    if (!result.ok) {
        Say(Said("Could not vote. Please try again."));
        co_return;
    }
    if (page_ == "wish-similar") ShowPage("wish-list");
    if (page_ == "wish-page" && id == shown_.id) {
        const Json::Map now = Json::ParseObject(result.body);
        shown_.votes = now.GetInt("voteCount"), shown_.voted = now.GetBool("hasMyVote");
        ShowVotes();
        Say("");
    }
    Refresh();
}

Task<> SupportWishesTab::Post(bool evenIfSimilar) {
    const auto [title, description] = TitleAndRest(Trim(draft_->Text()));
    if (title.empty()) co_return;
    Say("");
    if (!evenIfSimilar && co_await OfferSimilar(title, description)) co_return;
    const Json::Map wish{{"title", title},
                         {"description", description},
                         {"media", draft_->Media()},
                         {"tagIds", Json::List(ownTagIds_.begin(), ownTagIds_.end())},
                         {"playerName", SnagwireRuntime::PlayerName()}};
    const auto result = co_await SnagwireHttp::PostJson("/api/feedback", Json(wish).Serialize(), kLimit);
    if (!result.ok) {
        Say(Said("Could not submit. Please try again."));
        co_return;
    }
    draft_->Clear();
    ownTagIds_.clear();
    ShowTags();
    body_->Find<doc::TextField>("wish-text")->SetQuietly("");
    ShowPage("wish-list");
    Refresh();
}

// When the service cannot say, the wish is posted.
Task<bool> SupportWishesTab::OfferSimilar(std::string title, std::string description) {
    const Json::Map wish{{"title", title}, {"description", description}};
    const auto result = co_await SnagwireHttp::PostJson("/api/feedback/similarity", Json(wish).Serialize(), kLimit);
    const Json::Map answer = Json::ParseObject(result.ok ? result.body : "{}");
    const Json::Map* best = nullptr;
    double highest = kSimilar;
    if (const Json::List* const matches = answer["matches"].AsList())
        for (const Json& each : *matches)
            if (const Json::Map* const match = each.AsMap(); match && (*match)["score"].AsNumber().value_or(0) > highest)
                best = match, highest = *(*match)["score"].AsNumber();
    if (!best) co_return false;
    similar_ = ReadWish(*best);
    const auto name = body_->Find<doc::Label>("similar-title");
    name->SetMarkup(false);
    name->Set(similar_.title);
    WriteText(*body_, "similar-votes", Counted(similar_.votes, "{0} vote", "{0} votes"));
    ShowPage("wish-similar");
    co_return true;
}

}  // namespace game
