#pragma once

#include <vector>

#include "engine/core/event.h"
#include "engine/core/random.h"
#include "game/framework/core/pausable.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace game {

class TruckRoot;

// The sound of a truck's engine, out of four clips that follow pedals and speed. Exhausts smoke by its readings.
class TruckEngine final : public Pausable {
public:
    template <class T> using Ref = engine::Ref<T>;

    // ---- Set by the template ----
    Ref<engine::AudioClip> idle, revup, drive, revdown;
    Ref<TruckRoot> carController;
    float maxVolume = 0.7f;
    float idleVolumeModifier = 1, revVolumeModifier = 1, driveVolumeModifier = 1, revDownVolumeModifier = 1;
    float rpmMultiplier = 3;
    float minPitch = 0.8f, maxPitch = 1.6f, minReversePitch = 0.8f, maxReversePitch = 1.6f;
    // Share of the pitch that follows the wheels. A slipping clutch lets the engine rev long before them
    float wheelShare = 0;
    float loadSpeed = 0.5f;  // a second

    // ---- Readings ----
    float engineIntensity = 0;
    float exhaustRate = 0, exhaustAlpha = 0;
    float HeardRevs() const;  // the revs that are heard, as a multiple of those at idle

    engine::Event<> onGearShift, onEngineRev;

    void Initialise();
    void Deinitialise();
    bool Sounds() const { return isInit_; }  // false: everybody is too far away to hear it
    static constexpr float kDriving = 0.7f, kBehindResults = 0.08f;
    static void SetVolume(float);  // the volume of all engines that run

    void OnUpdate() override;
    void OnDestroy() override;
    void OnPause() override;
    void OnUnpause() override;

    static void Describe(engine::Type<TruckEngine>&);

private:
    // A clip that is playing, and the loudness that it is fading to.
    struct Voice {
        Ref<engine::AudioSource> source;
        float target = 1;
        float volume = 0;                                        // loudness before the limiter makes it quieter
        void Start(float volume, float pitch, float share = 0);  // `share`: how much of the clip is skipped
        void Stop() const;
        bool Playing() const;
        void Follow(float modifier, float most);
        float Loudness() const;
        float Share() const;  // how much of the clip has been played, 0 to 1
    };

    Voice NewVoice(const Ref<engine::AudioClip>&, bool loops) const;
    void UpdateInput();
    void RevUp();
    void Drive();
    void Reverse();
    void RevDown();
    void FollowPitch(float seconds);
    void DropPitch();
    void Breathe(float seconds);
    float LimiterCut(float seconds);
    void Smoke(float seconds);
    void SmokeSilently(float seconds);
    void PuffOnShift(float seconds);
    float Nearness() const;    // 0 to 1: how loud it is where the listener stands
    float Room() const;        // 0 to 1: it is quieter when many engines sound
    float Revs() const;        // 0 at idle, 1 at the limit
    float DrivePitch() const;  // the pitch of the drive loop for the present speed
    float WheelRevs() const;   // the revs that the engine would have if no clutch slipped

    static inline std::vector<TruckEngine*> sounding_;

    Voice sourceIdle_, sourceRevUp_, sourceRevDown_, sourceDrive_;
    float throttle_ = 0, lastThrottle_ = 0, reverseThrottle_ = 0, lastReverseThrottle_ = 0;
    float load_ = 0, lastRevVolume_ = 0;
    float idleTargetVolumeSpeed_ = 3, revTargetVolumeSpeed_ = 7;
    // glide_: how fast the pitch moves towards glideTo_, a second
    float drivePitch_ = 1, driveTargetPitch_ = 1, glideTo_ = 1, glide_ = 0;
    float shifting_ = 0;  // seconds for which a shift up still pulls the pitch down
    // breath_: seconds that its wavering has run; effort_: 0 at a steady speed, 1 while it gathers speed
    float breath_ = 0, effort_ = 0;
    engine::Random chance_{1};  // a source of its own, so that sounds don't change the chances of anything else
    float cutIn_ = 0, cutFor_ = 0, cutTo_ = 1;  // the limiter's next cut: seconds, loudness
    // room_: follows Room(); tune_: factor of the pitch, a little different for each of several engines
    float room_ = 1, tune_ = 1;
    bool decreaseLoad_ = false, isInReverse_ = false, isInit_ = false, updating_ = false;
    float idlePulseTimer_ = 0, shiftBoostTimer_ = 0, shiftBoostStrength_ = 0;
};

}  // namespace game
