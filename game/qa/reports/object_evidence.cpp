#include "game/qa/reports/object_evidence.h"

#include <algorithm>
#include <string_view>

#include "engine/core/date_time.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/member.h"
#include "game/qa/remote/members.h"
#include "game/qa/remote/value_json.h"
#include "game/qa/reports/short_text.h"

using namespace engine;

namespace game {
namespace {

// The object in a scene; nullptr: it is an asset.
const SceneObject* Standing(const Object& object) {
    if (const auto* const component = dynamic_cast<const Component*>(&object)) return &component->GetObject();
    return dynamic_cast<const SceneObject*>(&object);
}

Json ListOf(Vec3 v) { return Json::List{v.x, v.y, v.z}; }

std::vector<const Component*> ComponentsOf(const SceneObject& object, const Object& first) {
    const List<Component*> all = object.GetAll<Component>(Where::Here, Inactive::Include);
    std::vector<const Component*> ordered(all.begin(), all.end());
    std::ranges::partition(ordered, [&](const Component* each) { return each == &first; });
    return ordered;
}

// Adds the members that are stored in files.
void AddFields(Json::Map& description, const Object& object, const std::string& prefix) {
    constexpr std::size_t kMost = 96, kLongest = 240;
    Json::Map fields = description["fields"].AsMap() ? *description["fields"].AsMap() : Json::Map();
    EachMember(RecordOf(object), [&](const Member& member) {
        if (!member.IsStored()) return;
        if (fields.Size() >= kMost) return void(description.Set("fieldsTruncated", true));
        try {
            const Json value = JsonOf(member.Get(Target(&object)), Vectors::AsTexts);
            fields.Set(prefix + std::string(member.Name()),
                       FirstLetters(value.AsText() ? *value.AsText() : value.Serialize(), kLongest));
        } catch (const std::exception&) {  // the object is damaged, so some values may be unreadable
        }
    });
    description.Set("fields", std::move(fields));
}

Json ChildrenOf(const Transform& parent, int levels) {
    constexpr std::size_t kMost = 24;
    Json::List all;
    for (const Transform* child : parent.Children() | std::views::take(kMost)) {
        Json::Map one{{"name", child->Name()}, {"active", child->GetObject().ActiveSelf()}};
        if (levels > 1 && !child->Children().empty()) one.Set("children", ChildrenOf(*child, levels - 1));
        all.push_back(std::move(one));
    }
    return all;
}

void AddPlace(Json::Map& description, const SceneObject& object) {
    const Transform& transform = object.GetTransform();
    Json::List ancestors;
    for (const Transform* at = transform.Parent(); at; at = at->Parent())
        ancestors.push_back(Json::Map{{"name", at->Name()}, {"active", at->GetObject().ActiveSelf()}});
    description.Set("path", PathOf(transform))
        .Set("scene", object.InScene().Name())
        .Set("active", object.ActiveInHierarchy())
        .Set("layer", object.Layer())
        .Set("layerName", Layers::Name(object.Layer()))
        .Set("tag", object.Tag())
        .Set("transform", Json::Map{{"worldPos", ListOf(transform.Position())},
                                    {"localPos", ListOf(transform.LocalPosition())},
                                    {"euler", ListOf(transform.EulerAngles())},
                                    {"scale", ListOf(transform.WorldScale())}})
        .Set("ancestors", std::move(ancestors))
        .Set("children", ChildrenOf(transform, 3));
}

}  // namespace

Json::Map ObjectEvidence::Tags(const Object& object) {
    Json::Map tags{{"context.object", object.Name()}, {"context.type", RecordOf(object).ShortName()}};
    if (const SceneObject* const standing = Standing(object))
        tags.Set("context.path", PathOf(standing->GetTransform())).Set("context.scene", standing->InScene().Name());
    return tags;
}

ManagedPendingFile ObjectEvidence::Describe(const Object& object) {
    Json::Map description{{"object", object.Name()},
                          {"type", RecordOf(object).Name()},
                          {"instanceId", object.InstanceId()},
                          {"capturedAtMs", int64_t(DateTime::Now().UnixSeconds() * 1000)}};
    if (const SceneObject* const standing = Standing(object)) {
        AddPlace(description, *standing);
        Json::List components;
        for (const Component* component : ComponentsOf(*standing, object)) {
            const std::string name(RecordOf(*component).ShortName());
            components.push_back(name);
            AddFields(description, *component, name + ".");
        }
        description.Set("components", std::move(components));
    } else {
        AddFields(description, object, "");
    }
    const std::string text = Json(std::move(description)).Serialize();
    const Span bytes = AsBytes(text);
    return {"context_hierarchy", "context.json", "application/json", "", {bytes.begin(), bytes.end()}};
}

std::vector<ManagedPendingFile> ObjectEvidence::Photograph(const Object& object) {
    constexpr int kWidth = 512, kHeight = 384, kViews = 4, kQuality = 70;
    const SceneObject* const standing = Standing(object);
    if (!standing) return {};
    std::optional<Bounds> box;
    for (const Renderer* renderer : standing->GetAll<Renderer>(Where::Below))
        if (!renderer->Enabled()) continue;
        else if (box) box->Include(renderer->WorldBounds());
        else box = renderer->WorldBounds();
    if (!box) return {};

    const float radius = std::max(Length(box->half), 0.25f), away = 2.5f * radius;
    const Temporary picture({.width = kWidth, .height = kHeight, .depthBits = 24});
    SceneObject& stand = SceneObject::Create("SnagwireContextCam");
    auto& camera = stand.Add<Camera>();
    camera.SetEnabled(false);
    camera.SetTarget(&*picture);
    camera.SetClearing(ClearWith::Colour);
    camera.SetBackground({0.09f, 0.09f, 0.11f});
    camera.SetFieldOfView(45);
    camera.SetNear(away / 5);
    camera.SetFar(away + 4 * radius + 10);
    std::vector<ManagedPendingFile> views;
    for (int view = 0; view < kViews; view++) {
        const Quat turn = Quat::Euler({20, float(view) * 90 + 45, 0});
        stand.GetTransform().SetPose(box->centre - turn * Vec3::Forward() * away, turn);
        camera.Draw();
        const DrawInto reading(&*picture);
        views.push_back({"context_shots", "context_angle_" + std::to_string(view) + ".jpg", "image/jpeg", "",
                         WriteJpeg(Graphics::Read({0, 0, kWidth, kHeight}), kQuality)});
    }
    DestroyNow(&stand);
    return views;
}

}  // namespace game
