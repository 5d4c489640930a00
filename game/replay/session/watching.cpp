#include <algorithm>

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/ui/dialogs/dialog_util.h"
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

// A wheel that has come off is not where its path says. The round still knows it.
static void BindLikeRound(ReplayRecording& show, const ReplayRound& round) {
    for (ReplayTrack& lost : show.Tracks) {
        if (lost.Truck < 0) continue;
        for (const ReplayTrack& known : round.Source->Tracks)
            if (known.Truck >= 0 && round.Trucks[known.Truck] == lost.Truck && known.Path == lost.Path && known.Live)
                lost.Live = known.Live;
    }
}

ReplayPlayer* ReplaySession::Playback() { return _instance ? _instance->_playback.Get() : nullptr; }
ReplayCamera* ReplaySession::Camera() { return _instance ? _instance->_camera.Get() : nullptr; }

bool ReplaySession::CanWatch() {
    const Shared last = LastRecording();
    return last && !IsRecording() && !IsWatching() &&
           std::ranges::any_of(last->Trucks, [](const ReplayTruck& truck) { return truck.IsPlayer && truck.Live; });
}

bool ReplaySession::Open(Shared recording) {
    ReplaySession& session = Instance();
    Discard();
    session._last = std::move(recording);
    session._lastRoots = LoadedRootSet();
    session._offered = true;
    if (CanWatch()) ReplayViewer::Play();
    return CanWatch();
}

bool ReplaySession::Watch(SceneObject& keptUi) {
    if (!CanWatch()) return false;
    ReplaySession& session = *_instance;
    const std::string& event = session._last->Meta.EventId;
    if (!ReplayLibrary::IsEventRound(*session._last) || !ReplayLibrary::Contains(event))
        return session.BeginPlayback(session._last, keptUi), true;

    const Response<Shared> show = ReplayLibrary::EventShow(session._last);
    if (!show.Success()) return CannotLoad(show.Exception(), "ReplayLibrary.EventShow " + event);
    try {
        session.WatchShow(show.Value(), keptUi);
        return true;
    } catch (const std::exception&) {
        session.DestroyBuiltTrucks();
        return CannotLoad(std::current_exception(), "ReplayRecording.Compile " + event);
    }
}

// The trucks of the last round are there. Those of the others are built for as long as it plays.
void ReplaySession::WatchShow(const Shared& show, SceneObject& keptUi) {
    const auto round = std::ranges::find(show->Rounds, _last, &ReplayRound::Source);
    if (round == show->Rounds.end()) throw InvalidOperation("The round is not in its show.");
    std::vector<CarController*> trucks(show->Trucks.size());
    for (std::size_t i = 0; i < round->Trucks.size(); i++) trucks[round->Trucks[i]] = _last->Trucks[i].Live.Get();
    for (int i = 0; i < int(trucks.size()); i++)
        if (!trucks[i]) _builtTrucks.push_back(trucks[i] = &BuildTruck(*show, i, true));
    show->Bind(trucks);
    BindLikeRound(*show, *round);
    BeginPlayback(show, keptUi);
}

void ReplaySession::BeginPlayback(Shared recording, SceneObject& keptUi) {
    ReplayCommentary::Seat(recording->Meta.Edit);
    _playback = &ReplayPlayer::Begin(std::move(recording), _lastRoots);
    ReplayMusicPlayer::Attach(*_playback);
    _camera = &ReplayCamera::Attach(*_playback);
    _hiddenUi = std::make_unique<HiddenGameUi>(keptUi, _camera->Camera()->GetObject());
}

void ReplaySession::StopWatching() {
    if (_instance) _instance->StopPlayback();
}

void ReplaySession::StopPlayback() {
    if (const Ref<ReplayCamera> camera = std::exchange(_camera, {})) camera->Release();
    if (const Ref<ReplayPlayer> player = std::exchange(_playback, {})) {
        const Shared recording = player->SharedRecording();
        player->End();
        if (const auto row = ReplayLibrary::Find(recording->Meta.Id);
            row && row->editHash != ReplayLibrary::EditHash(*recording))
            Keep(recording, {});
    }
    DestroyBuiltTrucks();
    _hiddenUi.reset();
}

void ReplaySession::DestroyBuiltTrucks() {
    for (const Ref<CarController>& truck : std::exchange(_builtTrucks, {}))
        if (truck) Destroy(&truck->GetTransform().Root().GetObject());
}

}  // namespace game
