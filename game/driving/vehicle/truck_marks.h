#pragma once

#include <memory>

#include "engine/core/event.h"
#include "engine/core/maths.h"

namespace engine {
class Scene;
}

namespace game {

class Skidmarks;
class TruckRoot;
class Wading;
class WheelAudio;

// The traces of a truck on the ground: its tyre tracks, and scuffs where its body scrapes. Also the sounds of its wheels,
// and its effect on water.
class TruckMarks {
public:
    explicit TruckMarks(TruckRoot&);
    ~TruckMarks();

    bool suppressed = false;  // true in garages and on stands, where trucks leave no marks

    void LetWheelsBeHeard(bool);  // switches the sound of the wheels, which only the player's own truck has
    void Lay();                   // call it in each physics step
    void Show();                  // draws the marks and plays the wheels' sounds. Each frame
    void ClearSkidmarks();
    void AddBodyScuff(engine::Vec3 point, engine::Vec3 surfaceNormal, float slideSpeed);  // where the body scrapes along
    void End();

private:
    void LayMark(int wheel);
    void BreakSkidmarkStrips();

    TruckRoot& truck_;
    std::unique_ptr<Skidmarks> skidmarks_, bodyScuffs_;  // made with the first mark
    std::unique_ptr<WheelAudio> wheelAudio_;
    std::unique_ptr<Wading> wading_;
    engine::Subscription sceneLoaded_;
    engine::Vec3 lastSkidChassisPos_;
    int scuffLastIndex_ = -1, scuffPrevIndex_ = -1;
};

}  // namespace game
