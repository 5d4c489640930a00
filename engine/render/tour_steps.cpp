#include <string>
#include <vector>

#include "engine/core/tour.h"
#include "engine/render/device/card.h"
#include "engine/render/shader_impl.h"
#include "engine/render/warm_up.h"

namespace engine {
namespace {

int compiledBefore = 0;

// lose card [for good]: as when the driver resets it, all that was on it is gone. "for good": it does not come back, and the
// game ends after some seconds.
Task<> LoseCard(std::vector<std::string> words) {
    device::FeignLoss(!words.empty());
    co_await Frames(2);
}

// warm up: as it is done behind loading screens, which no tour without a window waits for.
Task<> WarmUpNow(std::vector<std::string>) {
    co_await WarmUp({}, true);
    compiledBefore = ShaderGlobals::All().compiled;
}

// expect warm: no picture has waited for a shader since then.
Task<> ExpectWarm(std::vector<std::string>) {
    if (const int more = ShaderGlobals::All().compiled - compiledBefore; more > 0)
        throw Error("Pictures waited for " + std::to_string(more) + " shaders, which the log names");
    co_return;
}

const TourStep steps[] = {{"lose card", &LoseCard}, {"warm up", &WarmUpNow}, {"expect warm", &ExpectWarm}};

}  // namespace
}  // namespace engine
