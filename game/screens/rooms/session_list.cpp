#include "game/screens/rooms/session_list.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "engine/core/time.h"
#include "engine/ui/doc/controls.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/finding/session_list_tracker.h"
#include "game/online/backend/connection.h"
#include "game/online/levels/published_level.h"
#include "game/screens/rooms/match_choices.h"

using namespace engine;

namespace game {
namespace {

constexpr double kEvery = 2;  // seconds
constexpr std::string_view kArena = "LEGACY";

Task<> LoadPicture(ShownPicture* picture, doc::Image* image, std::string level) {
    const auto found = co_await PublishedLevel::GetById(std::move(level));
    if (found.Success() && found.Value()) picture->Show(*image, found.Value()->GetImageSource(true, false));
}

}  // namespace

Task<> SessionList::AskDirectory(SessionList* self) {
    const auto answer = co_await SessionDirectory::ListAsync("");
    self->answered_ |= answer.Success();
    self->failed_ = !self->answered_;
    if (answer.Success()) self->elsewhere_ = answer.Value().sessions;
}

std::vector<SessionDirectory::Listing> SessionList::Sessions() const {
    const std::string home = RegionPingService::HomeRegionKey();
    std::vector<Listing> all;
    for (const SessionInfo& session : SessionListTracker::sessions)
        if (session.open && PropertyOf(session, "SessionVisibility").Text() == "PUBLIC")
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
    std::erase_if(all, [](const Listing& one) { return one.gameMode == "freeroam" || one.lobbyName.empty(); });
    std::ranges::sort(all, {}, [](const Listing& one) {
        const int ping = RegionPingService::TryGetPing(one.region).value_or(std::numeric_limits<int>::max());
        return std::tuple(ping, -one.players, one.sessionKey);
    });
    return all;
}

// Rows stay as long as their sessions do, so that none slips away from under a finger or loses the keys.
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
        ShowLevel(*row, one);
        const std::string text = fmt::format("{}   {}/{}   {}", one.lobbyName, one.players, one.maxPlayers,
                                             MatchChoices::LevelTitle(one.levelId, one.levelName));
        if (text != std::exchange(row->text, text)) row->button->Set(text);
        std::string rules = one.gameMode == "freestyle" ? MatchChoices::RunModeTitle(one.runMode)
                                                        : MatchChoices::GamemodeTitle(one.gameMode);
        if (const auto ping = RegionPingService::TryGetPing(one.region)) rules += fmt::format(" · {}ms", *ping);
        if (rules != std::exchange(row->rules, rules)) row->button->Find<doc::Label>("", "session-rules")->Set(rules);
    }
}

// An arena of the career is known by its number.
void SessionList::ShowLevel(Row& row, const Listing& session) {
    const std::string level = session.levelId == kArena ? session.levelName : session.levelId;
    if (level == std::exchange(row.level, level)) return;
    row.loading.Stop();
    row.picture.Clear();
    doc::Element& box = *row.button->Find("", "session-level");
    box.Clear();
    if (session.levelId == kArena) return void(AddLabel(box, level, "display session-arena"));
    const auto image = box.AddNew<doc::Image>();
    image->Class("blank");
    image->picks = false;
    row.loading = LoadPicture(&row.picture, image.get(), level);
}

}  // namespace game
