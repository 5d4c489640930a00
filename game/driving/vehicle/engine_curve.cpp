// The engine's power and torque at each speed.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <span>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "game/driving/vehicle/drivetrain.h"

using namespace engine;

namespace game {

static constexpr float kRpmToSpeed = 0.10471976f, kKilowattsToHorses = 1.359f, kHorsesToKilowatts = 0.7358f;

float Drivetrain::CalcEngineTorqueInt(float factor, float rpm) const {
    const float rated = maxPowerRPM * kRpmToSpeed, speed = rpm * kRpmToSpeed;
    const float flat = maxPower * kHorsesToKilowatts / rated;
    const bool petrol = engine == Engine::Petrol;
    const float a = petrol ? flat : 0.87f * flat, b = (petrol ? flat : 1.13f * flat) / rated;
    float torque = a + b * speed - flat / (rated * rated) * speed * speed;
    if (rpm > maxPowerRPM && !revLimiter) torque = std::max(torque * (1 - 0.001f * (rpm - maxPowerRPM)), 0.f);
    return torque * 1000 * factor;
}

float Drivetrain::CalcEngineFrictionTorque(float factor, float rpm) const {
    return maxPowerEngineTorque_ * factor * engineFrictionFactor * (0.9f * rpm / maxRPM + 0.1f);
}

float Drivetrain::CalcEnginePower(float rpm, bool total, float factor) const {
    const float given = CalcEngineTorqueInt(factor, rpm) - (total ? CalcEngineFrictionTorque(factor, rpm) : 0);
    return kKilowattsToHorses * kRpmToSpeed * rpm * given / 1000;
}

void Drivetrain::CalcengineMaxTorque() {
    const auto net = [&](float at) { return CalcEngineTorqueInt(1, at) - CalcEngineFrictionTorque(1, at); };
    float before = net(minRPM);
    for (float at = minRPM; at < maxRPM; at++) {
        const float next = net(at + 1);
        if (next > before) maxTorqueRPM = at + 1, maxTorqueNet = next;
        before = next;
    }
    maxTorque = CalcEngineTorqueInt(1, maxTorqueRPM);
}

void Drivetrain::CalcEnginePowerMax() {
    float best = maxPowerRPM;  // kept aside until the end, since the curve itself depends on maxPowerRPM
    for (float at = minRPM; at < maxRPM; at++) {
        const float next = CalcEnginePower(at + 1, true, 1);
        if (next > CalcEnginePower(at, true, 1)) best = at + 1, maxPowerNet = next;
    }
    maxPowerRPM = best;
}

// The least throttle that keeps the engine running.
void Drivetrain::CalcIdleThrottle() {
    const float needed = CalcEngineFrictionTorque(powerMultiplier, minRPM),
                given = CalcEngineTorqueInt(powerMultiplier, minRPM);
    idlethrottle = given > 0 ? std::min(std::ceil(needed / given * 10000) / 10000, 1.f) : 1;
    idlethrottleMinRPMDown_ = idlethrottle;
}

// ---- Other curves

static std::optional<Vec2> ReadPoint(std::string_view text) {
    Vec2 point;
    const char* end = text.data() + text.size();
    const auto [comma, bad] = std::from_chars(text.data(), end, point.x);
    if (bad != std::errc() || comma == end || *comma != ',') return {};
    if (std::from_chars(comma + 1, end, point.y).ec != std::errc()) return {};
    return point;
}

bool Drivetrain::LoadTorque(std::string_view text) {
    if (!text.contains("[engine]")) return false;
    std::vector<Vec2> curve;
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (!line.contains("torque-curve")) continue;
        const size_t equals = line.find('=');
        if (equals == line.npos) return false;
        const auto point = ReadPoint(line.substr(equals + 1));
        if (!point) return false;
        curve.push_back(*point);
    }
    const auto last = std::find_if(curve.rbegin(), curve.rend(), [](Vec2 point) { return point.y > 0; });
    if (last == curve.rend()) return false;
    maxRPM = last->x;
    torqueRPMValues_ = std::move(curve);
    return true;
}

bool Drivetrain::LoadTorque() {
    std::string file = std::string(Name()) + ".ini";
    std::ranges::replace(file, ' ', '_');
    Log::Info("Loader Script started " + file);
    const auto bytes = Assets::Read(file);
    if (bytes && LoadTorque(AsText(*bytes))) return true;
    Log::Warning("Config file not found or wrong!", this);
    return false;
}

// Interpolated between the curve's points, and 0 outside them.
static float Along(std::span<const Vec2> curve, float rpm) {
    const auto next = std::ranges::find_if(curve, [&](Vec2 point) { return point.x > rpm; });
    if (next == curve.begin() || next == curve.end()) return 0;
    const Vec2 before = next[-1];
    return Lerp(before.y, next->y, (rpm - before.x) / (next->x - before.x));
}

float Drivetrain::CalcEngineTorqueExt(float factor, float rpm) const { return factor * Along(torqueRPMValues_, rpm); }

float Drivetrain::CalcEngineTorque_oo(float factor, float rpm) const {
    static constexpr Vec2 kShares[] = {{400, 0.45f}, {1500, 0.8f}, {4000, 1},     {5500, 1},
                                       {7000, 0.9f}, {8000, 0.9f}, {9000, 0.75f}, {10000, 0.1f}};
    return maxTorque * factor * Along(kShares, rpm);
}

}  // namespace game
