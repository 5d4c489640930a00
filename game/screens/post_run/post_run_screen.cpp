#include "game/screens/post_run/post_run_screen.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/doc/basics.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/editor/cameras/drone_camera.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/disable_legacy_ui.h"
#include "game/framework/ui/input/hands.h"
#include "game/framework/ui/keys_on_top.h"
#include "game/framework/ui/menu.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/taken_screen.h"
#include "game/replay/film/mp4_encoder.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/session/replay_session.h"
#include "game/replay/viewer/replay_viewer.h"
#include "game/replay/viewer/share_dialog.h"
#include "game/run/run.h"
#include "game/screens/social/share_photo.h"
#include "game/screens/social/social_tab.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/sound_manager.h"

using namespace engine;
using game::Generator::Cameras;

namespace game {

void PostRunScreen::Open(std::function<void()> onDone, CameraRotate& orbit, const std::vector<Menu*>& photoMenus) {
    Menu::ToggleOff({photoMenus.begin(), photoMenus.end()});
    GameModeMachine::Pause(true, false);

    PostRunScreen& screen = Spawn<PostRunScreen>();
    instance_ = &screen;
    TakenScreen::byPhoto = true;
    screen.onDone_ = std::move(onDone);
    screen.rotate_ = &orbit;
    if (const CameraBase* current = Cameras::CurrentCamera()) screen.previousCamera_ = current->displayName;
    screen.hideDriveHud_ = DisableLegacyUI::DisableUI();
    screen.photoMenus_.assign(photoMenus.begin(), photoMenus.end());
    screen.ShowPhotoMenus(false);

    // Looks below the truck, so that it stands above the buttons; on its roof, its wheels would be cut off then
    orbit.lookAtOffset = {0, std::max(-orbit.target->Up().y, 0.f) - 1, 0};
    orbit.staysBeforeWalls = true;
    // A truck that stands on its nose or tail is as tall as the picture, so the camera moves back. kOnEnd: how far its nose
    // must point up or down, where 1 is straight; kFarther: metres
    constexpr float kOnEnd = 0.5f, kFarther = 11;
    if (std::abs(orbit.target->Forward().y) > kOnEnd) orbit.distance = std::max(orbit.distance, kFarther);
    Cameras::EnableCamera(orbit.displayName);
    orbit.Reset();
    orbit.TurnToFreeSide();
    orbit.OnLateUpdate();  // runs end after the cameras have moved, and this one would show a frame from where it was made
}

void PostRunScreen::Dismiss() {
    if (instance_) instance_->Close();
}

bool PostRunScreen::WireUI(doc::Element& root) {
    const auto dialog = root.Find("dialog");
    if (!dialog) return false;
    LocalizeTree(root);
    constexpr float kOneLine = 1240;  // units
    WireShape(dialog, "narrow", kOneLine);
    dialog->Class("no-replay", !ReplaySession::CanWatch());
    root.Find("post-btn")->Class("hidden", !ReplayMp4Encoder::IsSupported());
    if (ReplaySession::CanWatch()) ShowReplay(root);
    WireClick(root.Find<doc::Button>("watch-btn"), [] { SoundManager::Play("TAP"), ReplayViewer::Play(); });
    WireClick(root.Find<doc::Button>("post-btn"), [] { ReplayViewer::PostVideo(); });
    WireClick(root.Find<doc::Button>("share-btn"),
              [] { SoundManager::Play("TAP"), ReplayShareDialog::Open(ReplaySession::LastRecording()); });
    WireClick(root.Find<doc::Button>("drone-btn"), [this] { SoundManager::Play("TAP"), FlyDrone(!drone_); });
    WireClick(root.Find<doc::Button>("photo-btn"), [this] { SharePhotoAsync().Forget(); });
    WireClick(root.Find<doc::Button>("done-btn"), [this] { Done(); });
    SocialTab& social = GetObject().Add<SocialTab>();
    social.asksToClaim = false;
    social.Wire(*this, root.Find("social"));
    social.OnShown();
    dialog->Class("hidden", false);
    return true;
}

void PostRunScreen::ShowReplay(doc::Element& root) {
    const ReplayRecording& run = *ReplaySession::LastRecording();
    root.Find<doc::Label>("replay-level")->Set(run.meta.levelName);
    root.Find<doc::Label>("replay-duration")->Set(ReplayLibrary::FormatDuration(run.Duration()));
    if (Texture* thumbnail = ReplayLibrary::DecodeThumbnail(ReplaySession::LastThumbnail())) {
        TrackDispose(*thumbnail);
        root.Find("replay-thumb")->Inline().BackgroundImage(doc::Picture(thumbnail));
    }
    const auto save = root.Find<doc::Button>("save-btn");
    save->Class("is-saved", ReplayLibrary::IsSaved(ReplaySession::StoredId(run)));
    WireClick(save, [button = save.get()] {
        SoundManager::Play("TAP");
        const bool wanted = !button->Has("is-saved");
        if (ReplaySession::SetSaved(ReplaySession::LastRecording(), wanted)) button->Class("is-saved", wanted);
    });
}

void PostRunScreen::OnWired() {
    UXMLDialog::OnWired();
    FindElement("done-btn")->Focus();
}

void PostRunScreen::OnUpdate() {
    UXMLDialog::OnUpdate();
    KeysOnTop::Share();  // the drone uses keys of the screen
    if (const auto root = Root()) ShowKeyHints(*root);
    if (!rotate_ || drone_) return;          // the drone uses the stick
    constexpr float kTurn = 90, kTilt = 45;  // degrees a second
    const Vec2 stick = Hands::PadStick(Hands::Stick::Right) * Time::UnscaledDelta();
    rotate_->x -= stick.x * kTurn;
    rotate_->y += stick.y * kTilt;
}

void PostRunScreen::OnUnwire() {
    hideDriveHud_.Dispose();
    if (instance_ == this) instance_ = {}, TakenScreen::byPhoto = false;
    UXMLDialog::OnUnwire();
}

// ---- The photo

void OpenPhotoScreen(std::function<void()> then, const std::vector<Menu*>& inThePhoto) {
    PostRunScreen::Open(std::move(then), dynamic_cast<CameraRotate&>(*Cameras::Find("Auto Rotate")), inThePhoto);
}

void OfferPhotos(Run& run, std::function<void(bool)> showDisplays) {
    const auto show = [&run, showDisplays = std::move(showDisplays)](bool shown) {
        run.ShowDisplays(shown);
        if (showDisplays) showDisplays(shown);
    };
    UIButtonDrive::Instance()->SetScreenshot([&run, show] {
        show(false);
        run.Driver()->OnResetThrottleAndSteer();
        OpenPhotoScreen([show] { show(true); }, {});
    });
}

// The drone starts from where the other camera looks. When it ends, the view returns to that camera.
void PostRunScreen::FlyDrone(bool on) {
    static constexpr const char* kCamera = "Photo Drone";
    const CameraBase* const from = Cameras::CurrentCamera();
    if (on == bool(drone_) || (on && !from)) return;
    if (on) {
        const Transform& view = from->GetTransform();
        drone_ = &RuntimeDroneCamera::Create(view.Position(), view.Rotation(), 60);
        drone_->GetObject().SetActive(true);
        drone_->droneCamera->speedScale = 0.6f;
        // a small area, so that the truck stays in sight
        drone_->droneCamera->cameraBounds = {view.Position(), {25, 12, 25}};
        Camera& own = *drone_->droneCamera->droneCam;
        own.SetEnabled(false);  // replaced by a camera that sees the same layers as the truck's cameras
        Cameras::CreateStatic(kCamera, *this, &own.GetTransform(), 60, false);
        Cameras::EnableCamera(kCamera);
    } else {
        if (rotate_) Cameras::EnableCamera(rotate_->displayName);
        Cameras::Remove(kCamera);
        Destroy(&drone_->GetObject());
        drone_ = nullptr;
    }
    const LanguageKey orbit("Drag to look around your truck", "Drag to look around your truck"),
        padOrbit("Right stick: look around your truck", "Right stick: look around your truck");
    const auto tell = [&](std::string_view label, bool byPad, const LanguageKey& toOrbit) {
        Root()->Find<doc::Label>(label)->Set(on ? RuntimeDroneCamera::HowToFly(byPad) : Language::GetTranslation(toOrbit));
    };
    tell("how", false, orbit);
    tell("how-pad", true, padOrbit);
    FindElement("drone-btn")->Class("primary", on);
}

void PostRunScreen::ShowPhotoMenus(bool shown) const {
    for (const Ref<Menu>& menu : photoMenus_)
        if (menu) menu->SetVisibility(shown);
}

void PostRunScreen::PoseForPhoto(bool posing) {
    FindElement("watermark")->Class("hidden", !posing);
    ShowPhotoMenus(posing);
    if (!posing) FindElement("photo-btn")->Focus();  // ready for another photo
}

Task<> PostRunScreen::SharePhotoAsync() {
    const Ref<PostRunScreen> self = this;
    SoundManager::Play("TAP");
    Hide();
    bool shared = false;
    try {
        shared = co_await SharePhoto::ShareScreenAsync(this);
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
    }
    if (!self || IsClosing()) co_return;
    Show();  // even after an error: the game is paused, and only this screen leads on
    if (!shared) DialogUtil::ShowInfoDialog({"photo_not_shared", "The photo could not be saved."});
}

// ---- Leaving the screen

void PostRunScreen::Done() {
    if (IsClosing()) return;
    SoundManager::Play("TAP");
    FlyDrone(false);
    Close();
    hideDriveHud_.Dispose();
    ShowPhotoMenus(true);
    if (onDone_) onDone_();
    if (rotate_) {
        rotate_->lookAtOffset = {};
        rotate_->Reset();
    }
    GameModeMachine::Pause(false);
    Menu::ToggleOn();
    Cameras::EnableCamera(previousCamera_);
}

void PostRunScreen::Describe(Type<PostRunScreen>& t) { t.Name("PostRunScreen").Base<UXMLDialog>(); }

}  // namespace game
