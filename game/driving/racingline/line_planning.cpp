#include "game/driving/racingline/line_planning.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace KRBRacingLine {
namespace {

constexpr float CURVATURE_WINDOW = 6, PLAN_CONTROL_SPACING = 8;  // metres
constexpr float TIGHT_TURN_PENALTY = 20;                         // seconds
constexpr float kSearchSteps[] = {4, 2, 1, 0.5f};                // metres

// Offsets are blended from a few control values, which keeps them smooth. One control after the other is moved, for as long
// as that shortens the lap of a point mass.
class Planner {
public:
    Planner(RacingLine& line, const Abilities& can) : can(can) {
        for (const InterpolatedPoint& point : line.InterpolatedPoints()) planned.push_back(RemoveY(point.position));
        const std::vector<float> arc = ArcOf(planned);
        windows = CurvatureWindows(arc);
        controls.resize(std::size_t(std::max(2, RoundToInt(arc.back() / PLAN_CONTROL_SPACING) + 1)));
        for (std::size_t i = 0; i < planned.size(); i++) {
            const float place = arc.back() > 0 ? arc[i] / arc.back() * float(controls.size() - 1) : 0;
            const std::size_t segment = std::min(std::size_t(place), controls.size() - 2);
            const float share = place - float(segment);
            steps.push_back({planned[i], line.Lateral(int(i)), segment, share * share * (3 - 2 * share)});
            for (Control& control : std::span(controls).subspan(segment, 2)) {
                control.low = std::max(control.low, -line.CorridorLeft(int(i)));
                control.high = std::min(control.high, line.CorridorRight(int(i)));
                control.first = std::min(control.first, i);
                control.last = i;
            }
        }
    }

    std::vector<float> Search() {
        Apply(0, steps.size() - 1);
        best = LapTime();
        for (const float step : kSearchSteps)
            for (bool improved = true; std::exchange(improved, false);)
                for (Control& control : controls) improved |= Try(control, step) || Try(control, -step);
        std::vector<float> offsets;
        for (const Step& step : steps) offsets.push_back(OffsetAt(step));
        return offsets;
    }

private:
    struct Control {
        float value = 0, low = -kInfinity, high = kInfinity;
        std::size_t first = SIZE_MAX, last = 0;  // the points that it moves
    };
    struct Step {
        Vec3 base, lateral;
        std::size_t segment;
        float blend;
        float gap = 0, cornerSpeed = 0, tightPenalty = 0, speed = 0;  // gap: from the point before
    };

    float OffsetAt(const Step& step) const {
        return Lerp(controls[step.segment].value, controls[step.segment + 1].value, step.blend);
    }

    bool Try(Control& control, float change) {
        const float before = control.value;
        const float candidate = std::max(std::min(before + change, control.high), control.low);
        if (candidate == before || control.first > control.last) return false;
        control.value = candidate;
        Apply(control.first, control.last);
        if (const float time = LapTime(); time < best - 0.0001f) return best = time, true;
        control.value = before;
        Apply(control.first, control.last);
        return false;
    }

    void Apply(std::size_t from, std::size_t to) {
        for (std::size_t i = from; i <= to; i++) planned[i] = steps[i].base + steps[i].lateral * OffsetAt(steps[i]);
        for (std::size_t i = std::max<std::size_t>(from, 1); i <= std::min(to + 1, steps.size() - 1); i++)
            steps[i].gap = Distance(planned[i - 1], planned[i]);

        std::size_t i = from;
        while (i > 0 && windows[i - 1].ahead >= from) i--;
        for (; i < steps.size() && windows[i].back <= to; i++) {
            const float curvature = Curvature(planned[windows[i].back], planned[i], planned[windows[i].ahead]);
            const float tooTight = std::max(0.f, curvature * can.minTurnRadius - 1);
            steps[i].cornerSpeed = CornerSpeed(curvature, can);
            steps[i].tightPenalty = TIGHT_TURN_PENALTY * tooTight * tooTight;
        }
    }

    // From a standing start.
    float LapTime() {
        const auto after = [](float speed, float rate, float gap) { return std::sqrt(speed * speed + 2 * rate * gap); };
        for (std::size_t i = 1; i < steps.size(); i++)
            steps[i].speed = std::min(steps[i].cornerSpeed, after(steps[i - 1].speed, can.accel, steps[i].gap));
        float time = steps[0].tightPenalty;
        for (std::size_t i = steps.size() - 1; i > 0; i--) {
            steps[i - 1].speed = std::min(steps[i - 1].speed, after(steps[i].speed, can.brakeDecel, steps[i].gap));
            time += steps[i].tightPenalty + steps[i].gap / std::max((steps[i - 1].speed + steps[i].speed) / 2, 0.5f);
        }
        return time;
    }

    const Abilities can;
    std::vector<Vec3> planned;
    std::vector<CurvatureWindow> windows;
    std::vector<Step> steps;
    std::vector<Control> controls;
    float best = 0;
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

}  // namespace KRBRacingLine
