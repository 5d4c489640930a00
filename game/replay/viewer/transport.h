#pragma once

#include "game/replay/viewer/desk.h"

namespace game::ReplayEditing {

// What one needs to watch: the title, the rounds of a show, play and pause, speed, time, and the choice of truck and camera.
class Transport {
public:
    explicit Transport(Desk&);
    Transport(const Transport&) = delete;

    void BeginWatching();
    void TogglePlay() const;
    void RefreshTransport();  // call it in each frame; only what has changed is set anew

private:
    void SetSpeed(int index);
    void SetMode(ReplayCameraMode) const;
    void ShowHeader() const;
    void BuildRoundChips();
    void ShowLength() const;
    void ShowCameraButton(ReplayCameraMode) const;
    void ShowTruck(int truck) const;

    Desk& desk_;
    doc::Element &playButton_, &zoomPlay_, &commentaryButton_;
    doc::Label &timeLabel_, &zoomTime_;
    std::vector<doc::Button*> roundChips_;
    int speedIndex_ = 0;

    struct Shown {
        int tenths = -1, totalTenths = -1, round = -1, mode = -1, truck = -2, aspect = -1;
    } shown_;
};

}  // namespace game::ReplayEditing
