#include "game/replay/viewer/replay_viewer.h"

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/event_system.h"
#include "engine/ui/sprite/kit.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "game/framework/ui/keys_on_top.h"
#include "game/framework/ui/menu_keys.h"
#include "game/replay/assets/replay_ai.h"
#include "game/replay/assets/replay_assets.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/effects/compositor.h"
#include "game/replay/library/sharing.h"
#include "game/replay/library/star.h"
#include "game/replay/music/music_player.h"
#include "game/replay/overlay/overlay_layer.h"
#include "game/replay/session/replay_session.h"
#include "game/replay/viewer/film_panel.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/look_pad.h"
#include "game/replay/viewer/share_dialog.h"
#include "game/replay/viewer/sheets/sheet.h"
#include "game/replay/viewer/timeline/scrub_bar.h"
#include "game/replay/viewer/timeline/timeline_gestures.h"
#include "game/replay/viewer/toolbar.h"
#include "game/replay/viewer/transport.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;
using namespace game::ReplayEditing;

namespace game {

// While the pointer is on the offer, this lock keeps the screen below from taking a tap as "go on".
static constexpr const char* OfferInputLock = "replay_offer";

struct ReplayViewer::Parts {
    Parts(doc::Element& viewer, Cancel life)
        : desk(viewer, life), toolbar(desk, sheet, life), film(std::make_shared<FilmPanel>(desk, sheet, life)) {}

    void BeginWatching() {
        desk.BeginWatching();
        faces.BeginWatching();
        transport.BeginWatching();
        view.pps = view.laneScroll = 0;
        watched = 0, toldWhatIsMissing = false;
        ShowCredits();
        LearnOwnSounds();
    }

    // Fetches names and lengths of sounds that the player had made on another machine.
    void LearnOwnSounds() {
        const auto isUnknown = [](const ReplaySound& each) {
            const auto made = ReplayAI::Find(each.sound);
            return each.sound.starts_with("ai:") && (!made || made->duration <= 0);
        };
        if (std::ranges::any_of(Desk::Edit().sounds, isUnknown))
            sheet.Await<void>(ReplayAI::SyncHistory(desk.life), [this](const Response<>&) { desk.lanesDirty = true; });
    }

    // Ends gestures and edits that are half done.
    void Settle() {
        gestures.ResetTimelineInput();
        lookPad.Reset();
        sheet.CloseSheet();
        if (!desk.Editing()) desk.CancelMarks(), desk.Select({});
    }

    // Counts a view of a shared replay that was watched for some seconds.
    void CountView() {
        const std::string& id = Desk::Player().Recording().cloudId;
        if (id.empty() || !Desk::Player().playing || desk.Scrubbing() || watched >= ViewThreshold) return;
        if ((watched += Time::UnscaledDelta()) >= ViewThreshold) ReplayLibrary::LogView(id);
    }

    // Names the makers of the stickers and sounds in the edit, which the server tells a little later.
    void ShowCredits() {
        creditsKnown = ReplayAssets::IsLoaded();
        const std::string credits = CreditsOf(Desk::Edit());
        desk.Get<doc::Label>("credits").Set(credits);
        desk.root.Class("has-credits", !credits.empty());
    }

    // Says how many of the server's stickers and sounds can't be loaded, once that is known.
    void TellWhatIsMissing() {
        if (toldWhatIsMissing) return;
        const ReplayCompositor* const compositor = Desk::Camera().Compositor();
        const ReplayOverlayLayer* const graphics = compositor ? compositor->OverlayLayer() : nullptr;
        const auto* const sounds = Desk::Player().GetObject().Get<ReplayMusicPlayer>();
        if (!graphics || !graphics->IsReady() || !sounds || !sounds->IsReady()) return;
        toldWhatIsMissing = true;
        if (const int missing = graphics->MissingStickers() + sounds->MissingSounds())
            DialogUtil::ShowInfoDialog(
                LanguageKey("replay_stickers_missing",
                            "Stickers or sounds that this film uses can't be loaded at the moment: {0}. It plays without "
                            "them.")
                    .With(missing));
    }

    void Update() {
        CountView();
        TellWhatIsMissing();
        if (!creditsKnown && ReplayAssets::IsLoaded()) ShowCredits();
        if (const auto target = std::exchange(desk.scrubTarget, {})) Desk::Player().SetTime(*target);
        gestures.UpdateFling();
        transport.RefreshTransport();
        toolbar.Update();
        if (faces.Zoomed()) zoomBar.Update();
        else if (desk.Editing()) UpdateTimeline();
        else scrubber.Update();
        gizmo.UpdateOverlayFrame();
        faces.Update();
    }

    void UpdateTimeline() {
        if (desk.lanesDirty || desk.marks.Any()) lanes.RebuildLanes(), view.Repaint(), ShowCredits();
        view.Update();
    }

    static constexpr float ViewThreshold = 10;  // seconds
    float watched = 0;
    bool creditsKnown = false, toldWhatIsMissing = false;
    Desk desk;
    Sheet sheet{desk};
    Toolbar toolbar;
    Transport transport{desk};
    Faces faces{desk};
    Lanes lanes{desk};
    TimelineView view{desk, lanes};
    TimelineGestures gestures{desk, lanes, view, sheet};
    ScrubBar scrubber{desk, "scrubber", ScrubBar::Kind::Whole}, zoomBar{desk, "zoom-bar", ScrubBar::Kind::Zoomed};
    OverlayGizmo gizmo{desk, sheet};
    LookPad lookPad{desk, faces, gizmo};
    std::shared_ptr<FilmPanel> film;
    Subscription facesChanged = faces.changed.Add([this] { Settle(); });
};

ReplayViewer::ReplayViewer() = default;
ReplayViewer::~ReplayViewer() = default;

void ReplayViewer::Offer() { Spawn<ReplayViewer>(); }

void ReplayViewer::Begin(bool filming) {
    ReplayViewer& viewer = Spawn<ReplayViewer>();
    viewer.autoWatch_ = true, viewer.autoExport_ = filming;
    if (viewer.IsWired()) viewer.BeginWatching();
}

void ReplayViewer::Dismiss() {
    for (ReplayViewer* viewer : Find::All<ReplayViewer>(Inactive::Include)) viewer->Close();
}

// ---- The document

bool ReplayViewer::WireUI(doc::Element& root) {
    const auto viewer = root.Find("viewer");
    const auto offer = root.Find<doc::Button>("watch-btn");
    if (!viewer || !offer) return false;
    LocalizeTree(root);
    WireClick(offer, [this] { SoundManager::Play("TAP"), BeginWatching(); });
    WireClick(root.Find<doc::Button>("exit-btn"), [this] { SoundManager::Play("TAP"), StopWatching(); });
    WireClick(root.Find<doc::Button>("save-btn"), [this] { ToggleSaved(); });
    WireClick(root.Find<doc::Button>("share-btn"), [] {
        Desk::Player().playing = false;
        ReplayShareDialog::Open(Desk::Player().SharedRecording());
    });
    WireCallback<doc::PointerEnter>(offer, [](doc::PointerEnter&) { ui::sprite::Kit::Lock(OfferInputLock); });
    WireCallback<doc::PointerLeave>(offer, [](doc::PointerLeave&) { ui::sprite::Kit::Unlock(OfferInputLock); });
    for (const auto& view : viewer->FindAll<doc::ScrollView>()) DragScrollManipulator().AddTo(*view);
    return true;
}

void ReplayViewer::OnWired() {
    UXMLDialog::OnWired();
    Hide();
    RefreshOffer();
    if (autoWatch_) BeginWatching();
}

void ReplayViewer::OnUnwire() {
    pointer_.reset();
    ReplaySession::StopWatching();
    ui::sprite::Kit::Unlock(OfferInputLock);
    UXMLDialog::OnUnwire();
}

// The pause menu lies over the results, so it lies over the offer, too.
void ReplayViewer::RefreshOffer() const {
    const bool shown = ReplaySession::CanWatch() && !UIPause::IsPaused();
    FindElement("watch-btn")->Class("hidden", !shown);
    if (!shown) ui::sprite::Kit::Unlock(OfferInputLock);
}

// ---- Watching

void ReplayViewer::BeginWatching() {
    if (!ReplaySession::Watch(GetObject())) return autoWatch_ ? Close() : void();
    // made only now: most offers to watch are not taken
    if (!parts_) parts_ = std::make_unique<Parts>(*DialogRoot(), Life());
    ui::sprite::Kit::Unlock(OfferInputLock);
    RefreshOffer();
    parts_->BeginWatching();
    FindElement("save-btn")->Class("is-saved", ReplayLibrary::IsSaved(Desk::Player().Recording().meta.id));
    Show();
    FindElement("play-btn")->Focus();
    if (std::exchange(autoExport_, false)) return parts_->film->PostVideo([this] { StopWatching(); });
    const bool guest = DialogRoot()->Has("is-guest");
    // the player's setting counts, and not that of the film's author
    if (guest && ReplayCommentary::Muted()) Desk::Edit().commentaryOn = false;
    if (Desk::Edit().IsBlank())
        parts_->toolbar.OfferAutoEdit((guest && !DialogRoot()->Has("is-admin")) ||
                                      Desk::Player().Recording().rounds.size() > 1);
}

void ReplayViewer::StopWatching() {
    pointer_.reset();
    if (parts_) parts_->film->Leave(), parts_->Settle();
    ReplaySession::StopWatching();
    if (autoWatch_) return Close();
    Hide();
    RefreshOffer();
}

void ReplayViewer::ToggleSaved() const {
    const auto button = FindElement("save-btn");
    if (button->Has("is-saved"))
        return ReplayLibrary::RemoveStar(Desk::Player().Recording().meta.id, [button] { button->Class("is-saved", false); });
    if (!ReplaySession::SetSaved(Desk::Player().SharedRecording(), true)) return;
    button->Class("is-saved");
    parts_->desk.root.Class("is-guest", false);  // it is the player's own now: the library has it, and keeps changes
}

// Players who only watch see no hints, since the film fills the screen.
std::span<const PadHint> ReplayViewer::PadHints() const {
    static constexpr PadHint kButtons[] = {kPadNavigates, kPadSelects, {"Y", "Aim at the film"}, kPadGoesBack},
                             kAims[] = {{"STICK", "Aim"}, {"A", "Take or drag"}, {"Y", "To the buttons"}, kPadGoesBack};
    if (!parts_ || !parts_->desk.Editing()) return {};
    return pointer_ ? std::span<const PadHint>(kAims) : kButtons;
}

// Controllers get a cross-hair for editing, since the timeline and things on the picture only react to pointers.
void ReplayViewer::AimOrNot() {
    const bool edits = parts_ && parts_->desk.Editing() && !parts_->film->Filming();
    if (!edits) pointer_.reset();
    else if (Input::Pressed(Key::PadY)) {
        if (pointer_) StopAiming();
        else pointer_.emplace(FindElement("stick-cursor"), FindElement("timeline"), Hands::Sticks::Pad);
    }
}

// Using the cross-hair has taken the focus from the buttons. Without one, the next step of the controller would go to the
// way out.
void ReplayViewer::StopAiming() {
    pointer_.reset();
    FindElement("play-btn")->Focus();
}

void ReplayViewer::OnUpdate() {
    const bool hasKeys = parts_ && Desk::Watching() && TopModal() == this && !ui::EventSystem::IsEditingText();
    if (hasKeys && !parts_->film->Filming() && Input::Pressed(Key::Space)) {
        Input::Consume(Key::Space);
        parts_->transport.TogglePlay();
    }
    if (hasKeys) AimOrNot(), KeysOnTop::Share();        // the keys that fly cameras go on working
    if (IsWired() && State() == VisualState::Hidden) {  // the viewer itself is hidden: only its offer lies over the results
        static constexpr ButtonKey kOfferKeys[] = {{"watch-btn", Key::V, Key::PadY}};
        RefreshOffer();
        ShowKeyHints(*Root());
        PressByKeys(*Root(), kOfferKeys);
    }
    UXMLDialog::OnUpdate();
}

// Runs after all updates, but before the camera and the graphics: otherwise scrubbing would show each picture a frame late.
void ReplayViewer::OnLateUpdate() {
    if (!IsWired() || IsClosing()) return;
    if (parts_ && Desk::Watching()) return parts_->Update();
    if (State() != VisualState::Hidden) StopWatching();
    if (!ReplaySession::CanWatch()) Close();
}

bool ReplayViewer::OnBackRequested() {
    if (!parts_ || !Desk::Watching()) StopWatching();
    else if (parts_->toolbar.Prompting()) parts_->toolbar.AnswerAutoPrompt(false);
    else if (parts_->film->TakeBack()) return true;
    else if (parts_->faces.Zoomed()) parts_->faces.SetZoomed(false);
    else if (parts_->faces.CloseCameras()) return true;
    else if (parts_->desk.selected) parts_->toolbar.Deselect();
    else if (parts_->sheet.IsOpen()) parts_->sheet.CloseSheet();
    else if (pointer_) StopAiming();
    else if (parts_->desk.Editing()) parts_->faces.ToggleEditing();
    else if (!parts_->faces.ShowControls()) StopWatching();  // a controller can't show them otherwise
    return true;
}

void ReplayViewer::Describe(Type<ReplayViewer>& t) { t.Name("ReplayViewer").Base<UXMLDialog>(); }

}  // namespace game
