#include "game/replay/viewer/toolbar.h"

#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {

using enum ReplayCameraMode;

static constexpr float SlowMotion = 0.35f, FastMotion = 2, RepeatMoment = 3;

static bool ShotModeAllowed(ReplayCameraMode mode) { return mode == Chase || mode == TV || mode == Keyframed; }

Toolbar::Toolbar(Desk& desk, Sheet& sheet, Cancel life)
    : desk_(desk),
      sheet_(sheet),
      life_(std::move(life)),
      undo_(desk.Get("undo-btn")),
      redo_(desk.Get("redo-btn")),
      slowmo_(desk.Get("slowmo-btn")),
      fast_(desk.Get("fast-btn")),
      shot_(desk.Get("shot-btn")),
      repeat_(desk.Get("repeat-btn")),
      duplicate_(desk.Get("duplicate-btn")),
      coldOpen_(desk.Get("cold-open-btn")) {
    const auto tool = [this](std::initializer_list<const char*> buttons, std::function<void()> use) {
        for (const char* button : buttons) desk_.OnClick(button, [this, use] { sheet_.CommitSheetEdit(), use(); });
    };
    tool({"trim-start-btn"}, [this] { Trim(&ReplayEdit::trimStart, Desk::Playback().end - Desk::Playhead()); });
    tool({"trim-end-btn"}, [this] { Trim(&ReplayEdit::trimEnd, Desk::Playhead() - Desk::Playback().start); });
    tool({"slowmo-btn", "lane-add-speed"}, [this] { MarkSpeed(SlowMotion); });
    tool({"fast-btn"}, [this] { MarkSpeed(FastMotion); });
    tool({"shot-btn"}, [this] { MarkShot(); });
    tool({"repeat-btn", "lane-add-repeat"}, [this] { MarkRepeat(); });
    tool({"key-btn"}, [this] { AddCameraKey(); });
    tool({"duplicate-btn"}, [this] { DuplicateSelected(); });
    tool({"remove-btn", "repeat-remove-btn"}, [this] { RemoveAtPlayhead(); });
    tool({"tool-deselect"}, [this] { Deselect(); });
    tool({"tool-inspect"}, [this] { sheet_.Inspect(); });
    tool({"tool-seam"}, [this] { OpenSelectedSeam(); });
    tool({"undo-btn"}, [this] { StepHistory(&EditHistory::Undo); });
    tool({"redo-btn"}, [this] { StepHistory(&EditHistory::Redo); });
    tool({"prompt-auto-btn"}, [this] { AnswerAutoPrompt(true); });
    tool({"prompt-blank-btn"}, [this] { AnswerAutoPrompt(false); });
    tool({"aspect-btn"},
         [this] { desk_.Change([](ReplayEdit& edit) { edit.aspect = ReplayAspect((int(edit.aspect) + 1) % 3); }); });
    tool({"cold-open-btn"}, [this] {
        desk_.Change([](ReplayEdit& edit) { edit.teaser.enabled ^= true; });
        desk_.scrubTarget = Desk::Playback().start;
    });
    tool({"reset-btn"}, [this] {
        Confirm({"replay_reset_confirm",
                 "Reset all edits to this replay?\nTrims, speed changes, shots and keyframes will be removed."},
                &Toolbar::ResetEdit);
    });
    tool({"auto-btn"}, [this] {
        if (Desk::Edit().IsBlank()) AutoEdit();
        else Confirm({"replay_auto_edit_confirm", "Replace your edit with an automatic one?"}, &Toolbar::AutoEdit);
    });
}

void Toolbar::Update() {
    static const doc::Word kMarking = "is-marking", kOn = "is-on", kOff = "is-off";
    if (!Desk::Camera().Posing()) desk_.CommitUndo(desk_.poseBefore);
    const bool mayMarkShot = ShotModeAllowed(Desk::Camera().mode);
    if (!mayMarkShot && desk_.marks.shot) desk_.CancelMarks();

    const auto& [speed, shot, repeat] = desk_.marks;
    slowmo_.Class(kMarking, speed && speed->speed == SlowMotion);
    fast_.Class(kMarking, speed && speed->speed == FastMotion);
    shot_.Class(kMarking, shot.has_value());
    repeat_.Class(kMarking, repeat.has_value());
    coldOpen_.Class(kOn, Desk::Edit().teaser.enabled);
    shot_.Class(kOff, !mayMarkShot);
    duplicate_.Enable(desk_.selected && !desk_.selected.Is<ReplayTransition>());
    undo_.Enable(desk_.history.CanUndo());
    redo_.Enable(desk_.history.CanRedo());
}

// ---- At the playhead

void Toolbar::Trim(float ReplayEdit::* end, float left) {
    if (left >= MinTrim) desk_.Change([&](ReplayEdit& edit) { edit.*end = Desk::Playhead(); });
}

// The first press sets the mark, the second returns the stretch from there.
std::optional<Range> Toolbar::Mark(std::optional<float>& mark) {
    desk_.lanesDirty = true;
    if (const auto from = std::exchange(mark, {})) return Range::Between(*from, Desk::Playhead());
    mark = Desk::Playhead();
    return {};
}

void Toolbar::MarkSpeed(float speed) {
    desk_.lanesDirty = true;
    const auto mark = std::exchange(desk_.marks.speed, {});
    if (!mark || mark->speed != speed) return void(desk_.marks.speed = {Desk::Playhead(), speed});
    if (const Range span = Range::Between(mark->from, Desk::Playhead()); span.Length() >= MinRegion)
        sheet_.AddItem([&](ReplayEdit& edit) { return Put(edit, ReplaySpeedRegion{span.start, span.end, speed}); });
}

void Toolbar::MarkShot() {
    const ReplayCamera& camera = Desk::Camera();
    if (!ShotModeAllowed(camera.mode))
        return DialogUtil::ShowInfoDialog(
            {"replay_shot_needs_camera",
             "Choose Chase or TV as the camera first. Press Shot where the shot begins, and once more where it ends."});
    if (const auto span = Mark(desk_.marks.shot); span && span->Length() >= MinRegion)
        sheet_.AddItem([&](ReplayEdit& edit) {
            return Put(edit, ReplayCameraRegion{span->start, span->end, camera.mode, camera.focusTruck});
        });
}

void Toolbar::MarkRepeat() {
    if (Desk::LeaveTeaser()) return;
    std::optional<Range> span = Mark(desk_.marks.repeat);
    if (span && span->Length() < MinRegion) span->start = std::max(Desk::Playback().start, span->end - RepeatMoment);
    if (!span || span->Length() < MinRegion) return;
    const ReplayCameraRegion* const filmed = Desk::Player().Repeat() ? nullptr : Desk::Edit().RegionAt(span->start);
    const ReplayRepeat repeat{.from = span->start,
                              .to = span->end,
                              .shot = filmed && filmed->shot == ReplayShot::Orbit ? ReplayShot::Drone : ReplayShot::Orbit,
                              .truck = Desk::Camera().focusTruck};
    sheet_.AddItem([&](ReplayEdit& edit) { return Append(edit, repeat); });
}

void Toolbar::AddCameraKey() {
    if (Desk::LeaveTeaser()) return;
    ReplayCamera& camera = Desk::Camera();
    if (!desk_.poseBefore) desk_.poseBefore = Desk::Edit();
    const ReplayCameraKey key =
        camera.CaptureKey(Desk::Playhead(), !camera.Posing() && (camera.mode == Chase || camera.mode == Orbit));
    camera.EndPose();
    camera.mode = Keyframed;
    desk_.Select(SetKey(Desk::Edit(), key, Desk::Playback()));
    if (const float time = desk_.Selected<ReplayCameraKey>()->time; time != key.time) desk_.scrubTarget = time;
    desk_.CommitUndo(desk_.poseBefore);
    sheet_.Inspect();
}

// ---- The selected item

void Toolbar::DuplicateSelected() {
    Desk::Camera().EndPose();
    desk_.Change([&](ReplayEdit& edit) {
        const EditItem copy = Duplicate(edit, desk_.selected, Desk::Playhead(), Desk::Duration());
        if (!copy) return;
        desk_.Select(copy);
        if (const auto* key = copy.In<ReplayCameraKey>(edit)) desk_.scrubTarget = key->time;
        else if (!copy.Is<ReplayRepeat>()) desk_.scrubTarget = TryRange(edit, copy)->start;
    });
    sheet_.RefreshSheet();
}

void Toolbar::RemoveAtPlayhead() {
    sheet_.CloseSheet();
    Desk::Camera().EndPose();
    desk_.Change([&](ReplayEdit& edit) {
        if (!RemoveItem(edit, std::exchange(desk_.selected, {}))) RemoveAt(edit, Desk::Playhead());
    });
}

void Toolbar::Deselect() {
    desk_.Select({});
    desk_.cutTime.reset();
    sheet_.Inspect();
}

void Toolbar::OpenSelectedSeam() {
    if (const auto* shot = desk_.Selected<ReplayCameraRegion>())
        sheet_.OpenCut(shot->end < Desk::Playback().end - CutSnap ? shot->end : shot->start);
}

// ---- The whole edit

void Toolbar::StepHistory(bool (EditHistory::*step)(ReplayEdit&)) {
    sheet_.CloseSheet();
    Desk::Camera().EndPose();
    const float playhead = Desk::Playhead();
    if (!(desk_.history.*step)(Desk::Edit())) return;
    desk_.dragBefore = desk_.poseBefore = std::nullopt;
    desk_.CancelMarks();
    desk_.Select({});
    desk_.scrubTarget = playhead;
    desk_.SaveEdits();
    // Without its last key, a camera path would show nothing, so the edit's shots are shown again
    if (Desk::Camera().mode == ReplayCameraMode::Keyframed && Desk::Edit().cameraKeys.empty())
        Desk::Camera().mode = ReplayCameraMode::Cinematic;
}

void Toolbar::Replace(const std::function<void(ReplayEdit&)>& replace) {
    sheet_.CloseSheet();
    Desk::Camera().EndPose();
    desk_.poseBefore.reset();
    desk_.CancelMarks();
    desk_.Select({});
    desk_.Change(replace);
}

void Toolbar::Confirm(LanguageKey question, void (Toolbar::*then)()) {
    DialogUtil::ShowConfirmationDialog(std::move(question), [this, then, life = life_] {
        if (!life.Requested() && Desk::Watching()) (this->*then)();
    });
}

void Toolbar::ResetEdit() {
    Replace([](ReplayEdit& edit) {
        Reset(edit);
        edit.commentaryOn = !ReplayCommentary::Muted();
    });
}

void Toolbar::AutoEdit() {
    Replace([](ReplayEdit&) { Direct(); });
    Desk::Camera().mode = Cinematic;
    desk_.scrubTarget = Desk::Playback().start;
    Desk::Player().playing = true;  // films begin in black, so a few moments must be played first
}

void Toolbar::OfferAutoEdit(bool guest) {
    if (guest) {
        Direct();
        desk_.scrubTarget = Desk::Playback().start;
        return;
    }
    Desk::Player().playing = false;
    desk_.root.Class("is-prompting");
    desk_.Get("prompt-auto-btn").Focus();
}

void Toolbar::AnswerAutoPrompt(bool automatic) {
    desk_.root.Class("is-prompting", false);
    desk_.Get("play-btn").Focus();
    if (automatic) AutoEdit();
    Desk::Player().playing = true;
}

void Toolbar::Direct() {
    ReplayPlayer& player = Desk::Player();
    if (player.Repeat()) player.SetTime(player.Timeline());
    Desk::Camera().Direct(player.Edit(), player.StartTime(), player.EndTime());
}

}  // namespace game::ReplayEditing
