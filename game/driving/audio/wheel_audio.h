#pragma once

#include <memory>
#include <vector>

#include "engine/core/object.h"
#include "game/framework/rendering/skidmarks.h"

namespace engine {
class AudioClip;
class AudioSource;
class Transform;
}  // namespace engine

namespace game {

// What the wheels of a truck sound like on the ground: each has a loop for rolling, by the kind of ground, and one for
// sliding on hard ground. Nothing begins or ends abruptly: volumes follow what the contacts ask for.
class WheelAudio {
public:
    WheelAudio(int wheelCount, engine::Transform* parent);
    WheelAudio(const WheelAudio&) = delete;
    ~WheelAudio();

    void Contact(int wheel, const Skidmarks::WheelContact&, float rollSpeed);  // each physics step, or Lift
    void Lift(int wheel);
    void Update();  // each frame

    bool muted = false;  // contacts change nothing

private:
    struct Voice {
        engine::Ref<engine::AudioClip> clip;  // none: silent
        float gain = 0;
    };
    struct Bank;
    struct Sound {
        engine::Ref<engine::SceneObject> place;
        engine::Ref<engine::AudioSource> surface, skid;
        float surfaceTarget = 0, skidTarget = 0, surfaceGain = 1;
        int playing = -1;  // kind of ground
    };

    static void Switch(Sound&, const Voice&);
    void Skid(Sound&, const Skidmarks::WheelContact&, int wheel, float smoothing) const;

    std::unique_ptr<const Bank> bank_;
    engine::Ref<engine::SceneObject> root_;
    std::vector<Sound> wheels_;
};

}  // namespace game
