#include "game/qa/tools/screenshots.h"

#include <fmt/format.h>
#include <filesystem>

#include "engine/assets/files.h"
#include "engine/assets/preferences.h"
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/driving/factory/cameras.h"
#include "game/framework/qa/debug_tool.h"
#include "game/levels/objects/level.h"

using namespace engine;

namespace game {

static Task<> CaptureTo(Path file, int height = 0) {
    const Graphics::InFull full;
    Files::Replace(file, WritePng(co_await Graphics::Capture(height)));
}

// ---- Their places on the testers' board

template <class T> static bool IsThere() { return Find::First<T>() != nullptr; }
template <class T> static void Switch(bool on) {
    T* const there = Find::First<T>();
    if (there && !on) Destroy(&there->GetObject());
    if (there || !on) return;
    SceneObject& object = SceneObject::Create("Pictures");
    object.KeepAcrossLoads();
    object.Add<T>();
}
static void TakeTwiceAsLarge() {
    Switch<ScreenshotApproval>(true);
    Find::First<ScreenshotApproval>()->take = true;
}

static const DebugTool button{"Pictures", "Button for pictures of a place", &IsThere<Screenshot>, &Switch<Screenshot>},
    frames{"Pictures", "Every frame into a folder", &IsThere<Screenshots>, &Switch<Screenshots>},
    large{"Pictures", "The screen, twice as large", &TakeTwiceAsLarge};

// ---- What they do

void Screenshot::OnAwake() { currentShot_ = Preferences::Int("currentShot"); }

void Screenshot::OnGui() {
    if (ui::gui::Button("Save Screenshot")) Shoot();
}

void Screenshot::Shoot() {
    constexpr std::pair<const char*, Size> kSizes[] = {
        {"screenshot_medium", {960, 640}}, {"screenshot_high", {1024, 768}}, {"screenshot_super", {2048, 1536}}};
    Camera* const camera = Generator::Cameras::CurrentRenderCamera();
    const Level* const level = Find::First<Level>();
    if (!camera || !level) return;
    for (const auto& [name, size] : kSizes)
        TakeShot(*camera, size, fmt::format("{}{}---{}.png", name, level->Name(), currentShot_));
    currentShot_++;
}

void Screenshot::TakeShot(Camera& camera, Size size, const Path& file) {
    const Temporary picture({.width = size.width, .height = size.height, .depthBits = 24});
    RenderTexture* const former = camera.Target();
    camera.SetTarget(&*picture);
    camera.Draw();
    camera.SetTarget(former);
    const DrawInto reading(&*picture);
    Files::Replace(std::filesystem::absolute(file), WritePng(Graphics::Read({0, 0, size.width, size.height})));
}

void ScreenshotApproval::OnLateUpdate() {
    if (!std::exchange(take, false)) return;
    const int approvalShot = Preferences::Int("approvalShot");
    CaptureTo(std::filesystem::absolute(fmt::format("screen_{}.png", approvalShot)), 2 * Graphics::Picture().Height())
        .Forget();
    Preferences::Set("approvalShot", approvalShot + 1);
}

void Screenshots::OnStart() {
    Time::SetCaptureRate(frameRate);
    realFolder_ = folder;
    for (int count = 1; std::filesystem::exists(realFolder_); count++) realFolder_ = folder + std::to_string(count);
    std::filesystem::create_directories(realFolder_);
}

void Screenshots::OnUpdate() { CaptureTo(fmt::format("{}/{:04} shot.png", realFolder_, Time::Frame())).Forget(); }

void Screenshots::OnDestroy() { Time::SetCaptureRate(0); }

void Screenshot::Describe(Type<Screenshot>& t) { t.Name("Screenshot").Base<Behaviour>(); }

void ScreenshotApproval::Describe(Type<ScreenshotApproval>& t) {
    t.Name("ScreenshotApproval").Base<Behaviour>();
    t.Field("take", &ScreenshotApproval::take);
}

void Screenshots::Describe(Type<Screenshots>& t) {
    t.Name("Screenshots").Base<Behaviour>();
    t.Field("folder", &Screenshots::folder);
    t.Field("frameRate", &Screenshots::frameRate);
}

}  // namespace game
