#include "game/modes/roam/event_signs.h"

#include <cmath>
#include <vector>

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "tests/chance.h"
#include "tests/engine_test.h"

using namespace engine;
using namespace game;

class EventSignsTest : public EngineTest {
protected:
    EventSignsTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        SceneObject& object = SceneObject::Create("Camera");
        object.SetTag("MainCamera");
        camera_ = &object.Add<Camera>();
    }

    // The vertical gap between two signs in the picture, as a share of its height. Negative: they overlap.
    float Between(Vec3 one, Vec3 other, Vec2 size) const {
        const float height = 2 * std::tan(camera_->FieldOfView() * kRadians / 2);
        const Vec3 a = camera_->ToView(one), b = camera_->ToView(other);
        const float across = std::abs(a.x - b.x) * camera_->Aspect() - size.x * (1 / a.z + 1 / b.z) / height / 2;
        return std::max(across, std::abs(a.y - b.y) - size.y * (1 / a.z + 1 / b.z) / height / 2);
    }

    Camera* camera_;
};

TEST_F(EventSignsTest, NoTextLiesOnAnotherOrOnAMark) {
    ByChance([&](std::mt19937& random) {
        const auto any = [&](float from, float to) { return std::uniform_real_distribution(from, to)(random); };
        constexpr Vec2 kSize{3, 1};
        struct Drawn {
            EventSigns::Sign sign;
            float below = 0;
            Vec3 Place() const { return sign.place - Vec3::Up() * below; }
        } signs[6];
        for (Drawn& one : signs)
            one.sign = {&one,
                        &one == signs ? EventSigns::Kind::Mark : EventSigns::Kind::Text,
                        {any(-4, 4), any(-2, 2), any(20, 50)},
                        kSize};
        for (int frame = 0; frame < 90; frame++) {
            Frame();
            for (Drawn& one : signs) one.below = EventSigns::Below(one.sign, 1 / 60.f);
        }
        EXPECT_EQ(signs[0].below, 0);
        for (const Drawn& one : signs)
            for (const Drawn* other = signs; other != &one; other++)
                EXPECT_GT(Between(one.Place(), other->Place(), kSize), -0.002f);
        Frame(), Frame();  // all signs have disappeared
    });
}
