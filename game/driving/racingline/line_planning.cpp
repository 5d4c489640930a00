#include "game/driving/racingline/line_planning.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace game {
namespace {

constexpr float CURVATURE_WINDOW = 6, PLAN_CONTROL_SPACING = 8;  // metres
constexpr float TIGHT_TURN_PENALTY = 20;                         // seconds
constexpr float kSearchSteps[] = {4, 2, 1, 0.5f};                // metres

// Offsets are blended from a few control values, which keeps them smooth. One control after the other is moved, for as long
// as that shortens the lap of a point mass.
class Planner {
public:
    Planner(RacingLine& line, const Abilities& can) : can_(can) {
        for (const InterpolatedPoint& point : line.InterpolatedPoints()) planned_.push_back(RemoveY(point.position));
        const std::vector<float> arc = ArcOf(planned_);
        windows_ = CurvatureWindows(arc);
        controls_.resize(std::size_t(std::max(2, RoundToInt(arc.back() / PLAN_CONTROL_SPACING) + 1)));
        for (std::size_t i = 0; i < planned_.size(); i++) {
            const float place = arc.back() > 0 ? arc[i] / arc.back() * float(controls_.size() - 1) : 0;
            const std::size_t segment = std::min(std::size_t(place), controls_.size() - 2);
            const float share = place - float(segment);
            steps_.push_back({planned_[i], line.Lateral(int(i)), segment, share * share * (3 - 2 * share)});
            for (Control& control : std::span(controls_).subspan(segment, 2)) {
                control.low = std::max(control.low, -line.CorridorLeft(int(i)));
                control.high = std::min(control.high, line.CorridorRight(int(i)));
                control.first = std::min(control.first, i);
                control.last = i;
            }
        }
    }

    std::vector<float> Search() {
        Apply(0, steps_.size() - 1);
        best_ = LapTime();
        for (const float step : kSearchSteps)
            for (bool improved = true; std::exchange(improved, false);)
                for (Control& control : controls_) improved |= Try(control, step) || Try(control, -step);
        std::vector<float> offsets;
        for (const Step& step : steps_) offsets.push_back(OffsetAt(step));
        return offsets;
    }

private:
    struct Control {
        float value = 0, low = -kInfinity, high = kInfinity;
        std::size_t first = SIZE_MAX, last = 0;  // the first and last points that this value moves
    };
    struct Step {
        Vec3 base, lateral;
        std::size_t segment;
        float blend;
        float gap = 0, cornerSpeed = 0, tightPenalty = 0, speed = 0;  // gap: metres from the point before
    };

    float OffsetAt(const Step& step) const {
        return Lerp(controls_[step.segment].value, controls_[step.segment + 1].value, step.blend);
    }

    bool Try(Control& control, float change) {
        const float before = control.value;
        const float candidate = std::max(std::min(before + change, control.high), control.low);
        if (candidate == before || control.first > control.last) return false;
        control.value = candidate;
        Apply(control.first, control.last);
        if (const float time = LapTime(); time < best_ - 0.0001f) return best_ = time, true;
        control.value = before;
        Apply(control.first, control.last);
        return false;
    }

    void Apply(std::size_t from, std::size_t to) {
        for (std::size_t i = from; i <= to; i++) planned_[i] = steps_[i].base + steps_[i].lateral * OffsetAt(steps_[i]);
        for (std::size_t i = std::max<std::size_t>(from, 1); i <= std::min(to + 1, steps_.size() - 1); i++)
            steps_[i].gap = Distance(planned_[i - 1], planned_[i]);

        std::size_t i = from;
        while (i > 0 && windows_[i - 1].ahead >= from) i--;
        for (; i < steps_.size() && windows_[i].back <= to; i++) {
            const float curvature = Curvature(planned_[windows_[i].back], planned_[i], planned_[windows_[i].ahead]);
            const float tooTight = std::max(0.f, curvature * can_.minTurnRadius - 1);
            steps_[i].cornerSpeed = CornerSpeed(curvature, can_);
            steps_[i].tightPenalty = TIGHT_TURN_PENALTY * tooTight * tooTight;
        }
    }

    // The time of a lap from a standing start.
    float LapTime() {
        const auto after = [](float speed, float rate, float gap) { return std::sqrt(speed * speed + 2 * rate * gap); };
        for (std::size_t i = 1; i < steps_.size(); i++)
            steps_[i].speed = std::min(steps_[i].cornerSpeed, after(steps_[i - 1].speed, can_.accel, steps_[i].gap));
        float time = steps_[0].tightPenalty;
        for (std::size_t i = steps_.size() - 1; i > 0; i--) {
            steps_[i - 1].speed = std::min(steps_[i - 1].speed, after(steps_[i].speed, can_.brakeDecel, steps_[i].gap));
            time += steps_[i].tightPenalty + steps_[i].gap / std::max((steps_[i - 1].speed + steps_[i].speed) / 2, 0.5f);
        }
        return time;
    }

    const Abilities can_;
    std::vector<Vec3> planned_;
    std::vector<CurvatureWindow> windows_;
    std::vector<Step> steps_;
    std::vector<Control> controls_;
    float best_ = 0;
};

}  // namespace

std::vector<float> PlanOffsets(RacingLine& line, const Abilities& can) {
    const std::size_t count = line.InterpolatedPoints().size();
    return count > 2 && line.HasTrackWidth() ? Planner(line, can).Search() : std::vector<float>(count);
}

std::vector<float> ArcOf(std::span<const Vec3> points) {
    std::vector<float> arc{0};
    for (std::size_t i = 1; i < points.size(); i++) arc.push_back(arc.back() + Distance(points[i - 1], points[i]));
    return arc;
}

std::vector<CurvatureWindow> CurvatureWindows(std::span<const float> arc) {
    std::vector<CurvatureWindow> windows;
    CurvatureWindow window{0, 0};
    for (const float here : arc) {
        while (window.back + 1 < arc.size() && here - arc[window.back + 1] >= CURVATURE_WINDOW) window.back++;
        while (window.ahead + 1 < arc.size() && arc[window.ahead] - here < CURVATURE_WINDOW) window.ahead++;
        windows.push_back(window);
    }
    return windows;
}

float Curvature(Vec3 a, Vec3 b, Vec3 c) {
    const float twiceArea = std::abs(Cross(b - a, c - a).y),
                sides = FlatDistance(a, c) * FlatDistance(a, b) * FlatDistance(b, c);
    return twiceArea < 1e-5f || sides < 1e-5f ? 0 : 2 * twiceArea / sides;
}

float CornerSpeed(float curvature, const Abilities& can) {
    return curvature > 0 ? std::min(can.topSpeed, std::sqrt(can.lateralGrip / curvature)) : can.topSpeed;
}

}  // namespace game
