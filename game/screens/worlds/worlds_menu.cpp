#include "game/screens/worlds/worlds_menu.h"

#include "engine/types/type.h"
#include "engine/ui/doc/fields.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/levels.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/levels/files/local_levels.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/world_entry.h"
#include "game/online/backend/account.h"
#include "game/online/backend/sessions_elsewhere.h"
#include "game/screens/levels/level_browser_controller.h"
#include "game/screens/levels/level_views.h"
#include "game/screens/worlds/world_content.h"
#include "game/shell/services/game_config.h"

using namespace engine;

namespace game {

static constexpr int kMostPlayers = 16;

// Everybody may enter unless the backend says no.
bool FreeroamWorldsMenu::IsUnlocked() { return GameConfig::IsFeatureEnabled("freeroam_v2", true); }

void FreeroamWorldsMenu::Open() {
    if (!IsUnlocked())
        return DialogUtil::ShowInfoDialog(
            {"menu_multiplayer_freeroam_unavailable", "Free Roam isn't available on your account right now."});
    Spawn<FreeroamWorldsMenu>();
}

void FreeroamWorldsMenu::Fill() {
    const bool isOnline = HasBackend();
    grid_.emplace(Root(),
                  isOnline ? LanguageKey("menu_multiplayer_freeroam_no_worlds", "No worlds yet. Be the first to make one!")
                           : LanguageKey("menu_multiplayer_freeroam_worlds_need_server",
                                         "Shared worlds need a server. Without one, drive on this computer."),
                  [this](const Content& world) { Choose(world); });
    grid_->decorate = [](doc::Button& card, const Content& content) {
        const auto* const row = dynamic_cast<const BuildWorldContent*>(content.get());
        if (!row) return;
        doc::Element& foot = AddBox(card, "row spread");
        const std::string& owner = row->world.ownerName;
        AddLabel(foot, owner.empty() ? "" : Language::GetTranslation(LanguageKey("lvl_by", "by {0}").With(owner)),
                 "small muted line");
        AddLabel(foot,
                 Language::GetTranslation(
                     LanguageKey("menu_multiplayer_freeroam_hud_players", "PLAYERS: {0}").With(row->world.players)),
                 row->world.players ? "small accent" : "small muted");
    };
    TrackUnwire([this] { grid_.reset(); });
    places_ = RoamPlace::All();
    std::vector<std::string> titles;
    for (const RoamPlace& place : places_) titles.push_back(place.title);
    auto& choice = Part<doc::Dropdown>("arena");
    titles.push_back(Language::Joined({Language::GetTranslation({"lvl_community", "Community Levels"}), "..."}));
    choice.SetChoices(std::move(titles));
    choice.Choose(0);
    OnClick("close", [this] { Close(); });
    OnClick("drive", [this] { DriveInArena(); });
    OnClick("create", [this] { StartRoutine(CreateFromLevel()); });
    OnClick("create-empty", [this] { StartRoutine(CreateEmpty()); });
    Part<doc::Button>("drive").Focus();
    grid_->SetQuery(isOnline ? std::make_shared<BuildWorldPagedQuery>() : nullptr);
}

void FreeroamWorldsMenu::OnUpdate() {
    StoreDialog::OnUpdate();
    // the player has entered a world
    if (FusionLauncher::connectionStatus == FusionConnectionStatus::Connected) return Close();
    if (!IsGone() && grid_ && State() == VisualState::Shown) grid_->Update();
}

// ---- Entering free roam

static Task<> Host(std::string level, std::string id) {
    MultiplayerSpinner::ShowSpinner({"menu_multiplayer_freeroam_joining", "Joining Free Roam..."});
    co_await FusionUtility::Open().fusionLauncher->CreateSession({.roomCapacity = kMostPlayers,
                                                                  .maxPlayers = kMostPlayers,
                                                                  .visibility = "PRIVATE",
                                                                  .gamemodeKey = "freeroam",
                                                                  .levelName = std::move(level),
                                                                  .levelID = std::move(id),
                                                                  .regionKey = RegionPingService::HomeRegionKey()});
    if (FusionLauncher::connectionStatus == FusionConnectionStatus::Failed) MultiplayerSpinner::CloseSpinner();
}

// Opens an arena for free roam. Friends can join with the code that its map shows.
void FreeroamWorldsMenu::DriveInArena() {
    const auto chosen = std::size_t(std::max(Part<doc::Dropdown>("arena").Index(), 0));
    if (chosen >= places_.size())
        return StepAsideFor(LevelBrowserController::Create([](const HeldLevel& level) {
            if (level) Host(level->Name(), LocalLevels::IdOf(*level)).Forget();
        }));
    const RoamPlace place = places_[chosen];
    Close();
    Host(place.levelName, place.levelId).Forget();
}

void FreeroamWorldsMenu::Choose(const Content& content) {
    if (const auto* const row = dynamic_cast<const BuildWorldContent*>(content.get())) Enter(row->world);
}

void FreeroamWorldsMenu::Enter(const BuildWorldInfo& world) {
    if (!ParseAccountAPI::User())  // matches need no account, so a login form would come as a surprise
        return DialogUtil::ShowInfoDialog(
            {"menu_multiplayer_freeroam_worlds_need_account",
             "Worlds need an account, so that what you build there stays yours. If you have none yet, make one now."},
            [world] { SignInAndEnter(world).Forget(); });
    EnterWithAccount(world);
}

Task<> FreeroamWorldsMenu::SignInAndEnter(BuildWorldInfo world) {
    if (const bool signedIn = co_await RequireUser(); signedIn) EnterWithAccount(world);
}

void FreeroamWorldsMenu::EnterWithAccount(const BuildWorldInfo& world) {
    if (world.closed)
        return DialogUtil::ShowConfirmationDialog(
            LanguageKey("menu_multiplayer_freeroam_open_again", "{0} is closed. Open it again?").With(world.name),
            [id = world.objectId] { BuildSessionCoordinator::JoinWorldAsync(id).Forget(); });
    if (!world.hasPassword) return BuildSessionCoordinator::JoinWorldAsync(world.objectId).Forget();
    DialogUtil::ShowTextInputDialog({"menu_multiplayer_freeroam_enter_password", "Enter world password"},
                                    [id = world.objectId, server = SessionsElsewhere::Here()](std::string password) {
                                        if (server != SessionsElsewhere::Here()) return;  // another house
                                        BuildSessionCoordinator::JoinWorldAsync(id, std::move(password)).Forget();
                                    },
                                    {.confirmKey = {"JOIN", "JOIN"}});
}

// ---- Worlds of one's own

Task<> FreeroamWorldsMenu::CreateFromLevel() {
    if (const bool signedIn = co_await SignIn(); !signedIn) co_return;
    StepAsideFor(LevelBrowserController::CreateWorldMenu([](HeldLevel level) {
        DialogUtil::ShowConfirmationDialog(
            LanguageKey("menu_multiplayer_freeroam_found_from_level", "Make {0} a world, open to everybody?")
                .With(level->Title()),
            [level] { CreateAndEnter(level->Title(), level->Id()).Forget(); });
    }));
}

Task<> FreeroamWorldsMenu::CreateEmpty() {
    if (const bool signedIn = co_await SignIn(); !signedIn) co_return;
    DialogUtil::ShowTextInputDialog({"menu_multiplayer_freeroam_world_name", "Name your world"},
                                    [](std::string name) { CreateAndEnter(std::move(name), "EMPTY").Forget(); },
                                    {.confirmKey = {"menu_ok", "OK"}});
}

Task<> FreeroamWorldsMenu::CreateAndEnter(std::string name, std::string levelId) {
    static bool creating = false;
    if (creating || BuildSessionCoordinator::IsEntering()) co_return;
    creating = true;
    if (!co_await OnlineChat::MayPublish()) co_return void(creating = false);
    CancelSource cancel;
    MultiplayerSpinner::ShowCancelableSpinner({"menu_multiplayer_freeroam_world_opening", "Opening world..."},
                                              [cancel]() mutable { cancel.Request(), MultiplayerSpinner::CloseSpinner(); });
    const auto world = co_await BuildWorldClient::CreateAsync(name, levelId, "", kMostPlayers,
                                                              RegionPingService::HomeRegionKey(), cancel.Token());
    creating = false;
    if (cancel.Token().Requested()) co_return;
    MultiplayerSpinner::CloseSpinner();
    if (!world.Success())
        co_return DialogUtil::ShowReportableError(
            {"menu_multiplayer_freeroam_create_failed", "Your world could not be opened. Try again."}, world.Typeless());
    std::string recycled;
    for (const std::string& one : world.Value().recycledNames) recycled += (recycled.empty() ? "" : ", ") + one;
    if (!recycled.empty())
        DialogUtil::ShowInfoDialog(
            LanguageKey("menu_multiplayer_freeroam_recycled_worlds",
                        "Taken off the world list to make room: {0}. Only you and its builders still see it there.")
                .With(recycled));
    co_await BuildSessionCoordinator::EnterWorldAsync(world.Value());
}

void FreeroamWorldsMenu::Describe(Type<FreeroamWorldsMenu>& t) { t.Name("FreeroamWorldsMenu").Base<StoreDialog>(); }

}  // namespace game
