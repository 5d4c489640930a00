#include "game/replay/viewer/toolbar.h"

#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/music/music_catalog.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {

using enum ReplayCameraMode;

static constexpr float SlowMotion = 0.35f, FastMotion = 2, RepeatMoment = 3;

static bool ShotModeAllowed(ReplayCameraMode mode) { return mode == Chase || mode == TV || mode == Keyframed; }

Toolbar::Toolbar(Desk& desk, Sheet& sheet, Cancel life)
    : _desk(desk),
      _sheet(sheet),
      _life(std::move(life)),
      _undo(desk.Get("undo-btn")),
      _redo(desk.Get("redo-btn")),
      _slowmo(desk.Get("slowmo-btn")),
      _fast(desk.Get("fast-btn")),
      _shot(desk.Get("shot-btn")),
      _repeat(desk.Get("repeat-btn")),
      _duplicate(desk.Get("duplicate-btn")),
      _coldOpen(desk.Get("cold-open-btn")) {
    const auto tool = [this](std::initializer_list<const char*> buttons, std::function<void()> use) {
        for (const char* button : buttons) _desk.OnClick(button, [this, use] { _sheet.CommitSheetEdit(), use(); });
    };
    tool({"trim-start-btn"}, [this] { Trim(&ReplayEdit::TrimStart, Desk::Playback().end - Desk::Playhead()); });
    tool({"trim-end-btn"}, [this] { Trim(&ReplayEdit::TrimEnd, Desk::Playhead() - Desk::Playback().start); });
    tool({"slowmo-btn", "lane-add-speed"}, [this] { MarkSpeed(SlowMotion); });
    tool({"fast-btn"}, [this] { MarkSpeed(FastMotion); });
    tool({"shot-btn"}, [this] { MarkShot(); });
    tool({"repeat-btn", "lane-add-repeat"}, [this] { MarkRepeat(); });
    tool({"key-btn"}, [this] { AddCameraKey(); });
    tool({"duplicate-btn"}, [this] { DuplicateSelected(); });
    tool({"remove-btn", "repeat-remove-btn"}, [this] { RemoveAtPlayhead(); });
    tool({"tool-deselect"}, [this] { Deselect(); });
    tool({"tool-inspect"}, [this] { _sheet.Inspect(); });
    tool({"tool-seam"}, [this] { OpenSelectedSeam(); });
    tool({"undo-btn"}, [this] { StepHistory(&EditHistory::Undo); });
    tool({"redo-btn"}, [this] { StepHistory(&EditHistory::Redo); });
    tool({"prompt-auto-btn"}, [this] { AnswerAutoPrompt(true); });
    tool({"prompt-blank-btn"}, [this] { AnswerAutoPrompt(false); });
    tool({"aspect-btn"},
         [this] { _desk.Change([](ReplayEdit& edit) { edit.Aspect = ReplayAspect((int(edit.Aspect) + 1) % 3); }); });
    tool({"cold-open-btn"}, [this] {
        _desk.Change([](ReplayEdit& edit) { edit.Teaser.Enabled ^= true; });
        _desk.scrubTarget = Desk::Playback().start;
    });
    tool({"reset-btn"}, [this] {
        Confirm({"replay_reset_confirm",
                 "Reset all edits to this replay?\nTrims, speed changes, shots and keyframes will be removed."},
                &Toolbar::ResetEdit);
    });
    tool({"auto-btn"}, [this] {
        if (IsBlank(Desk::Edit())) AutoEdit();
        else Confirm({"replay_auto_edit_confirm", "Replace your edit with an automatic one?"}, &Toolbar::AutoEdit);
    });
}

void Toolbar::Update() {
    static const doc::Word kMarking = "is-marking", kOn = "is-on";
    if (!Desk::Camera().Posing()) _desk.CommitUndo(_desk.poseBefore);
    const bool mayMarkShot = ShotModeAllowed(Desk::Camera().Mode);
    if (!mayMarkShot && _desk.marks.shot) _desk.CancelMarks();

    const auto& [speed, shot, repeat] = _desk.marks;
    _slowmo.Class(kMarking, speed && speed->speed == SlowMotion);
    _fast.Class(kMarking, speed && speed->speed == FastMotion);
    _shot.Class(kMarking, shot.has_value());
    _repeat.Class(kMarking, repeat.has_value());
    _coldOpen.Class(kOn, Desk::Edit().Teaser.Enabled);
    _shot.Enable(mayMarkShot);
    _duplicate.Enable(_desk.selected && !_desk.selected.Is<ReplayTransition>());
    _undo.Enable(_desk.history.CanUndo());
    _redo.Enable(_desk.history.CanRedo());
}

// ---- At the playhead

void Toolbar::Trim(float ReplayEdit::* end, float left) {
    if (left >= MinTrim) _desk.Change([&](ReplayEdit& edit) { edit.*end = Desk::Playhead(); });
}

// The first press sets the mark, the second gives the stretch.
std::optional<Range> Toolbar::Mark(std::optional<float>& mark) {
    _desk.lanesDirty = true;
    if (const auto from = std::exchange(mark, {})) return Range::Between(*from, Desk::Playhead());
    mark = Desk::Playhead();
    return {};
}

void Toolbar::MarkSpeed(float speed) {
    _desk.lanesDirty = true;
    const auto mark = std::exchange(_desk.marks.speed, {});
    if (!mark || mark->speed != speed) return void(_desk.marks.speed = {Desk::Playhead(), speed});
    if (const Range span = Range::Between(mark->from, Desk::Playhead()); span.Length() >= MinRegion)
        _sheet.AddItem([&](ReplayEdit& edit) { return Put(edit, ReplaySpeedRegion{span.start, span.end, speed}); });
}

void Toolbar::MarkShot() {
    const ReplayCamera& camera = Desk::Camera();
    if (const auto span = Mark(_desk.marks.shot); span && span->Length() >= MinRegion)
        _sheet.AddItem([&](ReplayEdit& edit) {
            return Put(edit, ReplayCameraRegion{span->start, span->end, camera.Mode, camera.FocusTruck});
        });
}

void Toolbar::MarkRepeat() {
    if (Desk::LeaveTeaser()) return;
    std::optional<Range> span = Mark(_desk.marks.repeat);
    if (span && span->Length() < MinRegion) span->start = std::max(Desk::Playback().start, span->end - RepeatMoment);
    if (!span || span->Length() < MinRegion) return;
    const ReplayCameraRegion* const filmed = Desk::Player().Repeat() ? nullptr : Desk::Edit().RegionAt(span->start);
    const ReplayRepeat repeat{.From = span->start,
                              .To = span->end,
                              .Shot = filmed && filmed->Shot == ReplayShot::Orbit ? ReplayShot::Drone : ReplayShot::Orbit,
                              .Truck = Desk::Camera().FocusTruck};
    _sheet.AddItem([&](ReplayEdit& edit) { return Append(edit, repeat); });
}

void Toolbar::AddCameraKey() {
    if (Desk::LeaveTeaser()) return;
    ReplayCamera& camera = Desk::Camera();
    if (!_desk.poseBefore) _desk.poseBefore = Desk::Edit();
    const ReplayCameraKey key =
        camera.CaptureKey(Desk::Playhead(), !camera.Posing() && (camera.Mode == Chase || camera.Mode == Orbit));
    camera.EndPose();
    camera.Mode = Keyframed;
    _desk.Select(SetKey(Desk::Edit(), key, Desk::Playback()));
    if (const float time = _desk.Selected<ReplayCameraKey>()->Time; time != key.Time) _desk.scrubTarget = time;
    _desk.CommitUndo(_desk.poseBefore);
    _sheet.Inspect();
}

// ---- What is selected

void Toolbar::DuplicateSelected() {
    Desk::Camera().EndPose();
    _desk.Change([&](ReplayEdit& edit) {
        const EditItem copy = Duplicate(edit, _desk.selected, Desk::Playhead(), Desk::Duration());
        if (!copy) return;
        _desk.Select(copy);
        if (const auto* key = copy.In<ReplayCameraKey>(edit)) _desk.scrubTarget = key->Time;
        else if (!copy.Is<ReplayRepeat>()) _desk.scrubTarget = TryRange(edit, copy)->start;
    });
    _sheet.RefreshSheet();
}

void Toolbar::RemoveAtPlayhead() {
    _sheet.CloseSheet();
    Desk::Camera().EndPose();
    _desk.Change([&](ReplayEdit& edit) {
        if (!RemoveItem(edit, std::exchange(_desk.selected, {}))) RemoveAt(edit, Desk::Playhead());
    });
}

void Toolbar::Deselect() {
    _desk.Select({});
    _desk.cutTime.reset();
    _sheet.Inspect();
}

void Toolbar::OpenSelectedSeam() {
    if (const auto* shot = _desk.Selected<ReplayCameraRegion>())
        _sheet.OpenCut(shot->End < Desk::Playback().end - CutSnap ? shot->End : shot->Start);
}

// ---- The whole edit

void Toolbar::StepHistory(bool (EditHistory::*step)(ReplayEdit&)) {
    _sheet.CloseSheet();
    Desk::Camera().EndPose();
    const float playhead = Desk::Playhead();
    if (!(_desk.history.*step)(Desk::Edit())) return;
    _desk.dragBefore = _desk.poseBefore = std::nullopt;
    _desk.CancelMarks();
    _desk.Select({});
    _desk.scrubTarget = playhead;
    _desk.SaveEdits();
}

void Toolbar::Replace(const std::function<void(ReplayEdit&)>& replace) {
    _sheet.CloseSheet();
    Desk::Camera().EndPose();
    _desk.poseBefore.reset();
    _desk.CancelMarks();
    _desk.Select({});
    _desk.Change(replace);
}

void Toolbar::Confirm(LanguageKey question, void (Toolbar::*then)()) {
    DialogUtil::ShowConfirmationDialog(std::move(question), [this, then, life = _life] {
        if (!life.Requested() && Desk::Watching()) (this->*then)();
    });
}

void Toolbar::ResetEdit() {
    Replace([](ReplayEdit& edit) {
        Reset(edit);
        edit.CommentaryOn = !ReplayCommentary::Muted();
    });
}

void Toolbar::AutoEdit() {
    Replace([](ReplayEdit&) { Direct(Desk::Player(), Desk::Camera()); });
    Desk::Camera().Mode = Cinematic;
    _desk.scrubTarget = Desk::Playback().start;
}

void Toolbar::OfferAutoEdit(bool guest) {
    if (guest) {
        Direct(Desk::Player(), Desk::Camera());
        _desk.scrubTarget = Desk::Playback().start;
        return;
    }
    Desk::Player().Playing = false;
    _desk.root.Class("is-prompting");
    _desk.Get("prompt-auto-btn").Focus();
}

void Toolbar::AnswerAutoPrompt(bool automatic) {
    _desk.root.Class("is-prompting", false);
    _desk.Get("play-btn").Focus();
    if (automatic) AutoEdit();
    Desk::Player().Playing = true;
}

void Toolbar::Direct(ReplayPlayer& player, ReplayCamera& camera) {
    ReplayEdit& edit = player.Edit();
    const std::string& id = player.Recording().Meta.Id;
    if (IsBlank(edit)) edit.CommentaryOn = !ReplayCommentary::Muted();
    if (const auto songs = ReplayMusicCatalog::Songs(); edit.Audio.empty() && !songs.empty())
        edit.Audio.push_back({.Start = player.StartTime(),
                              .End = player.EndTime(),
                              .Song = songs[ReplayLevelManifest::Hash(id) % songs.size()].Address,
                              .Auto = true});
    if (player.Repeat()) player.SetTime(player.Timeline());
    camera.RecentVoices = ReplayCommentary::RecentVoices(id);
    camera.Direct(edit, player.StartTime(), player.EndTime());
    if (edit.CommentaryOn) ReplayCommentary::RememberVoices(id, camera.HeardVoices());
}

}  // namespace game::ReplayEditing
