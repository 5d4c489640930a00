#include "game/qa/reports/hierarchy_attachment.h"

#include <fmt/format.h>

#include "engine/core/date_time.h"
#include "engine/input/screen.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/io/json.h"
#include "game/qa/automation/interface.h"
#include "game/qa/profiler/memory_governor.h"

using namespace engine;

namespace game {
namespace {

struct Depth {
    int nodes, children, levels;
    bool places;
};
constexpr Depth kFull{20'000, 1 << 30, HierarchyAttachment::kAllLevels, true}, kLean{1500, 32, 6, false};

// The matrix from the world to the picture, row by row.
std::string MatrixOf(const Camera& camera) {
    const Mat4 matrix = camera.Projection() * camera.View();
    std::string text;
    for (int i = 0; i < 16; i++) text += fmt::format("{}{}", i ? "," : "", matrix.m[i % 4 * 4 + i / 4]);
    return "[" + text + "]";
}

// Writes the JSON itself, which is faster: an arena has thousands of objects, and this runs between two frames.
void Append(std::string& text, const SceneObject& object, const Depth& most, int level, int& left) {
    left--;
    const Transform& transform = object.GetTransform();
    text += fmt::format(R"({{"id":{},"name":{})", object.InstanceId(), Json(object.Name()).Serialize());
    if (!object.ActiveSelf()) text += R"(,"active":false)";
    text += R"(,"components":[)";
    const List<Component*> components = object.GetAll<Component>(Where::Here, Inactive::Include);
    for (std::size_t i = 0; i < components.size(); i++)
        text += fmt::format("{}\"{}\"", i ? "," : "", RecordOf(*components[i]).ShortName());
    text += fmt::format(R"(],"layer":{},"tag":{})", object.Layer(), Json(object.Tag()).Serialize());
    if (most.places) {
        const Vec3 at = transform.LocalPosition();
        text += fmt::format(R"(,"pos":[{:.3f},{:.3f},{:.3f}])", at.x, at.y, at.z);
        if (const auto* const renderer = object.Get<Renderer>(); renderer && renderer->IsVisible()) {
            const auto [centre, half] = renderer->WorldBounds();
            text += fmt::format(R"(,"worldBounds":[{:.3f},{:.3f},{:.3f},{:.3f},{:.3f},{:.3f}])", centre.x, centre.y,
                                centre.z, half.x, half.y, half.z);
        }
    }
    if (const int count = int(transform.Children().size()); count > 0) {
        text += R"(,"children":[)";
        int written = 0;
        for (; written < count && level < most.levels && written < most.children && left > 0; written++) {
            if (written) text += ',';
            Append(text, transform.Children()[std::size_t(written)]->GetObject(), most, level + 1, left);
        }
        text += ']';
        if (written < count) text += fmt::format(R"(,"truncated":{})", count - written);
    }
    text += '}';
}

Bytes Write(const Depth& most) {
    int left = most.nodes;
    std::string text = fmt::format(R"({{"mode":"{}","capturedAtMs":{},"scenes":[)", most.places ? "full" : "lean",
                                   int64_t(DateTime::Now().UnixSeconds() * 1000));
    bool first = true;
    for (const Scene scene : Scenes::All()) {
        if (!scene.IsLoaded()) continue;
        text += fmt::format(R"({}{{"name":{},"path":{},"roots":[)", std::exchange(first, false) ? "" : ",",
                            Json(scene.Name()).Serialize(), Json(scene.Path()).Serialize());
        bool firstRoot = true;
        for (const SceneObject* root : scene.Roots()) {
            if (left <= 0) break;
            if (!std::exchange(firstRoot, false)) text += ',';
            Append(text, *root, most, 0, left);
        }
        text += "]}";
    }
    text += "]";
    if (most.places) {
        text += fmt::format(R"(,"screenWidth":{},"screenHeight":{})", Screen::Width(), Screen::Height());
        if (const Camera* const camera = Camera::Main()) text += ",\"cameraMatrix\":" + MatrixOf(*camera);
        text += ",\"interface\":" + Json(InterfaceOnScreen()).Serialize();
    }
    text += "}";
    const Span bytes = AsBytes(text);
    return {bytes.begin(), bytes.end()};
}

}  // namespace

Bytes HierarchyAttachment::CaptureLean() { return Write(kLean); }

ManagedPendingFile HierarchyAttachment::Capture(bool asked, int levels) {
    Depth most = SnagwireMemoryGovernor::IsElevated() ? kLean : kFull;
    most.levels = std::min(most.levels, levels);
    return {"hierarchy", "hierarchy.json", "application/json", asked ? "hierarchy" : "", Write(most)};
}

}  // namespace game
