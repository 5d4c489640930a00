#include "game/qa/profiler/screen_motion.h"

#include <cstdlib>
#include <vector>

#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "game/qa/profiler/memory_governor.h"

using namespace engine;

namespace game {
namespace {

constexpr int GridH = 18, CellDelta = 12;
constexpr double MovedFraction = 0.01, EverySec = 1;

using Grid = std::vector<uint8_t>;  // the brightness of each cell

struct State {
    Grid before;
    double movedAt = 0;
    Task<> looking;
};
State& state = *new State;  // never destroyed, since a task may still use it when the program ends

Grid Lights(const Image& image) {
    Grid grid;
    for (std::size_t i = 0; i + 3 < image.bytes.size(); i += 4) {
        const auto part = [&](std::size_t channel) { return int(image.bytes[i + channel]); };
        grid.push_back(uint8_t((77 * part(0) + 150 * part(1) + 29 * part(2)) >> 8));
    }
    return grid;
}

bool Moved(const Grid& before, const Grid& now) {
    if (before.size() != now.size()) return true;
    int changed = 0;
    for (std::size_t i = 0; i < now.size(); i++) changed += std::abs(before[i] - now[i]) > CellDelta;
    return changed > MovedFraction * double(now.size());
}

Task<> Look() {
    for (;; co_await RealSeconds(EverySec)) {
        if (SnagwireMemoryGovernor::IsCritical()) continue;
        try {
            Grid now = Lights(co_await Graphics::Capture(GridH));
            if (Moved(state.before, now)) state.movedAt = Time::Real();
            state.before = std::move(now);
        } catch (const std::exception& failure) {
            Log::Warning(std::string("The picture can't be read just now: ") + failure.what());
        }
    }
}

}  // namespace

void SnagwireScreenMotion::Begin() {
    state.before.clear();
    state.movedAt = Time::Real();
    state.looking = Look();
}

void SnagwireScreenMotion::End() {
    state.looking.Stop();
    state.before.clear();
}

int64_t SnagwireScreenMotion::StaticMs() {
    return state.looking.Done() || state.before.empty() ? -1 : int64_t((Time::Real() - state.movedAt) * 1000);
}

}  // namespace game
