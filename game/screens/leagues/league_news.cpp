#include "game/screens/leagues/league_news.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <map>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/online/levels/store_calls.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/levels/level_views.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

using Language::GetTranslation;

constexpr int kMostOnBadge = 9, kNewForDays = 7, kTickMs = 30'000, kPostedMs = 2500;
// the most letters that a post may have, and from when on it is nearly full
constexpr std::size_t kLongest = 500, kNearlyFull = 450;

std::map<std::pair<std::string, std::string>, std::string> unsent;  // drafts of posts, by player and league

}  // namespace

LeagueNews::LeagueNews(doc::Ptr<doc::Element> root, std::string leagueId)
    : root_(std::move(root)), leagueId_(std::move(leagueId)) {
    const auto post = [this] {
        if (posting_.Done()) posting_ = Post(this);
    };
    root_->Find<doc::Button>("announce-send")->clicked.Add(post).Forget();
    doc::TextField& text = *root_->Find<doc::TextField>("announce-text");
    text.SetQuietly(unsent[{Ownership::Player(), leagueId_}]);
    text.On<doc::Changed<std::string>>([this](doc::Changed<std::string>&) { Typed(); });
    text.On<doc::KeyDown>([post](doc::KeyDown& press) {
        const bool sends = Has(press.keys, Modifiers::Ctrl) || Has(press.keys, Modifiers::Meta);
        if (sends && (press.key == Key::Enter || press.key == Key::NumpadEnter)) press.Stop(), post();
    });
    root_->Every(kTickMs, [this] { RefreshTimes(); }, kTickMs);
    for (const char* part : {"announce-badge", "announce-posted"}) ShowElement(*root_, part, false);
}

LeagueNews::~LeagueNews() {
    for (const LeagueSeason& season : seasons_)
        for (const LeaguePost& post : season.posts) post.reactions->SendNow();
}

void LeagueNews::Show(const Parse::Map& league, const std::string& ownerName) {
    leagueId_ = league["levelGroupId"].Text();  // a new league only has an id since it was saved
    const std::vector<LeagueSeason> before = std::exchange(seasons_, LeagueSeason::ListFrom(league));
    const bool isOther = std::exchange(player_, Ownership::Player()) != player_;
    for (const LeagueSeason& season : before)
        for (const LeaguePost& post : season.posts) {
            if (isOther) post.reactions->Forget();
            if (post.reactions->AreUnsent()) TakeOver(post.reactions);
        }
    isOwner_ = ownerName == ParseAccountAPI::Username();
    const int64_t seen = SeenAt();
    unread_ = isOwner_ ? 0 : int(std::ranges::count_if(Current(), [&](const LeaguePost& post) {
        return MsOf(post.createdAt) > seen;
    }));
    open_ = 0;
    WriteText(*root_, "announce-owner", EscapeRichText(ownerName));
    WriteText(
        *root_, "announce-role",
        GetTranslation(isOwner_ ? LanguageKey("announce_role_owner", "You're the owner. Only you can post announcements.")
                                : LanguageKey("announce_role_member", "Only the league owner can post announcements.")));
    WriteText(*root_, "announce-to",
              GetTranslation(LanguageKey("announce_to_members", "TO {0} MEMBERS")
                                 .With(EscapeRichText(InCapitals(league["displayName"].Text())))));
    for (const char* part : {"announce-to", "announce-composer"})
        ShowElement(*root_, part, isOwner_ && OnlineChat::IsAllowed());
    ShowElement(*root_, "announce-badge", unread_ > 0);
    WriteText(*root_, "announce-badge", unread_ > kMostOnBadge ? fmt::format("{}+", kMostOnBadge) : std::to_string(unread_));
    Typed();
    Render();
    if (entered_) Enter();
}

// The player may have pressed a thumb right before the posts were loaded again.
void LeagueNews::TakeOver(const std::shared_ptr<PostReactions>& reactions) {
    for (LeagueSeason& season : seasons_)
        for (LeaguePost& post : season.posts)
            if (post.reactions->postId == reactions->postId) return void(post.reactions = reactions);
    reactions->SendNow();
}

// ---- What the player has seen

const std::vector<LeaguePost>& LeagueNews::Current() const {
    static const std::vector<LeaguePost> none;
    return seasons_.empty() ? none : seasons_[0].posts;
}

static std::string SeenKey(const std::string& leagueId) { return "announce_seen_" + leagueId; }

int64_t LeagueNews::SeenAt() const {
    const std::string stored = Preferences::Text(SeenKey(leagueId_));
    int64_t ms = 0;
    const auto [end, error] = std::from_chars(stored.data(), stored.data() + stored.size(), ms);
    const bool isNumber = error == std::errc() && end == stored.data() + stored.size();
    return isNumber ? ms : MsOf(DateTime::Now().After(-24.0 * 3600 * kNewForDays));
}

void LeagueNews::MarkSeen() const {
    if (!leagueId_.empty() && !Current().empty())
        Preferences::Set(SeenKey(leagueId_), std::to_string(MsOf(Current()[0].createdAt)));
}

void LeagueNews::Enter() {
    entered_ = true;
    ShowElement(*root_, "announce-badge", false);
    MarkSeen();
}

void LeagueNews::Leave() {
    if (std::exchange(entered_, false) && std::exchange(unread_, 0)) Render();
}

// ---- Seasons and their posts

void LeagueNews::Render() {
    WriteText(*root_, "announce-count", std::to_string(Current().size()));
    root_->Find("announce-feed")->Clear();
    for (int i = 0; i < int(seasons_.size()); i++) AddSeason(i);
    RefreshTimes();
}

void LeagueNews::RefreshTimes() const {
    const auto ago = [now = DateTime::Now()](const LeaguePost& post) {
        return LeagueCountdown::TimeAgo(post.createdAt, now);
    };
    WriteText(*root_, "announce-last", Current().empty() ? "—" : ago(Current()[0]));
    if (open_ < 0 || seasons_.empty()) return;
    // one season is open at a time, so all of them are its posts
    const auto times = root_->Find("announce-feed")->FindAll<doc::Label>("time");
    for (std::size_t i = 0; i < times.size(); i++) times[i]->Set(ago(seasons_[std::size_t(open_)].posts[i]));
}

void LeagueNews::AddSeason(int index) {
    doc::Element& feed = *root_->Find("announce-feed");
    const auto head = feed.AddNew<doc::Button>();
    head->SetName(fmt::format("season-{}", seasons_[std::size_t(index)].number));
    head->SetClasses("ui-button flat wide season");
    head->clicked.Add([this, index] { SoundManager::Play("TAP"), Choose(index); }).Forget();
    AddBox(feed, "posts");
    RenderPosts(index);
}

void LeagueNews::RenderPosts(int index) {
    const LeagueSeason& season = seasons_[std::size_t(index)];
    const auto feed = root_->Find("announce-feed");
    const LanguageKey posts = season.posts.size() == 1
                                  ? LanguageKey("announce_season_post", "1 POST")
                                  : LanguageKey("announce_season_posts", "{0} POSTS").With(season.posts.size());
    const LanguageKey caption = Compose(
        season.isLoaded ? "{0}  ·  {1}  ·  {2}  ·  {3}" : "{0}  ·  {1}  ·  {2}",
        LanguageKey("league_season", "SEASON {0}").With(season.number),
        index == 0 ? LanguageKey("announce_season_current", "CURRENT") : LanguageKey("COMPLETED"), season.Dates(), posts);
    static_cast<doc::Button&>(*feed->Children()[std::size_t(2 * index)]).Set(GetTranslation(caption));

    doc::Element& list = *feed->Children()[std::size_t(2 * index + 1)];
    list.Clear();
    if (index != open_) return;
    for (int i = 0; const LeaguePost& post : season.posts) AddPost(list, post, index == 0 && i++ < unread_);
    if (season.posts.empty())
        AddLabel(list,
                 GetTranslation(season.isLoaded ? LanguageKey("league_no_posts", "Nothing has been announced yet.")
                                                : LanguageKey("LOADING...")),
                 "note");
}

static std::string Initial(const std::string& name) {
    std::size_t end = name.empty() ? 0 : 1;
    while (end < name.size() && (name[end] & 0xC0) == 0x80) end++;  // skips the other bytes of this letter in UTF-8
    return InCapitals(name.substr(0, end));
}

void LeagueNews::AddPost(doc::Element& list, const LeaguePost& post, bool isNew) {
    doc::Element& card = AddBox(list, "entry post");
    doc::Element& head = AddBox(card, "row");
    AddLabel(head, Initial(post.author), "initial");
    AddLabel(head, post.author, "small muted author");
    AddLabel(head, LeagueCountdown::TimeAgo(post.createdAt, DateTime::Now()), "small muted").SetName("time");
    if (isNew) AddLabel(head, GetTranslation({"NEW"}), "badge accent");
    AddLabel(card, post.message, "words");
    post.reactions->AddButtons(card);
}

void LeagueNews::Choose(int season) {
    const int before = std::exchange(open_, open_ == season ? -1 : season);
    if (before >= 0) RenderPosts(before);
    if (open_ < 0) return;
    RenderPosts(open_);
    if (!seasons_[std::size_t(open_)].isLoaded) loading_ = Load(this, open_);
}

Task<> LeagueNews::Load(LeagueNews* self, int season) {
    std::vector<LeagueSeason>& seasons = self->seasons_;
    const int number = seasons[std::size_t(season)].number;
    const auto found = co_await CallWithin(kSlowCallSeconds, "GetLevelGroupSeasonAnnouncements",
                                           {{"levelGroupId", self->leagueId_}, {"season", number}});
    // a new season may have begun meanwhile, and moved this one
    const auto asked = std::ranges::find(seasons, number, &LeagueSeason::number);
    if (asked == seasons.end()) co_return;
    const int index = int(asked - seasons.begin());
    if (found.Success()) {
        asked->posts = LeaguePost::ListFrom(found.Value());
        asked->isLoaded = true;
    } else {
        Log::Warning("[League] Its old posts cannot be had: " + ParseUtil::WhyFailed(found.Typeless()));
        if (self->open_ == index) self->open_ = -1;  // closed again, so that another click tries again
    }
    self->RenderPosts(index);
}

// ---- The owner writes

void LeagueNews::Typed() const {
    const std::string& text = root_->Find<doc::TextField>("announce-text")->Value();
    unsent[{Ownership::Player(), leagueId_}] = text;
    const std::size_t letters =
        text.size() - std::size_t(std::ranges::count_if(text, [](char c) { return (c & 0xC0) == 0x80; }));
    WriteText(*root_, "announce-letters", fmt::format("{} / {}", letters, kLongest));
    root_->Find("announce-letters")->Class("bad", letters > kNearlyFull);
    root_->Find("announce-send")->Enable(!Trim(text).empty());
}

Task<> LeagueNews::Post(LeagueNews* self) {
    doc::TextField& text = *self->root_->Find<doc::TextField>("announce-text");
    const std::string message(Trim(text.Value()));
    if (message.empty() || self->seasons_.empty()) co_return;
    const ScopedSpinner spinner({"LOADING..."});
    const auto posted = co_await CallWithin(kSlowCallSeconds, "PostLevelGroupAnnouncement",
                                            {{"levelGroupId", self->leagueId_}, {"message", message}});
    if (!posted.Success()) {
        const LanguageKey failed("announce_post_failed", "Couldn't post your announcement. Please try again.");
        co_return ShowUploadFailure(posted.Typeless(), failed, failed, "PostLevelGroupAnnouncement " + self->leagueId_);
    }
    text.SetQuietly("");
    self->Typed();
    self->Take(posted.Value());
    ShowElement(*self->root_, "announce-posted", true);
    self->saidPosted_ =
        self->root_->After(kPostedMs, [root = self->root_.get()] { ShowElement(*root, "announce-posted", false); });
}

void LeagueNews::Take(const Parse::Map& posted) {
    if (auto season = LeagueSeason::From(posted["season"]); season && season->number != seasons_[0].number) {
        seasons_[0].end = season->start;  // the season ended while the owner was writing
        season->isLoaded = true;
        seasons_.insert(seasons_.begin(), std::move(*season));
    }
    if (auto post = LeaguePost::From(posted)) seasons_[0].posts.insert(seasons_[0].posts.begin(), std::move(*post));
    open_ = unread_ = 0;
    MarkSeen();
    Render();
    root_->Find<doc::ScrollView>("announce-feed")->ScrollTo({});
}

}  // namespace game
