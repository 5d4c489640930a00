#include "game/qa/support/wishes_tab.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/support/email.h"
#include "game/qa/support/markdown.h"
#include "game/qa/support/pictures.h"
#include "game/qa/support/pressable.h"

using namespace engine;

namespace game {
namespace {

constexpr int kPageSize = 25;
constexpr std::size_t kPreview = 160;   // letters
constexpr float kNearEnd = 40;          // more is loaded when so little of the list is left below
constexpr double kNextPageAfter = 0.1;  // seconds

struct Page {
    std::vector<SupportWish> wishes;
    bool hasMore = false;
};

// Throws an error if the answer can't be read.
Page ReadPage(std::string_view body) {
    const Json answer = Json::Parse(body);
    const Json::Map* const map = answer.AsMap();
    const Json::List* const items = map ? (*map)["items"].AsList() : answer.AsList();
    Page page;
    for (const Json& each : items ? *items : Json::List())
        if (const Json::Map* const item = each.AsMap()) page.wishes.push_back(SupportWish::Read(*item));
    page.hasMore = map && map->Has("hasMore") ? map->GetBool("hasMore") : page.wishes.size() >= kPageSize;
    return page;
}

}  // namespace

SupportWishesTab::SupportWishesTab(doc::Element& body)
    : body_(body.shared_from_this()),
      talk_(*body.Find("wish-talk")),
      form_(std::make_shared<SupportWishForm>(
          body, SupportWishForm::Host{.showPage = [this](std::string_view name) { ShowPage(name); },
                                      .say = [this](std::string_view trouble) { Say(trouble); },
                                      .posted =
                                          [this] {
                                              ShowPage("wish-list");
                                              Refresh();
                                          },
                                      .vote = [this](const std::string& id) { sending_ = Vote(id); },
                                      .hold = [this] { return shared_from_this(); }})) {
    const auto press = [&](std::string_view button, std::function<void()> call) {
        body.Find<doc::Button>(button)->clicked.Add(std::move(call)).Forget();
    };
    body.Find<doc::TextField>("wish-search")->On<doc::Changed<std::string>>([this](auto& change) {
        search_ = InCapitals(Trim(change.now));
        body_->Find<doc::ScrollView>("wishes")->ScrollTo({});
        ShowList();
    });
    body.Find<doc::Toggle>("wish-mine")->On<doc::Changed<bool>>([this](auto& change) {
        onlyMine_ = change.now;
        ShowList();
    });
    press("wish-more", [this] {
        if (loading_.Done()) loading_ = Load(pages_ + 1);
    });
    press("wish-new", [this] { form_->Open(); });
    press("wish-vote", [this] {
        if (sending_.Done()) sending_ = Vote(shown_.id, shown_.voted);
    });
    for (const char* const later : {"wish-more", "tag-filter"}) ShowElement(body, later, false);
    WriteText(body, "no-wishes", Said("Loading…"));
    ShowPage("wish-list");
}

// ---- Reading

void SupportWishesTab::Refresh() {
    if (tags_.empty() && loadingTags_.Done()) loadingTags_ = LoadTags();
    askedAgain_ = !loading_.Done();
    if (!askedAgain_) loading_ = Load(1);
}

void SupportWishesTab::Enter() {
    ShowPage("wish-list");
    Refresh();
}

Task<> SupportWishesTab::LoadTags() {
    const auto result = co_await SnagwireHttp::Get("/api/feedback/tags");
    tags_ = SupportTag::ReadAll(Json::ParseObject(result.ok ? result.body : "{}")["tags"]);
    form_->SetTags(tags_);
    ShowTags();
}

Task<> SupportWishesTab::Load(int page) {
    const auto result =
        co_await SnagwireHttp::Get(fmt::format("/api/feedback?sort=votes&page={}&pageSize={}", page, kPageSize));
    const auto fail = [this](const std::string& trouble) {
        nextPage_ = kInfinity;  // no further page by itself, but the player may try again
        if (wishes_.empty()) WriteText(*body_, "no-wishes", trouble);
        else Say(trouble);
    };
    if (!result.ok)
        co_return fail(Language::GetTranslation(
            LanguageKey("Could not load feedback (HTTP {0}).", "Could not load feedback (HTTP {0}).").With(result.code)));
    Page loaded;
    try {
        loaded = ReadPage(result.body);
    } catch (const FormatError& failure) {
        Log::Warning(std::string("[Snagwire.FeedbackBoard] Parse failed: ") + failure.what());
        co_return fail(Said("Could not parse feedback list."));
    }
    if (page_ == "wish-list") Say("");
    if (page == 1) wishes_.clear();
    for (SupportWish& wish : loaded.wishes)  // votes may have moved a wish from an earlier page to this one
        if (std::ranges::count(wishes_, wish.id, &SupportWish::id) == 0) wishes_.push_back(std::move(wish));
    pages_ = page;
    hasMore_ = loaded.hasMore;
    ShowList();
}

void SupportWishesTab::LookForNews() {
    if (lookingForNews_.Done()) lookingForNews_ = LoadOwn();
}

// Loaded separately, since the player's wishes may be on any page of the list.
Task<> SupportWishesTab::LoadOwn() {
    const auto result = co_await SnagwireHttp::Get("/api/feedback?mine=1&sort=new&pageSize=50");
    if (!result.ok) co_return;
    try {
        hasNews_ = std::ranges::any_of(ReadPage(result.body).wishes, [](const auto& wish) { return wish.own && wish.news; });
    } catch (const FormatError& failure) {
        Log::Warning(std::string("[Snagwire.InboxBoard] feedback unread parse: ") + failure.what());
    }
}

void SupportWishesTab::Update() {
    if (askedAgain_ && loading_.Done()) Refresh();
    form_->Update();
    if (page_ == "wish-page") {
        talk_.Update();
        // only after loading them, since the service then says which comments are new
        if (shown_.news && comments_->fresh) {
            shown_.news = false;
            SnagwireHttp::PostJson("/api/v1/feedback/" + Web::Escape(shown_.id) + "/read", "{}").Forget();
        }
    }
    if (page_ != "wish-list" || !hasMore_ || !loading_.Done() || Time::Real() < nextPage_) return;
    const auto list = body_->Find<doc::ScrollView>("wishes");
    const float end = list->Content().Layout().height - list->Viewport().Layout().height;
    if (list->Offset().y >= end - kNearEnd) loading_ = Load(pages_ + 1);
}

// ---- The list

void SupportWishesTab::ShowTags() {
    const auto row = body_->Find("tag-filter");
    row->Clear();
    for (const SupportTag& tag : tags_)
        AddTagChip(*row, tag, filterTagIds_.contains(tag.id), [this, id = tag.id] {
            if (filterTagIds_.erase(id) == 0) filterTagIds_.insert(id);
            ShowTags();
            ShowList();
        });
}

bool SupportWishesTab::IsShown(const SupportWish& wish) const {
    const auto isChosen = [this](const SupportTag& tag) { return filterTagIds_.contains(tag.id); };
    return (wish.own || !onlyMine_) && (filterTagIds_.empty() || std::ranges::any_of(wish.tags, isChosen)) &&
           InCapitals(wish.title).contains(search_);
}

void SupportWishesTab::ShowList() {
    const auto list = body_->Find<doc::ScrollView>("wishes");
    const Vec2 place = list->Offset();
    const std::vector<doc::Ptr<doc::Element>> before(list->Children().begin(),
                                                     // keeps their pictures loaded until the new rows use them
                                                     list->Children().end());
    list->Clear();
    for (const SupportWish& wish : wishes_)
        if (IsShown(wish)) AddRow(*list, wish);
    list->ScrollTo(place);
    nextPage_ = Time::Real() + kNextPageAfter;
    const bool isEmpty = list->Children().empty(), isFiltered = !search_.empty() || !filterTagIds_.empty();
    ShowElement(*body_, "no-wishes", isEmpty);
    WriteText(*body_, "no-wishes",
              Said(isEmpty && hasMore_        ? "Loading…"
                   : wishes_.empty()          ? "No feature requests yet. Be the first to suggest something!"
                   : onlyMine_ && !isFiltered ? "You haven't requested any features yet."
                                              : "No feedback matches your filters."));
    ShowElement(*body_, "wish-more", hasMore_);
    ShowElement(*body_, "tag-filter", !wishes_.empty());
}

static std::string ByWhom(const std::string& author) {
    return author.empty() ? "" : Language::GetTranslation(LanguageKey("lvl_by", "by {0}").With(author));
}

void SupportWishesTab::AddRow(doc::Element& list, const SupportWish& wish) {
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
    write(Shortened(SnagwireMarkdownRenderer::StripForPreview(wish.body), kPreview), "small");
    if (wish.comments) {
        const char* const text = wish.comments == 1 ? "{0} comment" : "{0} comments";
        write(Language::GetTranslation(LanguageKey(text, text).With(wish.comments)), "small");
    }
    AddTagRow(middle, wish.tags);
    if (const auto picture = std::ranges::find(wish.pictures, false, &SupportMedia::isFilm);
        picture != wish.pictures.end()) {
        const auto thumb = row.AddNew<doc::Image>();
        thumb->Class("thumb");
        ShowSupportPicture(*thumb, picture->url);
    }
    const auto vote = row.AddNew<doc::Button>(fmt::format("▲ {}", wish.votes));
    vote->SetName("vote");
    vote->Class("vote");
    vote->Class("primary", wish.voted);
    vote->clicked
        .Add([this, id = wish.id, voted = wish.voted] {
            if (sending_.Done()) sending_ = Vote(id, voted);
        })
        .Forget();
    MakePressable(row, [this, wish] { ShowWish(wish); });
}

// ---- Its pages

void SupportWishesTab::ShowWish(const SupportWish& wish) {
    const auto title = body_->Find<doc::Label>("wish-title");
    title->SetMarkup(false);
    title->Set(wish.title.empty() ? Said("(untitled)") : wish.title);
    const auto body = body_->Find<doc::ScrollView>("wish-body");
    body->Clear();
    body->ScrollTo({});
    if (const std::string author = ByWhom(wish.author); !author.empty()) {
        const auto label = body->AddNew<doc::Label>(author);
        label->SetMarkup(false);
        label->Class("small");
    }
    AddTagRow(*body, wish.tags);
    SnagwireMarkdownRenderer::RenderTo(*body, wish.body);
    AddSupportPictures(*body, wish.pictures);
    shown_ = wish;
    ShowVotes();
    const std::string path = "/api/feedback/" + Web::Escape(wish.id) + "/comments";
    comments_ = SupportTalk::At({SupportTalk::About::Wish, path, "comments", path});
    talk_.Show(comments_);
    ShowPage("wish-page");
}

void SupportWishesTab::ShowVotes() {
    const auto vote = body_->Find<doc::Button>("wish-vote");
    vote->Set("▲ " + CountedVotes(shown_.votes));
    vote->Class("primary", shown_.voted);
}

void SupportWishesTab::ShowPage(std::string_view name) {
    page_ = name;
    Say("");
    if (name != "wish-page") {
        body_->Find("wish-body")->Clear();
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

// ---- Voting

Task<> SupportWishesTab::Vote(std::string id, bool takesBack) {
    if (!takesBack) co_await OfferEmail();
    Json::Map vote;
    if (const std::string email = Preferences::Text(kSupportEmail); !takesBack && !email.empty()) vote.Set("email", email);
    const auto result =
        co_await SnagwireHttp::PostJson("/api/feedback/" + Web::Escape(id) + "/vote", Json(vote).Serialize());
    if (!result.ok) {
        Say(Said("Could not vote. Please try again."));
        co_return;
    }
    if (page_ == "wish-similar") ShowPage("wish-list");
    if (page_ == "wish-page" && id == shown_.id) {
        const Json::Map now = Json::ParseObject(result.body);
        shown_.votes = now.GetInt("voteCount", shown_.votes), shown_.voted = now.GetBool("hasMyVote", shown_.voted);
        ShowVotes();
        Say("");
    }
    Refresh();
}

}  // namespace game
