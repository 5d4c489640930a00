#pragma once

#include <string>
#include <string_view>

#include "engine/core/maths.h"
#include "engine/core/path.h"
#include "engine/scene/behaviour.h"

namespace game {

class TruckRoot;
class Wheel;

// For tuning suspension and tyres: while a session runs, it writes down how the truck moves and everything that it hits. A
// "spike" is a wheel load many times as large as at rest, a "bottom" means that the hard core of the tyre carries the truck.
// It takes pictures of both. Files that can't be written are left out silently.
namespace WheelTelemetry {

inline float SpikeLoadFactor = 6;  // times the load at rest
inline bool CaptureScreenshots = true;
inline float ScreenshotInterval = 0.75f;
inline int MaxScreenshots = 40;

void Begin(TruckRoot* truck, std::string_view label);  // nullptr: the player's. Ends a session that runs
void End();
bool Active();
float Now();  // seconds since the session began

engine::Path Folder();
engine::Path DetailReportPath();  // the report of the last session. It is complete when the session has ended

void Sample(Wheel&, engine::Vec3 force, float restingLoad, float hits);
void LogCollision(bool entered, const engine::Collider* own, const engine::Collider* other, float impulse,
                  float relativeSpeed, engine::Vec3 point);

}  // namespace WheelTelemetry

// A component on each body of the recorded truck, which reports its collisions.
class TruckCollisionProbe final : public engine::Behaviour {
public:
    void OnCollisionEnter(const engine::Collision& collision) override { Report(collision, true); }
    void OnCollisionStay(const engine::Collision& collision) override { Report(collision, false); }

    static void Describe(engine::Type<TruckCollisionProbe>&);

private:
    static void Report(const engine::Collision&, bool entered);
};

}  // namespace game
