#pragma once

#include <string>
#include <string_view>

#include "engine/core/maths.h"
#include "engine/core/path.h"
#include "engine/scene/behaviour.h"

namespace game {

class TruckRoot;
class Wheel;

// For tuning suspension and tyres: while a session runs, writes down how the truck moves and all that it hits. Events are a
// "spike", when a wheel's load is many times as large as at rest, and a "bottom", when its hard core carries. It takes pictures
// of them. What cannot be written is left out without a word.
namespace WheelTelemetry {

inline float SpikeLoadFactor = 6;  // times the load at rest
inline bool CaptureScreenshots = true;
inline float ScreenshotInterval = 0.75f;
inline int MaxScreenshots = 40;

void Begin(TruckRoot* truck, std::string_view label);  // nullptr: the player's. Ends a session that runs
void End();
bool Active();
float Now();  // seconds of the session

engine::Path Folder();
engine::Path DetailReportPath();  // of the last session; all there at its end

void Sample(Wheel&, engine::Vec3 force, float restingLoad, float hits);
void LogCollision(bool entered, const engine::Collider* own, const engine::Collider* other, float impulse,
                  float relativeSpeed, engine::Vec3 point);

}  // namespace WheelTelemetry

// On each body of the recorded truck.
class TruckCollisionProbe final : public engine::Behaviour {
public:
    void OnCollisionEnter(const engine::Collision& collision) override { Report(collision, true); }
    void OnCollisionStay(const engine::Collision& collision) override { Report(collision, false); }

    static void Describe(engine::Type<TruckCollisionProbe>&);

private:
    static void Report(const engine::Collision&, bool entered);
};

}  // namespace game
