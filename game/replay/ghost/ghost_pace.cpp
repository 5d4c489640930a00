#include "game/replay/ghost/ghost_pace.h"

#include <algorithm>

using namespace engine;

namespace game {

GhostPace::GhostPace(ReplayRecording::Shared recording, int truck, RacingLine* drag)
    : _recording(std::move(recording)), _truck(truck) {
    constexpr float kLongestRace = 1000;  // seconds: the file is a stranger's
    const int root = _recording->Trucks[truck].RootTrack;
    if (!drag || root < 0) return;
    const float duration = std::min(_recording->Duration(), kLongestRace);
    float furthest = 0;
    for (int i = 0; i <= std::ceil(duration / ProgressStep); i++) {
        Vec3 position;
        Quat rotation;
        if (_recording->Tracks[root].Sample(*_recording, std::min(i * ProgressStep, duration), position, rotation))
            furthest = std::max(furthest, drag->Path().GetPointOnSpline(position).distanceAlong);
        _progress.push_back(furthest);
    }
    if (furthest <= 0) _progress.clear();
    for (float& distance : _progress) distance /= furthest;
}

int GhostPace::GhostScore(float time) const {
    const int score = _recording->ScoreAt(_truck, time);
    return time >= _recording->Duration() ? std::max(score, _recording->Meta.Score) : score;
}

std::optional<float> GhostPace::ScoreShare(float time) const {
    const int whole = _recording ? GhostScore(_recording->Duration()) : 0;
    return whole > 0 ? std::optional(float(GhostScore(time)) / float(whole)) : std::nullopt;
}

float GhostPace::ReachTime(float fraction) const {
    if (_progress.size() < 2) return 0;
    const auto reached = std::lower_bound(_progress.begin(), _progress.end() - 1, fraction);
    if (reached == _progress.begin()) return 0;
    const float index = float(reached - _progress.begin()), before = reached[-1];
    return ProgressStep * (*reached > before ? index - 1 + (fraction - before) / (*reached - before) : index);
}

float GhostPace::DragKey(float elapsed, float fraction, bool finished) const {
    if (elapsed <= 0 || (!finished && fraction <= 0)) return -kInfinity;
    // Without a rival to go by, a truck is taken to gain speed evenly.
    const float share = finished ? 1 : Finish() > 0 ? ReachTime(fraction) / Finish() : std::sqrt(fraction);
    return share > 0 ? -elapsed / share * 1000 : -kInfinity;
}

}  // namespace game
