#pragma once

#include <array>
#include <span>
#include <string>

#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "engine/physics/nearby.h"
#include "game/driving/surfaces/surface.h"

namespace engine {
class Collider;
struct Hit;
}  // namespace engine

namespace game {

class LayeredGround;
class Wheel;
struct WheelContact;

struct GroundRay {
    engine::Vec3 direction;
    int number, slot;  // 0 is the middle one, negative are behind it; the same, counted from the first
};

// Feels for the ground with a fan of rays, and knows what kind of ground it is. What the last ray met stands in the wheel.
class GroundRays {
public:
    static constexpr int kPerSide = 3, kSlots = 9;
    using Ray = GroundRay;

    GroundRays(Wheel&, WheelContact&);

    void Begin();  // begins a physics step
    std::span<const Ray> Fan();
    // Call it after the fan was made and before its first ray is cast, and whenever anything around the wheel has changed
    void Look();
    bool Cast(const Ray&);  // false: it met nothing

    void SampleSurface();                    // reads the surface of the ground that a ray hit last
    void SampleSurface(const engine::Hit&);  // reads the surface that another ray has hit
    const SurfaceData& Data() const { return data_; }
    SurfaceType Surface() const { return data_.type; }
    bool TakesSkidmarks() const { return data_.takesSkidmarks; }
    bool IsHard() const { return data_.particleType == SurfaceParticle::TireSmoke; }
    float Wetness() const { return wetness_; }
    bool IsMuddy() const { return wetness_ > data_.clodWetness; }

    std::string RayColliderSummary() const;  // what each ray has hit; only while WheelTelemetry records
    std::string RayLayerSummary() const;

private:
    engine::Vec3 BaseDirection() const;
    engine::Vec3 GetClampedRaycastDirection() const;
    float GetMaxAngleFromMeshBounds() const;
    void Sweep(engine::Vec3 down);
    void SweepAhead(engine::Vec3 down);
    void Add(engine::Vec3 way, int ray);
    void Remember(const engine::Hit&, const Ray&);

    Wheel& wheel_;
    WheelContact& contact_;
    std::array<Ray, kSlots> fan_{};
    engine::Nearby near_;
    int size_ = 0;
    engine::Hit last_;
    std::array<engine::Ref<engine::Collider>, kSlots> rayCollider_;

    SurfaceData data_ = SurfaceLibrary::Get(SurfaceType::Default);
    engine::Ref<engine::Collider> asked_;    // the collider whose surface was looked up last
    const ISurface* surface_ = nullptr;      // nullptr: that ground is alike everywhere
    const LayeredGround* layers_ = nullptr;  // the same ground, if it is a LayeredGround
    engine::ObjectRef marker_;               // tells when that ground is destroyed, since torn-off parts can outlive it
    float wetness_ = 0;
};

}  // namespace game
