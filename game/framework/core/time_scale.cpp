#include "game/framework/core/time_scale.h"

#include <fmt/format.h>

#include <mutex>
#include <vector>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "game/framework/qa/test_reset.h"

using namespace engine;

namespace game::Timescale {
namespace {

struct Request {
    int number;
    float scale;
};
std::mutex mutex;
std::vector<Request> sources;  // the oldest first
int lastNumber = 0;
bool changed = false;
float normal = 1, atStart = 1;

float Wanted() {
    const std::lock_guard lock(mutex);
    changed = false;
    return sources.empty() ? normal : sources.back().scale;
}

void Tell(float scale) {
    try {
        OnTimescaleChange.Raise(scale);
    } catch (...) {  // a listener that fails must not hold up time
        Log::Exception(std::current_exception());
    }
}

Task<> Apply() {
    for (float expected = normal;;) {
        co_await At(Stage::Late);
        if (!changed) {
            if (Time::Scale() == expected) continue;
            Log::Warning(
                fmt::format("An external source has set timescale to {} when it should be {}.", Time::Scale(), expected));
        }
        const float wanted = Wanted();
        if (std::exchange(expected, wanted) != wanted) Tell(wanted);
        Time::SetScale(wanted);
    }
}

const StartupHook begin{Startup::AfterFirstScene, [] {
                            normal = atStart = float(Time::Scale());
                            Apply().Forget();
                        }};
const SnagwireTestResetAttribute reset{"Timescale.Normal", [] { SetNormal(atStart); }};

}  // namespace

TimescaleSource Set(float timescale) {
    const std::lock_guard lock(mutex);
    TimescaleSource source;
    source.number_ = ++lastNumber;
    sources.push_back({source.number_, timescale});
    changed = true;
    return source;
}

float Normal() { return normal; }

void SetNormal(float timescale) {
    const std::lock_guard lock(mutex);
    normal = timescale;
    changed = true;
}

void TimescaleSource::Cancel() {
    if (!number_) return;
    const std::lock_guard lock(mutex);
    std::erase_if(sources, [&](const Request& request) { return request.number == number_; });
    number_ = 0;
    changed = true;
}

}  // namespace game::Timescale
