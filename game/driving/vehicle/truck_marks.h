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

// What a truck leaves on the ground: the tracks of its tyres, and scuffs where its body scrapes along. And how its wheels
// sound there, and what they do to water.
class TruckMarks {
public:
    explicit TruckMarks(TruckRoot&);
    ~TruckMarks();

    bool suppressed = false;  // in garages and on stands

    void LetWheelsBeHeard(bool);  // those of the player's own truck
    void Lay();                   // each physics step
    void Show();                  // and lets them be heard, each frame
    void ClearSkidmarks();
    void AddBodyScuff(engine::Vec3 point, engine::Vec3 surfaceNormal, float slideSpeed);  // where the body scrapes along
    void End();

private:
    void LayMark(int wheel);
    void BreakSkidmarkStrips();

    TruckRoot& truck_;
    std::unique_ptr<Skidmarks> skidmarks_, bodyScuffs_;  // since the first mark
    std::unique_ptr<WheelAudio> wheelAudio_;
    std::unique_ptr<Wading> wading_;
    engine::Subscription sceneLoaded_;
    engine::Vec3 lastSkidChassisPos_;
    int scuffLastIndex_ = -1, scuffPrevIndex_ = -1;
};

}  // namespace game
