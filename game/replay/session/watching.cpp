#include <algorithm>

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/replay/director/automatic_edit.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/music/music_player.h"
#include "game/replay/playback/replay_player.h"
#include "game/replay/session/built_truck.h"
#include "game/replay/session/hidden_game_ui.h"
#include "game/replay/session/replay_session.h"
#include "game/replay/viewer/replay_viewer.h"

using namespace engine;

namespace game {

static bool CannotLoad(const std::exception_ptr& why, const std::string& where) {
    DialogUtil::ShowReportableError({"replay_load_failed", "Couldn't load the replay."}, why, where);
    return false;
}

// Wheels that have come off can't be found by their paths any more, so they are taken from the round's own tracks.
static void BindLikeRound(ReplayRecording& show, const ReplayRound& round) {
    for (ReplayTrack& lost : show.tracks) {
        if (lost.truck < 0) continue;
        for (const ReplayTrack& known : round.source->tracks)
            if (known.truck >= 0 && round.trucks[known.truck] == lost.truck && known.path == lost.path && known.live)
                lost.live = known.live;
    }
}

ReplayPlayer* ReplaySession::Playback() { return instance_ ? instance_->playback_.Get() : nullptr; }
ReplayCamera* ReplaySession::Camera() { return instance_ ? instance_->camera_.Get() : nullptr; }

bool ReplaySession::CanWatch() {
    const Shared last = LastRecording();
    return last && !IsRecording() && !IsWatching() &&
           std::ranges::any_of(last->trucks, [](const ReplayTruck& truck) { return truck.isPlayer && truck.live; });
}

// The recording with the director's edit. The player's own edit stays in `recording`.
Bytes ReplaySession::DirectedBytes(ReplayRecording& recording) {
    if (&recording != LastRecording().get() || !CanWatch()) return recording.ToBytes();
    ReplayEdit& edit = recording.meta.edit;
    const struct KeepEdit {
        ReplayEdit& edit;
        const ReplayEdit own = edit;

        ~KeepEdit() { edit = own; }
    } keep{edit};
    ReplayCommentary::Seat(edit);
    const float duration = recording.Duration(), start = std::clamp(edit.trimStart, 0.f, duration);
    directing::FilmSet set(recording, {});
    directing::MakeEdit(set, edit, start, edit.trimEnd < 0 ? duration : std::clamp(edit.trimEnd, start, duration));
    return recording.ToBytes();
}

bool ReplaySession::Open(Shared recording) {
    ReplaySession& session = Instance();
    Discard();
    session.last_ = std::move(recording);
    session.lastRoots_ = LoadedRootSet();
    session.offered_ = true;
    if (CanWatch()) ReplayViewer::Play();
    return CanWatch();
}

bool ReplaySession::Watch(SceneObject& keptUi) {
    if (!CanWatch()) return false;
    ReplaySession& session = *instance_;
    const std::string& event = session.last_->meta.eventId;
    if (!ReplayLibrary::IsEventRound(*session.last_) || !ReplayLibrary::Contains(event))
        return session.BeginPlayback(session.last_, keptUi), true;

    const Response<Shared> show = ReplayLibrary::EventShow(session.last_);
    if (!show.Success()) return CannotLoad(show.Exception(), "ReplayLibrary.EventShow " + event);
    try {
        session.WatchShow(show.Value(), keptUi);
        return true;
    } catch (const std::exception&) {
        session.DestroyBuiltTrucks();
        return CannotLoad(std::current_exception(), "ReplayRecording.Compile " + event);
    }
}

// Trucks of the last round are still there. Those of other rounds are built for the time of the show.
void ReplaySession::WatchShow(const Shared& show, SceneObject& keptUi) {
    const auto round = std::ranges::find(show->rounds, last_, &ReplayRound::source);
    if (round == show->rounds.end()) throw InvalidOperation("The round is not in its show.");
    std::vector<TruckRoot*> trucks(show->trucks.size());
    for (std::size_t i = 0; i < round->trucks.size(); i++) trucks[round->trucks[i]] = last_->trucks[i].live.Get();
    for (int i = 0; i < int(trucks.size()); i++)
        if (!trucks[i]) builtTrucks_.push_back(trucks[i] = &BuildTruck(*show, i, true));
    show->Bind(trucks);
    BindLikeRound(*show, *round);
    BeginPlayback(show, keptUi);
}

void ReplaySession::BeginPlayback(Shared recording, SceneObject& keptUi) {
    ReplayCommentary::Seat(recording->meta.edit);
    playback_ = &ReplayPlayer::Begin(std::move(recording), lastRoots_);
    ReplayMusicPlayer::Attach(*playback_);
    camera_ = &ReplayCamera::Attach(*playback_);
    TruckEngine::SetVolume(TruckEngine::kDriving);
    hiddenUi_ = std::make_unique<HiddenGameUi>(keptUi, camera_->Camera()->GetObject());
}

void ReplaySession::StopWatching() {
    if (instance_) instance_->StopPlayback();
}

void ReplaySession::StopPlayback() {
    if (const Ref<ReplayCamera> camera = std::exchange(camera_, {})) camera->Release();
    if (const Ref<ReplayPlayer> player = std::exchange(playback_, {})) {
        TruckEngine::SetVolume(TruckEngine::kBehindResults);
        const Shared recording = player->SharedRecording();
        player->End();
        RestoreExportEdit(*recording);
        if (const auto row = ReplayLibrary::Find(recording->meta.id);
            row && row->editHash != ReplayLibrary::EditHash(*recording))
            Keep(recording, {});
    }
    DestroyBuiltTrucks();
    hiddenUi_.reset();
}

void ReplaySession::DestroyBuiltTrucks() {
    for (const Ref<TruckRoot>& truck : std::exchange(builtTrucks_, {}))
        if (truck) Destroy(&truck->GetTransform().Root().GetObject());
}

}  // namespace game
