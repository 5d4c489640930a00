// To see how a picture comes about:
//     POST /render-mode?mode=wireframe                what the player sees, at once and during play
//     POST /scene-camera/render-mode?mode=overdraw    what the tester's own camera sees
// Modes: default, wireframe, colliders, normals, uv, depth, overdraw.
#include <algorithm>
#include <cmath>
#include <map>

#include "engine/assets/assets.h"
#include "engine/core/lifecycle.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/framework/qa/test_reset.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/scene_camera.h"

using namespace engine;

namespace game {
namespace {

constexpr Colour kDark(0.22f, 0.22f, 0.22f);
constexpr float kReach = 150;  // metres to the colliders that are shown
// a shader with this tag replaces only the shaders of solid things, not of dust
constexpr std::string_view kOpaque = "RenderType";
constexpr int kMostColliders = 2048;

struct Mode {
    std::string_view name;
    const char* shader;  // replaces all other shaders; nullptr for none
    std::optional<Colour> background;
};
constexpr Mode kModes[] = {
    {"default", nullptr, {}},
    {"wireframe", nullptr, kDark},
    {"colliders", nullptr, {}},
    {"normals", "Hidden/Snagwire/Normals", {}},
    {"uv", "Hidden/Snagwire/UV", {}},
    {"depth", "Hidden/Snagwire/Depth", Colour::Black()},
    {"overdraw", "Hidden/Snagwire/Overdraw", Colour::Black()},
};

// A camera that draws in another mode, and its settings from before.
struct Look {
    const Mode* mode = &kModes[0];
    Ref<Camera> camera = nullptr;
    ClearWith clearing{};
    Colour background;

    bool Is(std::string_view name, const Camera& other) const { return mode->name == name && camera.Get() == &other; }

    void Restore() {
        if (camera && mode->shader) camera->SetReplacement(nullptr);
        if (camera && mode->background) camera->SetClearing(clearing), camera->SetBackground(background);
        camera = nullptr;
    }
    void Apply(Camera& to) {
        Restore();
        camera = &to;
        clearing = to.Clearing(), background = to.Background();
        if (Shader* const shader = mode->shader ? Assets::Load<Shader>(mode->shader) : nullptr)
            to.SetReplacement(shader, shader->Tag(kOpaque).empty() ? "" : kOpaque);
        if (mode->background) to.SetClearing(ClearWith::Colour), to.SetBackground(*mode->background);
    }
};
Look players, testers;

// ---- Colliders, as lines

MeshData Lines(std::vector<Vec3> points, std::vector<uint32_t> indices) {
    MeshData data;
    data.parts = {{0, int(indices.size()), MeshData::Shape::Lines}};
    data.points = std::move(points), data.indices = std::move(indices);
    return data;
}

const Mesh& Box() {
    static const Ref<Mesh> box = [] {
        std::vector<Vec3> corners;
        std::vector<uint32_t> edges;
        for (uint32_t i = 0; i < 8; i++) {
            corners.push_back({i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f});
            for (const uint32_t side : {1u, 2u, 4u})
                if (!(i & side)) edges.insert(edges.end(), {i, i | side});
        }
        return &Mesh::Create("collider box", Lines(std::move(corners), std::move(edges)));
    }();
    return *box;
}

const Mesh& Ball() {
    static const Ref<Mesh> ball = [] {
        constexpr uint32_t kCorners = 24;
        std::vector<Vec3> corners;
        std::vector<uint32_t> edges;
        for (uint32_t ring = 0; ring < 3; ring++)
            for (uint32_t i = 0; i < kCorners; i++) {
                const float angle = float(i) * 360 / kCorners * kRadians, a = std::cos(angle), b = std::sin(angle);
                corners.push_back(ring == 0 ? Vec3(a, b, 0) : ring == 1 ? Vec3(a, 0, b) : Vec3(0, a, b));
                edges.insert(edges.end(), {ring * kCorners + i, ring * kCorners + (i + 1) % kCorners});
            }
        return &Mesh::Create("collider ball", Lines(std::move(corners), std::move(edges)));
    }();
    return *ball;
}

// A capsule of radius 1 that stands upright. `reach` is the distance from its middle to the centres of its round ends.
const Mesh& Capsule(float reach) {
    static std::map<int, Ref<Mesh>>& known = *new std::map<int, Ref<Mesh>>;
    Ref<Mesh>& capsule = known[int(std::lround(reach * 100))];
    if (capsule) return *capsule;
    constexpr uint32_t kCorners = 24;
    std::vector<Vec3> corners;
    std::vector<uint32_t> edges;
    const auto add = [&](uint32_t count, const auto& at) {  // adds a closed line
        const uint32_t first = uint32_t(corners.size());
        for (uint32_t i = 0; i < count; i++) {
            const float angle = float(i) * 360 / kCorners * kRadians;
            corners.push_back(at(i, std::cos(angle), std::sin(angle)));
            edges.insert(edges.end(), {first + i, first + (i + 1) % count});
        }
    };
    for (const float end : {reach, -reach}) add(kCorners, [&](uint32_t, float a, float b) { return Vec3(a, end, b); });
    for (const bool turned : {false, true})  // two outlines along the capsule, across both ends
        add(kCorners + 1, [&](uint32_t i, float a, float b) {
            const float up = b + (i <= kCorners / 2 ? reach : -reach);
            return turned ? Vec3(0, up, a) : Vec3(a, up, 0);
        });
    capsule = &Mesh::Create("collider capsule", Lines(std::move(corners), std::move(edges)));
    return *capsule;
}

// Lines along the edges of a mesh, each drawn once however many faces share it.
const Mesh& EdgesOf(const Mesh& mesh) {
    static std::map<int, Ref<Mesh>>& known = *new std::map<int, Ref<Mesh>>;
    Ref<Mesh>& edges = known[mesh.InstanceId()];
    if (edges) return *edges;
    const MeshData& data = mesh.Data();
    std::vector<std::pair<uint32_t, uint32_t>> pairs;
    for (std::size_t i = 0; i + 2 < data.indices.size(); i += 3)
        for (std::size_t side = 0; side < 3; side++)
            pairs.push_back(std::minmax({data.indices[i + side], data.indices[i + (side + 1) % 3]}));
    std::ranges::sort(pairs);
    const auto twice = std::ranges::unique(pairs);
    pairs.erase(twice.begin(), twice.end());
    std::vector<uint32_t> indices;
    for (const auto& [from, to] : pairs) indices.insert(indices.end(), {from, to});
    edges = &Mesh::Create(mesh.Name() + "_edges", Lines(data.points, std::move(indices)));
    return *edges;
}

struct Wire {
    const Mesh& mesh;
    Mat4 place;
};
Wire WireOf(const Collider& collider) {
    const Mat4 object = collider.GetTransform().LocalToWorld();
    if (const auto* const box = dynamic_cast<const BoxCollider*>(&collider))
        return {Box(), object * Mat4::Pose(box->Centre(), {}, box->Size())};
    if (const auto* const ball = dynamic_cast<const SphereCollider*>(&collider))
        return {Ball(), object * Mat4::Pose(ball->Centre(), {}, Vec3::One() * ball->Radius())};
    if (const auto* const rod = dynamic_cast<const CapsuleCollider*>(&collider)) {
        static constexpr Vec3 kTurns[] = {{0, 0, 90}, {0, 0, 0}, {90, 0, 0}};
        const float radius = std::max(rod->Radius(), 0.001f), reach = std::max(rod->Height() / 2 / radius - 1, 0.f);
        return {Capsule(reach),
                object * Mat4::Pose(rod->Centre(), Quat::Euler(kTurns[rod->Direction()]), Vec3::One() * radius)};
    }
    if (const auto* const mesh = dynamic_cast<const MeshCollider*>(&collider); mesh && mesh->SharedMesh())
        return {EdgesOf(*mesh->SharedMesh()), object};
    const Bounds around = collider.WorldBounds();
    return {Box(), Mat4::Pose(around.centre, {}, around.half * 2)};
}

// Zones are yellow, things at rest green, things that the game moves blue, and things that physics moves orange.
Colour ColourOf(const Collider& collider) {
    const Body* const body = collider.AttachedBody();
    if (collider.Trigger()) return {1, 0.95f, 0.4f, 0.85f};
    return !body ? Colour(0.55f, 0.85f, 0.55f) : body->Kinematic() ? Colour(0.4f, 0.7f, 1) : Colour(1, 0.55f, 0.3f);
}

void DrawColliders(Camera& camera) {
    static const Ref<Material> wire = &Material::Create(*Assets::Load<Shader>("Hidden/Snagwire/ColliderWire"));
    static const Property kTint("_TintColor");
    std::vector<Collider*> room(kMostColliders);
    Values values;
    for (const Collider* collider :
         Physics::Overlap(Volume::Ball(camera.GetTransform().Position(), kReach), room, {.triggers = true})) {
        const Wire shown = WireOf(*collider);
        values.Set(kTint, ColourOf(*collider));
        Graphics::DrawMesh(shown.mesh, shown.place, *wire, 0, &camera, &values);
    }
}

// ---- While cameras draw

// The game may change to another camera, and the mode must go along.
void BeforeCull(Camera& camera) {
    if (players.mode != &kModes[0] && &camera == Camera::Main() && players.camera.Get() != &camera) players.Apply(camera);
    if (players.Is("colliders", camera) || testers.Is("colliders", camera)) DrawColliders(camera);
}
bool IsWired(const Camera& camera) { return players.Is("wireframe", camera) || testers.Is("wireframe", camera); }
void BeforeDraw(Camera& camera) {
    if (IsWired(camera)) Graphics::Settings().wireframe = true;
}
void AfterDraw(Camera& camera) {
    if (IsWired(camera)) Graphics::Settings().wireframe = false;
}

// Called only when a tester asks for a mode, so that it costs nothing otherwise.
void ListenOnce() {
    static bool listens = false;
    if (std::exchange(listens, true)) return;
    Camera::beforeCull.Add(&BeforeCull).Forget();
    Camera::beforeDraw.Add(&BeforeDraw).Forget();
    Camera::afterDraw.Add(&AfterDraw).Forget();
    Lifecycle::Unloading.Add([] { players = testers = {}, listens = false; }).Forget();
}

void Default(Look& look) {
    look.Restore();
    look.mode = &kModes[0];
}

Json Choose(Look& look, Camera* camera, const RemoteRequest& request) {
    if (!camera) throw InvalidOperation("There is no camera");
    std::string name = request.Text("mode", "default");
    std::ranges::transform(name, name.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
    if (name == "shaded") name = "default";
    const auto mode = std::ranges::find(kModes, name, &Mode::name);
    Default(look);
    if (mode == std::end(kModes)) throw ArgumentError("Unknown mode: " + name);
    ListenOnce();
    look.mode = &*mode;
    look.Apply(*camera);
    return Json::Map{{"ok", true}, {"mode", name}};
}

const SnagwireTestResetAttribute reset{"Render modes", [] { Default(players), Default(testers); }};

Json SetPlayersMode(const RemoteRequest& request) { return Choose(players, Camera::Main(), request); }
Json SetTestersMode(const RemoteRequest& request) { return Choose(testers, &SceneCamera::Running(), request); }

const RemoteRoute playersMode{"POST /render-mode", &SetPlayersMode},
    testersMode{"POST /scene-camera/render-mode", &SetTestersMode};

}  // namespace

std::string_view SceneCamera::RenderMode() { return testers.camera ? testers.mode->name : kModes[0].name; }
Json::List SceneCamera::RenderModes() {
    Json::List names;
    for (const Mode& mode : kModes) names.push_back(mode.name);
    return names;
}

}  // namespace game
