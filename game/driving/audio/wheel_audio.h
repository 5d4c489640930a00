#pragma once

#include <memory>
#include <vector>

#include "engine/core/object.h"
#include "game/framework/rendering/skidmarks.h"

namespace engine {
class AudioClip;
class AudioSource;
class Body;
class Transform;
}  // namespace engine

namespace game {

// What the wheels of a truck sound like on the ground: each has a loop for rolling, by the kind of ground, and one for
// sliding on hard ground. Nothing of that begins or ends abruptly: volumes follow what the contacts ask for. A wheel that
// comes down after a flight thumps as hard as it falls.
class WheelAudio {
public:
    WheelAudio(int wheelCount, engine::Transform* parent);
    WheelAudio(const WheelAudio&) = delete;
    ~WheelAudio();

    void Contact(int wheel, const Skidmarks::WheelContact&, float rollSpeed);  // call this or Lift in each physics step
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
        engine::Ref<engine::AudioSource> surface, skid, thump;
        float surfaceTarget = 0, skidTarget = 0, surfaceGain = 1;
        int playing = -1;  // kind of ground whose loop is playing
        float inAir = 0;   // seconds
    };

    static void Switch(Sound&, const Voice&);
    void Land(Sound&, engine::Vec3 normal, int wheel) const;
    void Skid(Sound&, const Skidmarks::WheelContact&, int wheel, float smoothing) const;

    std::unique_ptr<const Bank> bank_;
    engine::Ref<engine::SceneObject> root_;
    engine::Ref<engine::Body> truck_;
    engine::Vec3 falling_;  // the truck's velocity while a wheel was last in the air
    std::vector<Sound> wheels_;
};

}  // namespace game
