#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/scene/bounds.h"
#include "game/framework/scene/check_argument.h"
#include "game/framework/scene/hierarchy.h"
#include "game/framework/scene/system_component.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

namespace game {
namespace {

using namespace engine;

class SceneHelpersTest : public EngineTest {
protected:
    // Adds a visible box around its own position. `half`: half of its size.
    static SceneObject& Box(std::string name, Transform* parent, Vec3 at, Vec3 half) {
        SceneObject& object = SceneObject::Create(std::move(name), parent);
        object.GetTransform().SetLocalPosition(at);
        MeshData corners;
        corners.points = {half, -half};
        corners.indices = {0, 1, 0};
        object.Add<MeshFilter>().SetSharedMesh(&Mesh::Create("box", std::move(corners)));
        object.Add<MeshRenderer>();
        return object;
    }
    static void ExpectBox(const Bounds& box, Vec3 centre, Vec3 half) {
        EXPECT_LT(Distance(box.centre, centre) + Distance(box.half, half), 1e-4f)
            << box.centre.x << " " << box.centre.y << " " << box.centre.z << ", half " << box.half.x << " " << box.half.y
            << " " << box.half.z;
    }
};

class Watchman final : public Behaviour, public ISystemComponent {
public:
    static void Describe(Type<Watchman>& t) { t.Name("SceneHelpersTest.Watchman").Base<Behaviour>(); }
};

TEST_F(SceneHelpersTest, BoxesHoldWhatIsDrawn) {
    SceneObject& truck = Box("truck", nullptr, {100, 0, 0}, {1, 1, 2});
    SceneObject& wheel = Box("wheel", &truck.GetTransform(), {2, 0, 0}, {0.5f, 1, 1});
    SceneObject& lamp = Box("lamp", &truck.GetTransform(), {0, 0, 10}, {1, 1, 1});
    lamp.SetActive(false);
    truck.GetTransform().SetEulerAngles({0, 90, 0});
    ExpectBox(CalculateBoundsInLocalSpace(truck), {0.75f, 0, 0}, {1.75f, 1, 2});
    ExpectBox(CalculateBoundsInLocalSpace(truck, true, Inactive::Include), {0.75f, 0, 4.5f}, {1.75f, 1, 6.5f});
    wheel.GetTransform().SetLocalEulerAngles({0, 90, 0});
    ExpectBox(CalculateBoundsInLocalSpace(truck), {1, 0, 0}, {2, 1, 2});

    const UnalignedBounds bounds(&truck);
    EXPECT_TRUE(Near(bounds.GetCenter(), truck.GetTransform().PointToWorld({1, 0, 0})));
    EXPECT_TRUE(Near(bounds.GetCorners()[3], truck.GetTransform().PointToWorld({3, -1, 2})));
    ExpectBox(GetRendererBounds(truck), {100, 0, -1}, {2, 1, 2});
    ExpectBox(GetRendererBounds(truck, Where::Here), {100, 0, 0}, {2, 1, 1});
    ExpectBox(UnalignedBounds(nullptr).box, {}, {});

    wheel.Add<LocalBounds>().localBounds = {{}, {0, 0, 5}};  // along the x axis, since the wheel is rotated
    ExpectBox(CalculateBoundsInLocalSpace(truck), {2, 0, 0}, {5, 1, 2});
    ExpectBox(CalculateBoundsInLocalSpace(truck, false), {1, 0, 0}, {2, 1, 2});
    truck.Add<LocalBounds>().localBounds = {{1, 2, 3}, {4, 5, 6}};
    ExpectBox(CalculateBoundsInLocalSpace(truck), {1, 2, 3}, {4, 5, 6});
}

TEST_F(SceneHelpersTest, PathsLeadFromTheRoot) {
    SceneObject& root = SceneObject::Create("Truck");
    SceneObject& body = SceneObject::Create("Body", &root.GetTransform());
    const Transform& door = SceneObject::Create("Door", &body.GetTransform()).GetTransform();
    EXPECT_EQ(GetHierarchyPath(root.GetTransform()), "/Truck");
    EXPECT_EQ(GetHierarchyPath(door), "/Truck/Body/Door");
    EXPECT_EQ(GetHierarchyPath(door, &body.GetTransform(), " "), " Body Door");
    EXPECT_EQ(GetHierarchyPath(body.GetTransform(), &door), "/Truck/Body") << "not above it";
    EXPECT_EQ(GetHierarchyDepth(door), 3);
}

TEST_F(SceneHelpersTest, StripsAnObject) {
    SceneObject& gate = Box("gate", nullptr, {}, Vec3::One());
    gate.Add<Watchman>();
    RemoveAllComponents(gate);
    Frame();
    EXPECT_EQ(gate.GetAll<Component>().size(), 2u);
    EXPECT_TRUE(gate.Get<Watchman>());
}

TEST_F(SceneHelpersTest, StatesDifferByWhatIsSeen) {
    Transform& transform = SceneObject::Create("prop").GetTransform();
    const TransformState before = TransformState::Create(transform);
    transform.SetPosition({1e-6f, 0, 0});
    EXPECT_EQ(TransformState::Create(transform), before);
    transform.SetLocalScale({1, 1.01f, 1});
    EXPECT_FALSE(TransformState::Create(transform) == before);
}

TEST_F(SceneHelpersTest, SaysWhatIsMissingAndWhere) {
    SceneObject& root = SceneObject::Create("Gate");
    const Component& lamp = SceneObject::Create("Lamp", &root.GetTransform()).Add<Watchman>();
    Ref<SceneObject> glass = &SceneObject::Create("Glass");
    EXPECT_TRUE(CheckArgument(glass, "glass", &lamp));
    DestroyNow(glass.Get());
    const Logged logged;
    EXPECT_FALSE(CheckArgument(glass, "glass", &lamp));
    EXPECT_FALSE(CheckArgument(Ref<SceneObject>(), "glass", nullptr));
    EXPECT_EQ(logged.messages,
              "Argument glass is destroyed. Context: Lamp (Watchman) Path: /Lamp/Gate\n"
              "Argument glass is null. Context:  Path: no_context_object\n");
}

}  // namespace
}  // namespace game
