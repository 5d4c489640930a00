#include "game/screens/rooms/match_spectator.h"

#include <algorithm>
#include <map>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/event_system.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/screens/podium/staged_camera.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

static constexpr const char* kMenus = "spectator";  // the group under which the generator keeps its menus
static constexpr double kCameraShown = 2;           // seconds

// What players call this camera. Cameras of arenas and players' levels have names that they understand anyway.
static std::string TitleOf(const std::string& camera) {
    static const std::map<std::string_view, LanguageKey> kTitles = {
        {"Follow", {"camera_chase", "CHASE"}},
        {"Follow Futher", {"camera_chase_wide", "CHASE, WIDE"}},
        {"Follow Lerped", {"camera_chase_loose", "CHASE, LOOSE"}},
        {"FollowCockpit", {"camera_cockpit", "COCKPIT"}},
        {"FollowBonnet", {"camera_bonnet", "BONNET"}},
        {"Auto Rotate", {"camera_orbit", "ROUND THE TRUCK"}},
    };
    const auto found = kTitles.find(camera);
    return found == kTitles.end() ? camera : Language::GetTranslation(found->second);
}

MatchSpectator& MatchSpectator::Begin(bool ownMenu, std::function<void()> onSwap) {
    auto& spectator = Assets::Instantiate<MatchSpectator>("UI/MatchSpectator");
    spectator.onSwap_ = std::move(onSwap);
    if (ownMenu) Generator::UI::CreateImmediate("ui_pause", kMenus, "ui_pause");
    UIPause::SetDelegate(
        [](PauseMenuAction action) {
            if (action == PauseMenuAction::MainMenu) MultiplayerSpinner::LeaveSession();
        },
        [](PauseMenuAction) { return MultiplayerSpinner::LossOfMatch(); });
    UIPause::TellRunIsOver();
    UIPause::HideRestart();
    return spectator;
}

void MatchSpectator::End() {
    if (UIPause::IsPaused()) UIPause::SetPaused(false);
    UIPause::RemoveDelegate();
    Generator::UI::ClearAllFromType(kMenus);
    Destroy(&GetObject());
}

bool MatchSpectator::WireUI(doc::Element& root) {
    const auto next = root.Find<doc::Label>("nextPlayerText");
    if (!next) return false;
    next->SetMarkup(false);  // a player's own text
    LocalizeTree(root);
    WireClick(root.Find<doc::Button>("spectateSwapButton"), [this] { onSwap_(); });
    WireClick(root.Find<doc::Button>("changeCameraButton"), [this] { ChangeCamera(); });
    WireClick(root.Find<doc::Button>("pauseButton"), [] { UIPause::SetPaused(true); });
    return true;
}

TruckRoot* MatchSpectator::Watched() const { return truck_.Get(); }

void MatchSpectator::Watch(TruckRoot& truck, const Transform& arenaCameras) {
    truck_ = &truck;
    SettingsGame::CreateCameras(truck, arenaCameras, false);
    ShowCamera();
}

// Takes the first camera if the last one doesn't exist here: players' levels have others.
void MatchSpectator::Watch(TruckRoot& truck, std::span<const Vec3> tvCameras) {
    truck_ = &truck;
    SettingsGame::CreateCameras(truck, tvCameras, false);
    if (!std::ranges::count(truck.cameras->CameraAngles(), camera_)) camera_ = truck.cameras->CameraAngles().front();
    ShowCamera();
}

// Doesn't use TruckCameras::NextCamera, which would change the camera with which the player drives.
void MatchSpectator::ChangeCamera() {
    if (!truck_) return;
    const auto& names = truck_->cameras->CameraAngles();
    const auto now = std::ranges::find(names, camera_);
    camera_ = now == names.end() || now + 1 == names.end() ? names.front() : now[1];
    ShowCamera();
    cameraShownUntil_ = Time::Unscaled() + kCameraShown;
}

void MatchSpectator::ShowCamera() {
    const auto& names = truck_->cameras->CameraAngles();
    truck_->cameras->ChangeCamera(int(std::ranges::find(names, camera_) - names.begin()), false);
}

void MatchSpectator::ShowNextDriver(const std::string& name) {
    next_ = name.empty() ? "" : Language::GetTranslation(LanguageKey("mp_next_driver", "NEXT: {0}").With(name));
}

void MatchSpectator::ShowNote(const LanguageKey& note) { note_ = Language::GetTranslation(note); }

void MatchSpectator::OnUpdate() {
    if (!IsWired()) return;
    ShowKeyHints(*Root());
    ShowElement(*Root(), "watching", !UIPause::IsPaused() && !StagedCamera::AnyShows());
    ShowElement(*Root(), "spectateSwapButton", others_);
    ShowElement(*Root(), "changeCameraButton", bool(truck_));
    WriteText(*Root(), "nextPlayerText", next_);
    WriteText(*Root(), "watchingNote", note_);
    WriteText(*Root(), "currentCameraText", Time::Unscaled() < cameraShownUntil_ ? TitleOf(camera_) : "");
    const int step = keys_.Read().right;
    if (UIPause::IsPaused() || !ScreenIsFree() || ui::EventSystem::IsEditingText()) return;
    if (PlayerActions::changeCamera.IsDown()) ChangeCamera();
    if (step > 0 && others_) onSwap_();
}

void MatchSpectator::Describe(Type<MatchSpectator>& t) { t.Name("MatchSpectator").Base<UXMLController>(); }

}  // namespace game
