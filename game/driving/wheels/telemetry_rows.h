#pragma once

#include <string>
#include <string_view>

namespace game {

class TruckRoot;

// How a truck and its wheels moved and what they felt: a line for each physics step, and in `details` one for each wheel.
// Metres, m/s, newtons, rad/s; angles in degrees. Fields of a wheel that is off are empty.
struct TelemetryRows {
    std::string trace, forces, details;

    void Add(const TruckRoot&, std::string_view session, float time);

    static constexpr std::string_view kTraceHeader =
        "t,chassisX,chassisY,chassisZ,frontX,frontY,frontZ,backX,backY,backZ,"
        "FLhubX,FLhubY,FLhubZ,FLringX,FLringY,FLringZ,FLspeed,FLload,FLdefl,"
        "FRhubX,FRhubY,FRhubZ,FRringX,FRringY,FRringZ,FRspeed,FRload,FRdefl,"
        "RLhubX,RLhubY,RLhubZ,RLringX,RLringY,RLringZ,RLspeed,RLload,RLdefl,"
        "RRhubX,RRhubY,RRhubZ,RRringX,RRringY,RRringZ,RRspeed,RRload,RRdefl";
    static constexpr std::string_view kForcesHeader =
        "t,speed,throttle,steer,FLdown,FLfz,FLfx,FLfy,FLslipRatio,FLslipAngle,FLomega,FLdefl,"
        "FRdown,FRfz,FRfx,FRfy,FRslipRatio,FRslipAngle,FRomega,FRdefl,"
        "RLdown,RLfz,RLfx,RLfy,RLslipRatio,RLslipAngle,RLomega,RLdefl,"
        "RRdown,RRfz,RRfx,RRfy,RRslipRatio,RRslipAngle,RRomega,RRdefl,totalFz,totalFx,totalFy";
    static constexpr std::string_view kDetailsHeader =
        "session,t,wheel,grounded,rayHits,rayLayers,rayColliders,contact,hitDistance,contactX,contactY,contactZ,"
        "normalX,normalY,normalZ,centerX,centerY,centerZ,wheelVx,wheelVy,wheelVz,normalVelocity,normalForce,"
        "roadFx,roadFy,roadFz,deflection,travel,overrun,strokePeak,spring,damper,preload,bounce,rim,hysteresis,slap,"
        "axleGap,axleOverlap,slipRatio,slipAngle,omega,throttle,reverse,brake,steer,"
        "chassisVx,chassisVy,chassisVz,chassisWx,chassisWy,chassisWz";
};

// Text for telemetry files: numbers with at most three decimals, texts in quotes.
std::string Figure(float);
std::string Quoted(std::string_view);

}  // namespace game
