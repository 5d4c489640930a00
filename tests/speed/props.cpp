#include <fmt/format.h>

#include <cmath>

#include "engine/core/random.h"
#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/light.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/editor/entities/markers.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/scene_edit_data.h"
#include "tests/speed/measure.h"

using namespace engine;
using namespace game;

namespace game::speed {
namespace {

constexpr float kApart = 9;  // metres

constexpr const char* kStill[] = {"Blocks/block", "Blocks/wedge",   "Blocks/wall", "Ramps/kicker",
                                  "Nature/oak",   "Nature/boulder", "Signs/flag",  "Blocks/cylinder"};
constexpr const char* kLoose[] = {"Crushables/sedan", "Crushables/crate_stack", "Crushables/drum_stack", "Crushables/fence"};

// A level with a field of props, like those that players build.
Bytes LevelOf(int count, bool withLoose) {
    std::vector<const char*> kinds(std::begin(kStill), std::end(kStill));
    if (withLoose) kinds.insert(kinds.end(), std::begin(kLoose), std::end(kLoose));
    Random dice(5);
    const int side = int(std::ceil(std::sqrt(count)));
    for (int i = 0; i < count; i++) {
        const char* kind = kinds[std::size_t(i) % kinds.size()];
        SceneObject& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath(std::string("Props/") + kind));
        const Vec3 at{(float(i % side) - float(side) / 2) * kApart, 0, float(i / side) * kApart};
        const auto* pivot = prop.Get<ICustomPivot>();
        prop.GetTransform().SetPose(at - (pivot ? pivot->GetWorldOffset() : Vec3()),
                                    Quat::Euler({0, dice.Range(0.f, 360.f), 0}));
        SceneObjectUtils::ResetObjectPosition(prop);
    }
    Game::Frame();
    return SceneEditData{SavedEntityCollection::CreateDataFromSceneObjects()}.ToBytes();
}

void Clear() {
    while (auto* entity = Find::First<RuntimeEntityBase>(Inactive::Include)) DestroyNow(&entity->GetObject());
    Game::Frame();
}

// The seconds that a level takes if all its props stand in one place, which only an attacker would build: to open it, drive
// in it and leave it.
double SecondsOfHeap(const char* kind, int count) {
    const auto prop = std::make_shared<PropEntityRestorationData>();
    prop->assetProxy.assetResourcePath = std::string("Props/") + kind;
    const SceneEditData level{{std::vector<SavedEntity>(std::size_t(count), {-1, "", {}, prop, {}})}};
    const double before = Cpu();
    const Task<> load = level.sceneEntityData.LoadEntitiesToScene();
    while (!load.Done()) Game::Frame();
    DynamicPropResetter::InvokeResetAll(true);
    Game::Run(1);
    Clear();
    return Cpu() - before;
}

}  // namespace

// Tests heaps of blocks and cones, up to the largest number in a level.
void Heaps() {
    const Game game(false);
    const auto compare = [](const char* kind, int count) {
        SecondsOfHeap(kind, 100);  // a first run, which loads the files
        const double half = SecondsOfHeap(kind, count / 2);
        Say(fmt::format("{} x {} in one place, beside half of them", count, kind), SecondsOfHeap(kind, count) / half, 2.2,
            "times");
    };
    compare("Blocks/block", 14'000);
    compare("Obstacles/cone", 11'000);
    compare("Crushables/crate_stack", 1000);
}

void Props() {
    const Game game(true);
    SceneObject& ground = SceneObject::Create("Ground");
    ground.SetLayer(Layers::Index("Ground"));
    ground.GetTransform().SetPosition({0, -5, 0});
    ground.Add<BoxCollider>().SetSize({4000, 10, 4000});
    Camera& camera = SceneObject::Create("Camera").Add<Camera>();
    camera.SetFar(1500);
    camera.GetTransform().SetPose({0, 14, -20}, Quat::Euler({14, 0, 0}));
    SceneObject::Create("Sun").Add<Light>().GetTransform().SetEulerAngles({50, 30, 0});

    LevelOf(1000, false);
    for (int frame = 0; frame < 2; frame++) {
        const Task<Image> watched = Graphics::Capture();  // without this, nothing is drawn
        while (!watched.Done()) Game::Frame();
    }
    Say("1,000 props in view", Graphics::LastFrame().draws, 100, "draws");
    Clear();

    const Bytes bytes = LevelOf(5000, true);
    Clear();
    SceneEditData level = SceneEditData::FromBytes(bytes);
    camera.SetEnabled(false);
    Loop::SetDeterministic(false);  // otherwise the loader wouldn't spread its work over several frames
    const double before = Cpu();
    double longest = 0;
    const Task<> load = std::move(level.sceneEntityData).LoadEntitiesToScene();
    while (!load.Done()) {
        const double frame = Cpu();
        Game::Frame();
        longest = std::max(longest, Cpu() - frame);
    }
    if (Find::All<RuntimeEntityBase>(Inactive::Include).size() < 5000) throw Error("The level of 5,000 props was refused");
    Say("loading 5,000 props, a third loose", Cpu() - before, 0.5, "s of CPU");
    Say("its longest frame", 1e3 * longest, 50, "ms");
}

}  // namespace game::speed
