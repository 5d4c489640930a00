// profile 10: watches the events of all behaviours for so many seconds, and tells the dearest in the log.
#include <cstdlib>

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "game/framework/io/json.h"
#include "game/qa/profiler/method_profiler.h"

using namespace engine;

namespace game {
namespace {

Task<> Profile(std::vector<std::string> words) {
    constexpr std::size_t kTold = 25;
    if (words.size() != 1) throw ArgumentError("Say how many seconds");
    SnagwireMethodProfiler::SetCollecting(true);
    co_await RealSeconds(std::atof(words[0].c_str()));
    const Json::Map snapshot = Json::ParseObject(SnagwireMethodProfiler::SnapshotJson(true));
    SnagwireMethodProfiler::SetCollecting(false);

    const double frames = std::max(snapshot.GetInt("frames"), 1);
    std::string table =
        fmt::format("{} frames. ms a frame, with what it calls and alone; memory taken, times a frame:", frames);
    const Json::List& methods = *snapshot["methods"].AsList();
    for (std::size_t i = 0; i < std::min(methods.size(), kTold); i++) {
        const Json::Map& method = *methods[i].AsMap();
        table += fmt::format("\n{:8.3f} {:8.3f} {:7.1f}  {}.{} ({} calls) {}", *method["totalMs"].AsNumber() / frames,
                             *method["selfMs"].AsNumber() / frames, *method["allocations"].AsNumber() / frames,
                             method.GetString("method"), method.GetString("name"), method.GetInt("count"),
                             method.GetString("src"));
    }
    Log::Info(table);
}

const TourStep profile{"profile", &Profile};

}  // namespace
}  // namespace game
