#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/core/maths.h"

namespace engine {
template <class T> class Type;
}

// Failures of a truck that aren't damage to its bodywork.
namespace game {

class DamageController;

enum class TruckFailureId : uint8_t {
    Wheel,  // stage 0: it is loose; 1: it is off
    Suspension,
    LinkRod,
    LockedWheel,
    Engine,
    Driveshaft,
    TireOff,
    TireDeflate,
    AxleOff,
    OilLeak,
    AxleBend,
    Differential,
    BrakeFade,
    SteeringRack,
    ChassisTwist,
};
inline constexpr int kFailureKinds = 15;
void Describe(engine::Type<TruckFailureId>&);

enum class DamageSeverity { Spectacle, Sim };

// Which place has failed and how badly, in one number that peers and replays pass on.
struct TruckFailureParam {
    static constexpr int Pack(int point, int stage) { return int(uint32_t(stage) << 16 | (uint32_t(point) & 0xFFFF)); }
    static constexpr int Point(int param) { return param & 0xFFFF; }
    static constexpr int Stage(int param) { return int(uint32_t(param) >> 16); }
};

struct TruckFailure {
    uint8_t id = 0;  // a TruckFailureId
    int param = 0;
};

// One impact, as all failure modules see it. Loads are shares: 1 means that all of it goes in this direction.
struct TruckImpact {
    float power = 0;
    int wheelIndex = -1;  // the corner; -1: the body
    int layer = 0;        // the layer of the object that was hit
    engine::Vec3 point, velocity, normal, impulse;
    engine::Vec3 pointVelocity;  // relative velocity of the two bodies at the point of contact
    float radialLoad = 0, axialLoad = 0, longitudinalLoad = 0, offAxisLoad = 0;  // the hit along the wheel's own axes
    bool landing = false;
    float steer = 0;    // how far the wheel is turned, 0 to 1
    float lateral = 0;  // m/s, sideways to the truck
    bool axleStrike = false;
    int axleIndex = 0;  // 0 front, 1 back
};

// Watches over one kind of failure, and carries it out. See DamageController.
class ITruckFailureModule {
public:
    virtual ~ITruckFailureModule() = default;

    virtual TruckFailureId Id() const = 0;
    virtual void Initialise(DamageController&) = 0;
    virtual void OnImpact(const TruckImpact&) = 0;
    virtual void ApplyFailure(int param) = 0;  // may be called again and again, even with lower stages than before
    virtual std::vector<int> GetLatchedParams() const = 0;
    virtual void ResetState() = 0;

    virtual void Prewarm() {}                       // loads what the first failure would have to wait for
    virtual void OnWheelRemoved(int /*corner*/) {}  // called when a wheel has just been torn off, for whatever reason
    virtual void ClearWheel(int /*corner*/) {}      // repairs this corner only
};

// Makes one module of each kind, sorted by id. They still have to be initialised.
std::vector<std::unique_ptr<ITruckFailureModule>> MakeFailureModules();

}  // namespace game
