// What stands in the scenes:
//     GET  /scenes                                    /hierarchy                    /children?id=12      /gameobject?instanceid=12
//     POST /gameobject?instanceid=12 {"active":false} /hierarchy/delete?instanceid=12
//     POST /gameobject/add-component?instanceid=12&type=Light                       /gameobject/remove-component?componentid=13
//     POST /test/reload-scene?name=start              in place of all open ones; the answer comes when it is there
#include <fmt/format.h>

#include <algorithm>

#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/qa/automation/interface.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

const Json kOk = Json::Map{{"ok", true}};

SceneObject& Meant(const RemoteRequest& request) {
    Object* const found = FindObject(request.Int("instanceId"));
    if (const auto* const component = dynamic_cast<Component*>(found)) return component->GetObject();
    return ObjectAs<SceneObject>(found->InstanceId());
}

Json::List ComponentsOf(const SceneObject& object) {
    Json::List names;
    for (const Component* component : object.GetAll<Component>(Where::Here, Inactive::Include))
        names.push_back(RecordOf(*component).ShortName());
    return names;
}

Json NodeOf(SceneObject& object) {
    const Vec3 at = object.GetTransform().LocalPosition();
    Json::List children;
    for (const Transform* child : object.GetTransform().Children()) children.push_back(NodeOf(child->GetObject()));
    Json::Map node{{"recid", object.InstanceId()},
                   {"name", object.Name()},
                   {"active", object.ActiveSelf()},
                   {"layer", object.Layer()},
                   {"tag", object.Tag()},
                   {"components", ComponentsOf(object)},
                   {"position", Json::Map{{"x", at.x}, {"y", at.y}, {"z", at.z}}},
                   {"children", std::move(children)}};
    AddElementInfo(node, object);
    return node;
}

// Root objects that are kept across loads, and so belong to no scene in the list.
List<SceneObject*> KeptRoots() {
    SceneObject& probe = SceneObject::Create("__snagwire_temp__");
    probe.KeepAcrossLoads();
    const Scene kept = probe.InScene();
    DestroyNow(&probe);
    return kept.Valid() ? kept.Roots() : List<SceneObject*>();
}

Json GetHierarchy(const RemoteRequest&) {
    Json::List roots;
    for (const Scene scene : Scenes::All())
        if (scene.IsLoaded())
            for (SceneObject* root : scene.Roots()) roots.push_back(NodeOf(*root));
    for (SceneObject* root : KeptRoots())
        if (root->Hidden() == HideFlags::None) roots.push_back(NodeOf(*root));
    roots.push_back(Json::Map{{"name", "Interface"}, {"active", true}, {"children", InterfaceOnScreen()}});
    return roots;
}

Json GetScenes(const RemoteRequest&) {
    Json::List all;
    for (const Scene scene : Scenes::All())
        all.push_back(Json::Map{{"name", scene.Name()},
                                {"path", scene.Path()},
                                {"isLoaded", scene.IsLoaded()},
                                {"rootCount", int(scene.Roots().size())}});
    return all;
}

// Ids below 0 mean the roots of a scene: -1 of the first one, and so on. After the last scene come objects that are kept
// across loads.
List<SceneObject*> ChildrenOf(int id) {
    List<SceneObject*> children;
    if (id < 0) {
        const List<Scene> scenes = Scenes::All();
        return std::size_t(-id) <= scenes.size() ? scenes[std::size_t(-id - 1)].Roots() : KeptRoots();
    }
    for (const Transform* child : ObjectAs<SceneObject>(id).GetTransform().Children())
        children.push_back(&child->GetObject());
    return children;
}

Json GetChildren(const RemoteRequest& request) {
    Json::List all;
    const int id = request.Has("id") ? request.Int("id", 0) : -1;  // 0 is no valid id, so it has no children
    for (const SceneObject* child : id ? ChildrenOf(id) : List<SceneObject*>())
        all.push_back(Json::Map{{"id", child->InstanceId()},
                                {"name", child->Name()},
                                {"hasChildren", !child->GetTransform().Children().empty()},
                                {"components", ComponentsOf(*child)}});
    return all;
}

Json GetSceneObject(const RemoteRequest& request) {
    const SceneObject& object = Meant(request);
    return Json::Map{{"instanceId", object.InstanceId()},
                     {"name", object.Name()},
                     {"active", object.ActiveSelf()},
                     {"activeInHierarchy", object.ActiveInHierarchy()},
                     {"isStatic", false},  // this engine has no objects that can't move
                     {"tag", object.Tag()},
                     {"layer", object.Layer()},
                     {"layerName", Layers::Name(object.Layer())},
                     {"scene", object.InScene().Name()}};
}

Json ApplySceneObject(const RemoteRequest& request) {
    SceneObject& object = Meant(request);
    if (request.Has("name")) object.SetName(request.Text("name"));
    if (request.Has("active")) object.SetActive(request.Flag("active"));
    if (request.Has("tag")) object.SetTag(request.Text("tag"));
    if (request.Has("layer")) object.SetLayer(std::clamp(request.Int("layer"), 0, 31));
    return kOk;
}

Json DeleteSceneObject(const RemoteRequest& request) {
    Destroy(&Meant(request));
    return kOk;
}

Json AttachComponent(const RemoteRequest& request) {
    const Component& added = Meant(request).Add(TypeNamed(request.Text("type")));
    return Json::Map{{"ok", true}, {"componentId", added.InstanceId()}, {"name", RecordOf(added).ShortName()}};
}

Json RemoveComponent(const RemoteRequest& request) {
    Component& component = ObjectAs<Component>(request.Int("componentId"));
    if (&component == &component.GetTransform()) throw ArgumentError("An object keeps its transform");
    Destroy(&component);
    return kOk;
}

Task<RemoteReply> ReloadScene(RemoteRequest request) {
    const std::string name = request.Text("name");
    if (name.empty()) throw ArgumentError("Scene name required");
    const Scene scene = co_await Scenes::Load(name, LoadMode::Replace);
    if (!scene.Valid()) throw Error("There is no scene named " + name);
    co_return kOk;
}

const RemoteRoute reload{"POST /test/reload-scene", &ReloadScene};
const RemoteRoute hierarchy{"GET /hierarchy", &GetHierarchy}, scenes{"GET /scenes", &GetScenes},
    children{"GET /children", &GetChildren}, object{"GET /gameobject", &GetSceneObject},
    change{"POST /gameobject", &ApplySceneObject}, remove{"POST /hierarchy/delete", &DeleteSceneObject},
    add{"POST /gameobject/add-component", &AttachComponent}, take{"POST /gameobject/remove-component", &RemoveComponent};

}  // namespace
}  // namespace game
