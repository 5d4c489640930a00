#include "game/driving/wheels/telemetry_rows.h"

#include <fmt/format.h>
#include <algorithm>
#include <cmath>

#include "engine/physics/body.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/ground_rays.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheel_spring.h"

using namespace engine;

namespace game {
namespace {

class Line {
public:
    Line& operator<<(float number) { return Text(Figure(number)); }
    Line& operator<<(Vec3 v) { return *this << v.x << v.y << v.z; }
    Line& Text(std::string_view text) {
        if (!std::exchange(first_, false)) text_ += ',';
        text_ += text;
        return *this;
    }
    Line& Empty(int fields) {
        for (int i = 0; i < fields; i++) Text("");
        return *this;
    }
    std::string End() && { return std::move(text_) + '\n'; }

private:
    std::string text_;
    bool first_ = true;
};

const Wheel* WheelAt(const TruckRoot& truck, WheelPos place) {
    const auto found = std::ranges::find_if(
        truck.allWheels, [&](const Ref<Wheel>& wheel) { return wheel && !wheel->broken && wheel->wheelPos == place; });
    return found == truck.allWheels.end() ? nullptr : found->Get();
}

Vec3 PlaceOf(const Ref<Body>& body) { return body ? body->GetTransform().Position() : Vec3{NAN, NAN, NAN}; }

constexpr WheelPos kPlaces[] = {WheelPos::FRONT_LEFT, WheelPos::FRONT_RIGHT, WheelPos::REAR_LEFT, WheelPos::REAR_RIGHT};

std::string TraceLine(const TruckRoot& truck, float time) {
    Line line;
    line << time << PlaceOf(truck.chassis) << PlaceOf(truck.front) << PlaceOf(truck.back);
    for (const WheelPos place : kPlaces) {
        const Wheel* const wheel = WheelAt(truck, place);
        if (!wheel || !wheel->ModelTransform()) line.Empty(9);
        else
            line << wheel->ModelTransform()->Position() << wheel->contact.centre << Length(wheel->TelemetryWheelVelocity())
                 << wheel->contact.normalForce << wheel->contact.compression;
    }
    return std::move(line).End();
}

std::string ForcesLine(const TruckRoot& truck, float time) {
    Line line;
    line << time << truck.fVelo << truck.throttle << truck.steering;
    Vec3 total;  // along the tread, across it, and on the ground
    for (const WheelPos place : kPlaces) {
        const Wheel* const wheel = WheelAt(truck, place);
        if (!wheel) {
            line.Empty(8);
            continue;
        }
        const WheelContact& felt = wheel->contact;
        line << felt.onGroundDown << felt.normalForce << felt.fx << felt.fy << felt.slipRatio << felt.slipAngle
             << wheel->angularVelocity << felt.compression;
        total += {felt.fx, felt.fy, felt.normalForce};
    }
    return std::move(line << total.z << total.x << total.y).End();
}

std::string DetailsLine(const TruckRoot& truck, const Wheel& wheel, std::string_view session, float time) {
    const WheelContact& felt = wheel.contact;
    Line line;
    line.Text(Quoted(session)) << time;
    line.Text(NameOf(wheel.wheelPos)) << felt.onGroundDown << felt.hits;
    line.Text(Quoted(wheel.ground->RayLayerSummary())).Text(Quoted(wheel.ground->RayColliderSummary()));
    line.Text(Quoted(wheel.ContactDescription()))
        << wheel.TelemetryHitDistance() << felt.hitDownPoint << felt.hitDownNormal << felt.centre
        << wheel.TelemetryWheelVelocity() << wheel.TelemetryNormalVelocity() << felt.normalForce << felt.roadForce
        << felt.compression;
    for (const auto& [name, figure] : SpringReadout::kColumns)
        // Left out because it follows from normalVelocity
        if (figure != &SpringReadout::closing) line << wheel.spring->Readout().*figure;
    line << wheel.AxleGap() << float(wheel.AxleGroundOverlap()) << felt.slipRatio << felt.slipAngle << wheel.angularVelocity
         << truck.throttle << truck.reverse << truck.brake << truck.steering;
    return std::move(line << truck.chassis->Velocity() << truck.chassis->Spin()).End();
}

}  // namespace

void TelemetryRows::Add(const TruckRoot& truck, std::string_view session, float time) {
    if (!truck.isInit || !truck.chassis) return;
    trace += TraceLine(truck, time);
    forces += ForcesLine(truck, time);
    for (const WheelPos place : kPlaces)
        if (const Wheel* const wheel = WheelAt(truck, place)) details += DetailsLine(truck, *wheel, session, time);
}

std::string Figure(float number) {
    if (!std::isfinite(number)) return std::isnan(number) ? "NaN" : number > 0 ? "Infinity" : "-Infinity";
    std::string text = fmt::format("{:.3f}", number);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text == "-0" ? "0" : text;
}

std::string Quoted(std::string_view text) {
    std::string quoted = "\"";
    for (const char letter : text) quoted.append(letter == '"' ? 2 : 1, letter);
    return quoted + '"';
}

}  // namespace game
