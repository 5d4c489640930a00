#include "game/qa/tools/gauges.h"

#include <fmt/format.h>

#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/framework/qa/debug_tool.h"
#include "game/framework/rendering/resource_checker.h"

using namespace engine;

namespace game {
namespace {

void SwitchFrames(bool on) {
    auto* const shown = Find::First<FpsDisplay>();
    if (on == bool(shown)) return;
    if (shown) return Destroy(&shown->GetObject());
    SceneObject& host = SceneObject::Create("FpsDisplay");
    host.KeepAcrossLoads();
    host.Add<FpsDisplay>();
}

void SwitchReport(bool on) {
    auto* const reporter = Find::First<ResourceCheckerReporter>();
    if (on == bool(reporter)) return;
    if (reporter) return Destroy(&reporter->GetObject());
    ResourceCheckerReporter::Create();
}

const DebugTool frames{"Speed and memory", "Frames a second", [] { return bool(Find::First<FpsDisplay>()); }, &SwitchFrames};
const DebugTool resources{
    "Speed and memory", "Report of resources", [] { return bool(Find::First<ResourceCheckerReporter>()); }, &SwitchReport,
    "Whenever you press Escape outside a dialog, lists textures and meshes in two files beside the saved games"};

}  // namespace

void FpsDisplay::OnUpdate() {
    if (Time::UnscaledDelta() > 0) accum_ += 1 / Time::UnscaledDelta(), frames_++;
    timeleft_ -= Time::UnscaledDelta();
    if (timeleft_ > 0 || frames_ == 0) return;
    text_ = fmt::format("FrameRate = {:.2f}", accum_ / float(frames_));
    accum_ = 0, frames_ = 0, timeleft_ = updateInterval;
}

void FpsDisplay::OnGui() { ui::gui::Label({10, 10, 190, 36}, text_, &ui::gui::Skin(ui::gui::Part::Box)); }

void FpsDisplay::Describe(Type<FpsDisplay>& t) {
    t.Name("FpsDisplay").Base<Behaviour>();
    t.Field("updateInterval", &FpsDisplay::updateInterval);
}

}  // namespace game
