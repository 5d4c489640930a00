#include "game/qa/tools/test_behaviours.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/core/log.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

void TestTruckLoad::OnStart() { Database::Open(); }

void TestTruckLoad::OnUpdate() {
    constexpr int kTrucks = 16;
    if (Input::Released(Key::Space)) {
        sel_ = sel_ % kTrucks + 1;
        Generator::Trucks::ClearAll();
        if (const TruckAsset* truck = Database::Truck(sel_)) Generator::Trucks::Create("truck", *truck, {1, 1, 1}, {});
    }
    if (Input::Released(Key::U)) Generator::UI::CreateImmediate("ui_button_drive", "ui_button_drive", "ui_button_drive");
}

void TestMaterials::Show(std::size_t index) {
    if (materials.empty()) return;
    value_ = index % materials.size();
    Get<Renderer>()->SetSharedMaterial(materials[value_].Get());
}

void TestMaterials::OnUpdate() {
    if (Input::Pressed(Key::MouseLeft)) Show(value_ + 1);
}

void TestMaterials::OnGui() {
    ui::gui::Look large = ui::gui::Skin(ui::gui::Part::Label);
    large.size = 32;
    ui::gui::Space(100);
    if (const Material* shown = Get<Renderer>()->SharedMaterial()) ui::gui::Label(shown->Name(), {.look = &large});
}

void ResizePlane::OnStart() {
    constexpr float kOverlap = 1.01f;
    if (const SceneObject* named = findCamFromName ? Find::ByName(camName) : nullptr) cam = named->Get<Camera>();
    if (!cam) return;
    const RectInt screen = cam->PixelPart();
    const Vec3 low = cam->FromScreen({}), high = cam->FromScreen({float(screen.width), float(screen.height), 0});
    Transform& plane = GetTransform();
    plane.SetLocalScale({1, 1, 1});
    plane.SetPosition({(low.x + high.x) / 2, (low.y + high.y) / 2, plane.Position().z});
    const Vec3 size = 2 * Get<Renderer>()->WorldBounds().half;
    plane.SetLocalScale({(high.x - low.x) / size.x * (ratio == 0 ? 1 : ratio) * kOverlap, 1, (high.y - low.y) / size.y});
}

static void LogList(std::string_view title, std::string_view lines) {
    Log::Info(fmt::format("{} LIST \n--------------------------\n{}", title, lines));
}

void ResourceAnalyser::ListObjects(const TypeRecord& type) {
    std::string lines;
    for (const Object* object : Object::All())
        if (RecordOf(*object).Is(type)) lines += object->Name() + "\n";
    LogList(type.ShortName(), lines);
}

void ResourceAnalyser::ListObjects() {
    using Count = std::pair<const TypeRecord*, int>;
    std::vector<Count> counts;
    for (const Object* object : Object::All()) {
        const auto known = std::ranges::find(counts, &RecordOf(*object), &Count::first);
        (known == counts.end() ? counts.emplace_back(&RecordOf(*object), 0) : *known).second++;
    }
    std::string lines;
    for (const auto& [type, count] : counts) lines += fmt::format("{} \t {}\n", count, type->ShortName());
    LogList("ALL", lines);
}

void TestTruckLoad::Describe(Type<TestTruckLoad>& t) { t.Name("TestTruckLoad").Base<Behaviour>(); }

void TestMaterials::Describe(Type<TestMaterials>& t) {
    t.Name("TestMaterials").Base<Behaviour>();
    t.Field("materials", &TestMaterials::materials);
}

void ResizePlane::Describe(Type<ResizePlane>& t) {
    t.Name("ResizePlane").Base<Behaviour>();
    t.Field("cam", &ResizePlane::cam);
    t.Field("findCamFromName", &ResizePlane::findCamFromName);
    t.Field("camName", &ResizePlane::camName);
    t.Field("ratio", &ResizePlane::ratio);
}

}  // namespace game
