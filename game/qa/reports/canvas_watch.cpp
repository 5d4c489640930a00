#include "game/qa/reports/canvas_watch.h"

#include <set>

#include "engine/core/lifecycle.h"
#include "engine/core/time.h"
#include "engine/scene/scenes.h"
#include "game/framework/qa/snagwire.h"
#include "game/qa/automation/interface.h"

using namespace engine;

namespace game {

static void EmitDwell(const std::string& screen, double since) {
    constexpr int64_t kShortest = 250;  // ms
    const auto dwell = int64_t((Time::Real() - since) * 1000);
    if (dwell < kShortest) return;
    Snagwire::LogDesign(
        "ui.visible",
        {{"canvas", screen}, {"scene", Scenes::Active().Name()}, {"dwellMs", std::to_string(dwell)}, {"kind", "ugui"}});
}

SnagwireCanvasWatch::SnagwireCanvasWatch()
    : scene_(Scenes::ActiveChanged.Add([this](Scene) { FlushAll(); })), focus_(Lifecycle::Focused.Add([this](bool focused) {
          if (!focused) FlushAll();
      })) {}

void SnagwireCanvasWatch::Tick() {
    constexpr double kEvery = 0.25, kSlice = 30;  // seconds; a long stay is told in slices, or a crash would take all of it
    if (Time::Real() < next_) return;
    next_ = Time::Real() + kEvery;
    const std::set<std::string> shown = ScreensShown();
    std::erase_if(since_, [&](const auto& screen) {
        if (shown.contains(screen.first)) return false;
        EmitDwell(screen.first, screen.second);
        return true;
    });
    for (const std::string& screen : shown)
        if (const auto [known, isNew] = since_.try_emplace(screen, Time::Real());
            !isNew && Time::Real() - known->second >= kSlice) {
            EmitDwell(screen, known->second);
            known->second = Time::Real();
        }
}

void SnagwireCanvasWatch::FlushAll() {
    for (const auto& [screen, since] : since_) EmitDwell(screen, since);
    since_.clear();
}

}  // namespace game
