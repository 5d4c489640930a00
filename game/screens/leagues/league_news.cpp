#include "game/screens/leagues/league_news.h"

#include "engine/ui/doc/text_field.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/online/levels/store_calls.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/levels/level_views.h"

using namespace engine;

namespace game {
namespace {

using Language::GetTranslation;

struct Reaction {
    const char *name, *count;
    LanguageKey text;
};
const Reaction kReactions[] = {{"thumb", "thumbCount", {"league_thumb", "THUMBS UP {0}"}},
                               {"flame", "flameCount", {"league_flame", "ON FIRE {0}"}}};

void WriteReactions(doc::Element& row, const Parse::Data& post) {
    for (const Reaction& reaction : kReactions) {
        const auto button = row.Find<doc::Button>(reaction.name);
        button->Set(GetTranslation(LanguageKey(reaction.text).With(GetInt(post[reaction.count]))));
        button->Class("lit", post["myReaction"].Text() == reaction.name);
    }
}

DateTime DateOf(const Parse::Data& ms) { return UtcFromMs(ms).value_or(DateTime()); }

}  // namespace

void LeagueNews::Show(const Parse::Map& league, bool isOwner) {
    ShowElement(*root_, "announce-composer", isOwner);
    root_->Find("announce-feed")->Clear();
    for (bool isCurrent = true; const Parse::Data& season : league["seasons"].List())
        AddSeason(season, std::exchange(isCurrent, false));
    const auto list = root_->Find("announce-feed")->Find({}, "posts");
    if (!list) return;
    for (const Parse::Data& post : league["announcements"].List()) AddPost(*list, post);
    if (list->Children().empty())
        AddLabel(*list, GetTranslation({"league_no_posts", "Nothing has been announced yet."}), "note");
}

void LeagueNews::AddSeason(const Parse::Data& season, bool isCurrent) {
    doc::Element& feed = *root_->Find("announce-feed");
    const int number = GetInt(season["number"]);
    std::string caption = GetTranslation(LanguageKey("league_season", "SEASON {0}").With(number));
    if (season["end"]) caption += "  ·  " + LeagueCountdown::FormatEndedOn(DateOf(season["end"]));
    const auto head = feed.AddNew<doc::Button>(caption);
    head->SetClasses("ui-button flat wide");
    const auto posts = AddBox(feed, "posts").shared_from_this();
    if (isCurrent) return;
    head->clicked
        .Add([this, number, posts = posts.get()] {
            if (!posts->Children().empty()) return posts->Clear();
            busy_ = FetchSeason(this, number, posts->shared_from_this());
        })
        .Forget();
}

Task<> LeagueNews::FetchSeason(LeagueNews* self, int number, doc::Ptr<doc::Element> list) {
    const auto found = co_await CallWithin(kSlowCallSeconds, "GetLevelGroupSeasonAnnouncements",
                                           {{"levelGroupId", self->leagueId_}, {"season", number}});
    if (!found.Success()) co_return;
    list->Clear();
    for (const Parse::Data& post : found.Value()["announcements"].List()) self->AddPost(*list, post);
}

void LeagueNews::AddPost(doc::Element& list, const Parse::Data& post) {
    const std::string id = post["id"].Text();
    if (id.empty()) return;
    doc::Element& card = AddBox(list, "entry post");
    AddLabel(card, post["authorName"].Text() + "  ·  " + DateText(DateOf(post["createdAt"])), "small muted");
    AddLabel(card, post["message"].Text(), "words");
    doc::Element& row = AddBox(card, "row");
    for (const Reaction& reaction : kReactions) {
        const auto button = row.AddNew<doc::Button>();
        button->SetName(reaction.name);
        button->SetClasses("ui-button flat wide");
        button->clicked
            .Add([id, name = std::string(reaction.name), &row, button = button.get()] {
                React(id, button->Has("lit") ? "" : name, row.shared_from_this()).Forget();
            })
            .Forget();
    }
    WriteReactions(row, post);
}

Task<> LeagueNews::React(std::string id, std::string reaction, doc::Ptr<doc::Element> row) {
    const auto counted = co_await CallWithin(kSlowCallSeconds, "SetLevelGroupAnnouncementReaction",
                                             {{"announcementId", id}, {"reaction", reaction}});
    if (counted.Success()) WriteReactions(*row, counted.Value());
}

void LeagueNews::Post() {
    const std::string message = std::string(Trim(root_->Find<doc::TextField>("announce-text")->Value()));
    if (!message.empty() && busy_.Done()) busy_ = Send(this, message);
}

Task<> LeagueNews::Send(LeagueNews* self, std::string message) {
    const auto posted = co_await CallWithin(kSlowCallSeconds, "PostLevelGroupAnnouncement",
                                            {{"levelGroupId", self->leagueId_}, {"message", message}});
    if (!posted.Success()) co_return DialogUtil::ShowErrorDialog(posted.Typeless());
    self->root_->Find<doc::TextField>("announce-text")->SetQuietly("");
    const auto list = self->root_->Find("announce-feed")->Find({}, "posts");
    if (!list) co_return;
    if (const auto note = list->Find({}, "note")) note->Remove();
    self->AddPost(*list, posted.Value());
    list->Insert(0, list->Children().back());
}

}  // namespace game
