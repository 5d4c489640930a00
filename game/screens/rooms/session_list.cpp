#include "game/screens/rooms/session_list.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "engine/core/time.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/text.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/profanity_filter.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/finding/session_list_tracker.h"
#include "game/multiplayer/rooms/gamemodes.h"
#include "game/online/backend/connection.h"
#include "game/screens/rooms/match_choices.h"
#include "game/screens/worlds/world_content.h"
#include "game/screens/worlds/worlds_menu.h"

using namespace engine;

namespace game {

static constexpr double kEvery = 2, kNewWorldsEvery = 8;  // seconds

// Nobody can join while a match loads or ends. The session stays in the list, or a friend would think that it has gone.
static bool IsOpen(const std::string& session) {
    const auto known = std::ranges::find(SessionListTracker::sessions, session, &SessionInfo::name);
    return known == SessionListTracker::sessions.end() || known->open;
}

static std::string FreeRoamLabel() {
    return Language::Joined({Language::GetTranslation({"FREE ROAM", "FREE ROAM"}), " <color=#FF3B30><size=80%>",
                             Language::GetTranslation({"menu_multiplayer_freeroam_beta", "BETA"}), "</size></color>"});
}

Task<> SessionList::AskDirectory(SessionList* self) {
    const auto answer = co_await SessionDirectory::ListAsync("");
    self->answered_ |= answer.Success();
    self->failed_ = !self->answered_;
    if (!answer.Success()) co_return;
    self->elsewhere_ = answer.Value().sessions;
    self->inWorlds_ = answer.Value().worldsById;
}

std::vector<SessionDirectory::Listing> SessionList::Sessions() const {
    const std::string home = RegionPingService::HomeRegionKey();
    std::vector<Listing> all;
    for (const SessionInfo& session : SessionListTracker::sessions)
        if (PropertyOf(session, "SessionVisibility").Text() == "PUBLIC")
            all.push_back({.sessionKey = session.name,
                           .region = home,
                           .players = session.players,
                           .maxPlayers = std::atoi(PropertyOf(session, "MaxPlayers").Text().c_str()),
                           .lobbyName = PropertyOf(session, "SessionName").Text(),
                           .gameMode = PropertyOf(session, "GameModeKey").Text(),
                           .levelName = PropertyOf(session, "LevelName").Text(),
                           .levelId = PropertyOf(session, "LevelID").Text(),
                           .runMode = PropertyOf(session, "RunMode").Text()});
    const auto regions = RegionPingService::SearchRegions();
    for (const Listing& one : elsewhere_)
        if (one.kind == "lobby" && one.region != home && std::ranges::count(regions, one.region)) all.push_back(one);
    for (Listing& one : all)  // strangers choose these names
        one.lobbyName = OnlineChat::IsAllowed() ? LocalProfanityFilter::CleanName(one.lobbyName)
                                                : MatchChoices::GamemodeTitle(one.gameMode);
    std::erase_if(all, [](const Listing& one) {
        return one.gameMode == "freeroam" || one.lobbyName.empty() || !FusionGamemodes::Get(one.gameMode).IsUnlocked();
    });
    std::ranges::sort(all, {}, [](const Listing& one) {
        const int ping = RegionPingService::TryGetPing(one.region).value_or(std::numeric_limits<int>::max());
        return std::tuple(ping, -one.players, one.sessionKey);
    });
    return all;
}

// Shows the sessions. A row stays as long as its session does, so that it can't slip away from under a finger or lose the
// focus.
void SessionList::Show(doc::Element& list, const Join& join) {
    if (ParseUtil::IsInitialized() && asking_.Done() && Time::Real() >= nextQuestion_)
        nextQuestion_ = Time::Real() + kEvery, asking_ = AskDirectory(this);
    const std::vector<Listing> sessions = Sessions();
    std::erase_if(rows_, [&](const Row& row) {
        const bool isGone = std::ranges::count(sessions, row.session, &Listing::sessionKey) == 0;
        if (isGone) row.button->Remove();
        return isGone;
    });
    for (std::size_t place = 0; place < sessions.size(); place++) {
        const Listing& one = sessions[place];
        auto row = std::ranges::find(rows_, one.sessionKey, &Row::session);
        if (row == rows_.end()) {
            place = std::min(place, rows_.size());
            row = rows_.emplace(std::next(rows_.begin(), std::ptrdiff_t(place)));
            row->session = one.sessionKey;
            list.Insert(int(place), row->button = std::make_shared<doc::Button>());
            row->button->Class("session");
            row->button->SetMarkup(false);
            row->button->clicked.Add([join, name = one.sessionKey, region = one.region] { join(name, region); }).Forget();
            AddBox(*row->button, "session-level");
            AddLabel(*row->button, "", "caption session-rules");
        }
        row->level.Show(*row->button->Find("", "session-level"), one.levelId, one.levelName);
        const std::string level = MatchChoices::LevelTitle(one.levelId, one.levelName, row->level.PublishedName());
        constexpr int kRoom = 36;  // letters: of two long names, that of the level stands below
        const bool standsBelow = ui::Units(one.lobbyName) + ui::Units(level) > kRoom;
        std::string text = Language::Joined({one.lobbyName, fmt::format("   {}/{}", one.players, one.maxPlayers)});
        if (!level.empty() && !standsBelow) text = Language::Joined({text, "   ", level});
        if (text != std::exchange(row->text, text)) row->button->Set(text);
        std::string rules = MatchChoices::RulesTitle(one.gameMode, one.runMode, row->level.OwnMode());
        if (standsBelow) rules = Language::Joined({rules, " · ", level});
        if (const auto ping = RegionPingService::TryGetPing(one.region))
            rules = Language::Joined({rules, fmt::format(" · {}ms", *ping)});
        const bool isOpen = IsOpen(one.sessionKey);
        if (!isOpen)
            rules = Language::Joined({rules, " · ", Language::GetTranslation({"mp_opens_soon", "OPENS AGAIN SOON"})});
        if (rules == std::exchange(row->rules, rules)) continue;
        row->button->Find<doc::Label>("", "session-rules")->Set(rules);
        row->button->Enable(isOpen);
    }
    ShowWorlds(list);
}

// ---- Worlds, which are listed even while nobody is there

Task<> SessionList::AskForWorlds(SessionList* self) {
    const auto page = co_await BuildWorldClient::ListAsync(*self->nextWorlds_);
    self->nextWorlds_.reset();  // doesn't ask again if that failed: worlds also have a list of their own
    if (!page.Success()) co_return;
    if (!page.Value().nextPage.empty()) self->nextWorlds_ = page.Value().nextPage;
    self->AddWorlds(page.Value().worlds);
}

Task<> SessionList::AskForNewWorlds(SessionList* self) {
    const auto page = co_await BuildWorldClient::ListAsync("");
    self->AddWorlds(page.Value().worlds);
}

void SessionList::AddWorlds(std::span<const BuildWorldInfo> found) {
    for (const BuildWorldInfo& world : found)
        if (!world.objectId.empty() && !std::ranges::count(worlds_, world.objectId, &BuildWorldInfo::objectId))
            worlds_.push_back(world);
}

void SessionList::ShowWorlds(doc::Element& list) {
    const bool isFirst = nextWorlds_ && nextWorlds_->empty();
    if (Time::Real() >= nextNewWorlds_ && askingForWorlds_.Done() && ParseUtil::IsInitialized() &&
        FreeroamWorldsMenu::IsUnlocked()) {
        askingForWorlds_ = isFirst ? AskForWorlds(this) : AskForNewWorlds(this);
        nextNewWorlds_ = Time::Real() + kNewWorldsEvery;
    }
    for (std::size_t place = worldRows_.size(); place < worlds_.size(); place++) {
        const BuildWorldInfo& world = worlds_[place];
        Row& row = worldRows_.emplace_back();
        row.session = world.objectId;
        row.button = list.AddNew<doc::Button>();
        row.button->Class("session");
        row.button->SetMarkup(false);
        row.button->clicked.Add([this, id = world.objectId] { EnterWorld(id); }).Forget();
        AddLabel(*row.button, "", "caption session-rules").SetMarkup(true);
        const auto image = AddBox(*row.button, "session-level").AddNew<doc::Image>();
        image->Class("blank");
        image->picks = false;
        row.picture.Show(*image, std::make_shared<BuildWorldContent>(world));
    }
    for (auto row = worldRows_.begin(); const BuildWorldInfo& world : worlds_) {
        const auto live = inWorlds_.find(world.objectId);
        const int players = live == inWorlds_.end() ? 0 : live->second.first;
        const std::string text = fmt::format("{}   {}/{}", world.name, players, world.maxPlayers);
        if (text != std::exchange(row->text, text)) row->button->Set(text);
        std::string rules = FreeRoamLabel();
        if (!world.ownerName.empty())
            rules = Language::Joined(
                {rules, " · ", Language::GetTranslation(LanguageKey("lvl_by", "by {0}").With(world.ownerName))});
        if (world.hasPassword)
            rules = Language::Joined(
                {rules, " · ", Language::GetTranslation({"menu_multiplayer_freeroam_admin_password", "Password"})});
        const std::string region = players ? live->second.second : "";
        if (const auto ping = RegionPingService::TryGetPing(region.empty() ? RegionPingService::HomeRegionKey() : region);
            ping && players)
            rules = Language::Joined({rules, fmt::format(" · {}ms", *ping)});
        if (rules != std::exchange(row->rules, rules)) row->button->Find<doc::Label>("", "session-rules")->Set(rules);
        ++row;
    }
    const bool hasMore = nextWorlds_ && !nextWorlds_->empty();
    if (hasMore && !moreWorlds_) {
        moreWorlds_ = list.AddNew<doc::Button>(Language::GetTranslation({"mp_more_worlds", "Load more worlds…"}));
        moreWorlds_->clicked
            .Add([this] {
                if (askingForWorlds_.Done()) askingForWorlds_ = AskForWorlds(this);
            })
            .Forget();
    }
    if (moreWorlds_ && (!hasMore || moreWorlds_->Index() + 1 < std::ssize(list.Children()))) {
        moreWorlds_->Remove();
        moreWorlds_ = nullptr;
    }
}

void SessionList::EnterWorld(const std::string& id) const {
    const auto world = std::ranges::find(worlds_, id, &BuildWorldInfo::objectId);
    if (ScreenIsFree() && world != worlds_.end()) FreeroamWorldsMenu::Enter(*world);
}

}  // namespace game
