#include "game/framework/rendering/distant_model.h"

#include "engine/assets/assets.h"
#include "engine/render/renderer.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class DistantModelTest : public EngineTest {
protected:
    DistantModelTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    SceneObject& car_ = Instantiate(*Assets::Load<SceneObject>("Assets/Scenes/Levels/Props/car_sedan"));

    float HeightOfModel() const {
        float height = 0;
        for (const MeshRenderer* renderer : car_.GetAll<MeshRenderer>(Where::Below))
            if (renderer->GetTransform().Parent()->Name() == "DistantModel")
                height = std::max(height, renderer->WorldBounds().Max().y);
        return height;
    }
};

TEST_F(DistantModelTest, ACarThatIsCrushedIsFlatFromAfarToo) {
    Frame();
    const DistantModel& distant = *car_.Get<DistantModel>();
    EXPECT_GT(distant.Triangles(), 300u);
    EXPECT_LT(distant.Triangles(), 2500u);
    EXPECT_NEAR(HeightOfModel(), 1.3f, 0.1f);

    for (const char* piece : {"Shell", "Glass"}) {
        MeshFilter& filter = *car_.GetTransform().Find(piece)->Get<MeshFilter>();
        MeshData flat = filter.SharedMesh()->Data();
        for (Vec3& point : flat.points) point.y = std::min(point.y, 0.8f);
        filter.SetSharedMesh(&Mesh::Create("Flat", std::move(flat)));
    }
    Run(0.5);
    EXPECT_EQ(distant.Triangles(), 0u);
    Run(0.5);
    EXPECT_NEAR(HeightOfModel(), 0.8f, 0.1f);
}

}  // namespace game
