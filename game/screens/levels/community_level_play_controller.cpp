#include "game/screens/levels/community_level_play_controller.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/fields.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/words.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/replay/ghost/replay_ghost.h"
#include "game/screens/levels/leaderboards/level_leaderboard_manager.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/go_to.h"

using namespace engine;

namespace game {
namespace {

using Language::GetTranslation;

// Those of a level's game modes that can be played, in the order in which they are offered.
std::vector<std::string> OfferedModes(const PublishedLevel& level) {
    std::vector<std::string> tags{"SCRIPTED",    "FREESTYLE", "DRAGRACE", "POINTTOPOINT",
                                  "FLOORISLAVA", "CHALLENGE", "RUMBLE",   "FREEROAM"};
    std::erase_if(tags, [&](const std::string& tag) { return !level.GameModeData().Has(tag); });
    return tags;
}

}  // namespace

void CommunityLevelPlayController::InitializeGamemodeMenu(HeldLevel level, std::function<void()> onMenuClosed) {
    if (OfferedModes(*level).empty()) {
        const LanguageKey none("\"{0}\" has no Game Modes enabled for playing.",
                               "\"{0}\" has no Game Modes enabled for playing.");
        return DialogUtil::ShowInfoDialog(none.With(EscapeRichText(level->Name())), std::move(onMenuClosed));
    }
    auto& panel = Spawn<CommunityLevelPlayController>();
    panel.selectedCommunityLevel_ = std::move(level);
    panel.onMenuClose_ = std::move(onMenuClosed);
}

void CommunityLevelPlayController::Fill() {
    WriteRaw("title", selectedCommunityLevel_->Name());
    picture_.Show(Part<doc::Image>("picture"), selectedCommunityLevel_->GetImageSource(false, false));
    TrackUnwire([this] { fetching_.Stop(), picture_.Clear(); });
    const auto tags = OfferedModes(*selectedCommunityLevel_);
    for (const std::string& tag : tags) {
        const auto button =
            Part("tabs").AddNew<doc::Button>(GetTranslation(GameModeData::NameIn(*selectedCommunityLevel_, tag)));
        button->SetName(tag);
        button->Class("tab");
        OnClick(tag, [this, tag] { IntializeGamemodeDetails(tag); });
    }
    AddModeOptions();
    OnClick("show-board",
            [this] { StepAsideFor(LevelLeaderboardManager::Open(selectedCommunityLevel_, selectedGamemodeTag_)); });
    OnClick("leave-level", [this] { OnBackRequested(); });
    OnClick("play-level", [this] { PlayCommunityLevel(); });
    IntializeGamemodeDetails(tags.front());
    Part("play-level").Focus();
}

bool CommunityLevelPlayController::OnBackRequested() {
    if (onMenuClose_) onMenuClose_();
    Close();
    return true;
}

void CommunityLevelPlayController::IntializeGamemodeDetails(const std::string& tag) {
    selectedGamemodeTag_ = tag;
    for (const auto& button : Part("tabs").Children()) button->Class("chosen", button->Name() == tag);
    const bool timed = Leaderboards::IsTimeBased(GhostModeOptions::BoardMode(tag)), hasCombos = tag == "FREESTYLE";
    Write("details", LanguageKey::Format("{0} {1}", GetTranslation(GameModeData::NameIn(*selectedCommunityLevel_, tag)),
                                         GetTranslation(LanguageKey(timed       ? KeyText("BEST TIME")
                                                                    : hasCombos ? KeyText("BEST COMBO SCORE")
                                                                                : KeyText("BEST RESULT")))));
    ShowPart("stats", tag != "FREEROAM");
    fetching_ = FetchStats(tag);
    const auto ofMode = [&](IModeOptions& options, std::string_view part) {
        const bool chosen = options.GamemodeTag() == tag;
        options.SetActive(chosen), ShowPart(part, chosen);
    };
    ofMode(*lanes_, "lanes"), ofMode(*freeroam_, "wheel-damage");
    ghost_->Show(*selectedCommunityLevel_, tag);
}

// ---- Options of the chosen mode

void CommunityLevelPlayController::AddModeOptions() {
    SceneObject& object = GetObject();
    lanes_ = &object.Add<DragraceModeOptions>(), freeroam_ = &object.Add<FreeroamModeOptions>();
    failures_ = &object.Add<MechanicalFailuresModeOptions>(), ghost_ = &object.Add<GhostModeOptions>();
    const auto wire = [this](const char* name, bool now, std::function<void(bool)> choose) {
        Part<doc::Toggle>(name).SetQuietly(now);
        WireValueChanged<bool>(FindElement(name),
                               [choose = std::move(choose)](doc::Changed<bool>& change) { choose(change.now); });
    };
    wire("left-lane", lanes_->ModeOptionOne(), [this](bool on) { lanes_->SetModeOptionOne(on), ShowLanes(); });
    wire("right-lane", lanes_->ModeOptiontwo(), [this](bool on) { lanes_->SetModeOptiontwo(on), ShowLanes(); });
    wire("wheel-damage", freeroam_->wheelOptionsToggle, [this](bool on) {
        freeroam_->wheelOptionsToggle = on, freeroam_->ApplyPropertyChanges();
        if (on) Part<doc::Toggle>("failures").Set(true);  // switched on, since wheels come off only with mechanical failures
    });
    wire("failures", failures_->mechanicalFailures,
         [this](bool on) { failures_->mechanicalFailures = on, failures_->ApplyPropertyChanges(); });
    wire("ghost", ReplayGhost::Wanted(), &ReplayGhost::SetWanted);
    ghost_->onRendered = [this] {
        if (IsGone()) return;
        ShowPart("ghost", ghost_->available), ShowPart("ghost-note", !ghost_->available);
        Part<doc::Toggle>("ghost").SetCaption(EscapeRichText(ghost_->rival));
        WriteRaw("ghost-note", ghost_->rival);
    };
}

// The player can choose one lane at most. Without a choice, the race draws one.
void CommunityLevelPlayController::ShowLanes() {
    Part<doc::Toggle>("left-lane").SetQuietly(lanes_->ModeOptionOne());
    Part<doc::Toggle>("right-lane").SetQuietly(lanes_->ModeOptiontwo());
    lanes_->ApplyPropertyChanges();
}

// ---- How the player stands

Task<> CommunityLevelPlayController::FetchStats(std::string tag) {
    Leaderboards::Held& entry = gamemodeLeaderboardsData_[tag];
    UpdateStatsText(entry);
    if (entry) co_return;
    entry =
        co_await Leaderboards::GetLevelUserLeaderboardData(selectedCommunityLevel_->Id(), GhostModeOptions::BoardMode(tag));
    if (!IsGone()) UpdateStatsText(entry);
}

void CommunityLevelPlayController::UpdateStatsText(const Leaderboards::Held& entry) {
    const bool ranked = entry && entry->Rank() >= 1;
    const std::string none = GetTranslation({"NO DATA", "NO DATA"});
    WriteRaw("rank", ranked ? ToLocalizedOrdinal(entry->Rank()) : none);
    WriteRaw("score", ranked ? entry->DisplayScore() : none);
}

void CommunityLevelPlayController::PlayCommunityLevel() {
    const auto level = selectedCommunityLevel_;
    const std::string mode = selectedGamemodeTag_;
    Close();
    GoTo::PlayersLevel(level, mode);
}

void CommunityLevelPlayController::Describe(Type<CommunityLevelPlayController>& t) {
    t.Name("KRB.OnlineLevelStore.CommunityLevelPlayController").Base<StoreDialog>();
}

}  // namespace game
