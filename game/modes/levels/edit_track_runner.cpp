#include "game/modes/levels/edit_track_runner.h"

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/scene/find.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/document.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/language.h"
#include "game/modes/editor/play_mode_button_helper.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

void EditTrackModeRunner::RecordTrack(RacingLineData& lane) {
    lane_ = &lane;
    Find::First<PlayModeButtonHelper>(Inactive::Include)->Play(*this, {GamemodeTag(), ModeName(), true});
}

void EditTrackModeRunner::OnGo(Run& run) {
    GameModeRunnerBase::OnGo(run);
    lane_->splineRecorder->StartRecording(run.Truck().GetTransform());
    display->GetObject().SetActive(true);
    shownDistance_ = -1;
    finishWanted_ = false;
}

void EditTrackModeRunner::OnRun(Run&) {
    constexpr double kAfterPause = 0.7;  // seconds. RESUME RUN has the same keys, and is often pressed twice
    SplineRecorder& recorder = *lane_->splineRecorder;
    const bool isPaused = GameModeMachine::IsPaused();
    if (isPaused) pausedAt_ = Time::Unscaled();
    const bool isPressed =
        (Input::Pressed(Key::Enter) || Input::Pressed(Key::PadA)) && Time::Unscaled() - pausedAt_ > kAfterPause;
    if (recorder.IsValid() && !isPaused && (finishWanted_ || isPressed)) {
        recorder.StopRecording();
        return Leave(CloseMode::EndRun);
    }

    const doc::Ptr<doc::Element> root = display->Root();
    if (!root || shownDistance_ == recorder.GetTotalRecordingDistance()) return;
    doc::Button& finish = *root->Find<doc::Button>("finish_recording");
    if (shownDistance_ < 0) finishClicked_ = finish.clicked.Add([this] { finishWanted_ = true; });
    shownDistance_ = recorder.GetTotalRecordingDistance();
    finish.Enable(recorder.IsValid());
    const LanguageKey text("race_line_distance", "Race line {0}\nDistance: {1} meters");
    root->Find<doc::Label>("recorded")->Set(Language::GetTranslation(text.With(lane_->lineNumber, shownDistance_)));
}

PauseLoss EditTrackModeRunner::WouldLose(Run&, PauseMenuAction) {
    if (!lane_->splineRecorder->IsValid()) return {};
    return {.question = {"race_line_lost", "The line that you have driven isn't kept. FINISH HERE keeps it."}};
}

void EditTrackModeRunner::OnTearDown() {
    if (lane_) lane_->splineRecorder->CancelRecording();
    if (display) display->GetObject().SetActive(false);
}

void EditTrackModeRunner::Describe(Type<EditTrackModeRunner>& t) {
    t.Name("EditTrackModeRunner").Base<GameModeRunnerBase>();
    t.Field("m_mode", &EditTrackModeRunner::mode);
    t.Field("m_display", &EditTrackModeRunner::display);
}

}  // namespace game
