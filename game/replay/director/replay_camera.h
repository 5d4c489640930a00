#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"
#include "game/replay/director/filming/operator_state.h"
#include "game/replay/director/filming/placement.h"

namespace engine {
class Camera;
class RenderTexture;
}  // namespace engine

namespace game {

class BorrowedCamera;
class ReplayCompositor;
class ReplayPlayer;

// Films a replay, late in each frame, as its edit says or as the viewer steers. It takes over the game's camera, and puts the
// compositor and the overlay layer on it.
//     ReplayCamera& camera = ReplayCamera::Attach(player);
//     camera.Direct(player.Edit(), player.StartTime(), player.EndTime());
class ReplayCamera final : public engine::Behaviour {
public:
    ReplayCamera();
    ~ReplayCamera() override;

    static ReplayCamera& Attach(ReplayPlayer&);
    void Release();  // gives the game's camera back, and destroys itself

    ReplayCameraMode mode = ReplayCameraMode::Cinematic;  // only this mode follows the edit's shots
    int focusTruck = 0;                                   // the truck that it follows if no shot says otherwise
    engine::Rect previewRect;  // pixels from the lower left, into which the edit's aspect is fitted; empty: the whole screen

    engine::Camera* Camera() const;        // nullptr after the release
    ReplayCompositor* Compositor() const;  // nullptr after the release
    int OnCameraTruck() const { return onCameraTruck_; }
    const directing::FilmSet& Set() const { return *set_; }

    void Direct(ReplayEdit&, float start, float end);  // see automatic_edit.h

    // ---- By hand. Amounts are pixels of a drag
    void Look(float dx, float dy);
    void Zoom(float delta);
    void Pan(float dx, float dy);
    void EnterFree();   // starts at the camera's present place
    void EnterOrbit();  // starts at the camera's present place, too
    bool FreeLook() const { return mode == ReplayCameraMode::Free || Posing(); }

    // Lets the player fly the camera freely to pose a camera key, until time moves on or the mode changes. The edit's key
    // with this index follows the camera.
    void BeginPose(int key = -1);
    void EndPose() { pose_.reset(); }
    bool Posing() const { return pose_.has_value(); }
    ReplayCameraKey CaptureKey(float time, bool lookAtTruck) const;

    // A picture for in the picture; see InsetPose. A negative truck is the rival of the one on camera.
    void RenderInset(int truck, std::string_view view, engine::RenderTexture&);

    void OnLateUpdate() override;
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kReplayCamera;
    static void Describe(engine::Type<ReplayCamera>&);

private:
    struct HandPose {
        float time;
        int key;
    };

    directing::View Shoot(directing::OperatorState&, float t, const ReplayCameraRegion*);
    directing::View ShootAt(directing::OperatorState&, float t, const ReplayCameraRegion*);  // also applies lens effects
    directing::View ShootPosed();
    void ShootOutgoing(float t, directing::View);
    void FitViewport();
    void MeasureLens();

    engine::Ref<ReplayPlayer> player_;
    std::unique_ptr<BorrowedCamera> borrowed_;
    engine::Ref<ReplayCompositor> compositor_;
    std::optional<directing::FilmSet> set_;
    directing::RepeatAngles repeatAngles_;

    directing::OperatorState main_, outgoing_;
    std::optional<ReplayTransition> outgoingTransition_;
    int onCameraTruck_ = 0;

    float orbitYaw_ = 0, orbitPitch_ = 18, orbitDistance_ = 12;
    directing::View free_;
    std::optional<HandPose> pose_;
};

}  // namespace game
