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
    ByChance(5000, [&](std::mt19937& random) {
        const auto any = [&](float from, float to) { return std::uniform_real_distribution(from, to)(random); };
        constexpr Vec2 kSize{3, 1};
        struct Drawn {
            EventSigns::Sign sign;
            EventSigns::Spot spot;
            Vec3 Place() const { return sign.place - Vec3::Up() * spot.below; }
        } signs[6];
        for (Drawn& one : signs)
            one.sign = {&one,
                        &one == signs ? EventSigns::Kind::Mark : EventSigns::Kind::Text,
                        {any(-4, 4), any(-2, 2), any(20, 50)},
                        kSize,
                        0,
                        5};
        for (int frame = 0; frame < 90; frame++) {
            Frame();
            for (Drawn& one : signs) one.spot = EventSigns::Find(one.sign, 1 / 60.f);
        }
        EXPECT_EQ(signs[0].spot.below, 0);
        for (const Drawn& one : signs)
            for (const Drawn* other = signs; other != &one; other++)
                if (one.spot.shown > 0 && other->spot.shown > 0)
                    EXPECT_GT(Between(one.Place(), other->Place(), kSize), -0.002f);
        Frame(), Frame();  // all signs have disappeared
    });
}

// A display covers the upper third of the picture, whose height is 1 m for each metre of distance.
TEST_F(EventSignsTest, ASignMakesWayForADisplayOnlyAboveItsTruck) {
    camera_->SetFieldOfView(2 * std::atan(0.5f) / kRadians);
    EventSigns::panels = {{0, 0, 1, 1 / 3.f}};
    const struct {
        float height, room;  // metres above the middle of the picture; metres above the truck's roof
        float below, shown;
    } kCases[] = {{1, 2, 0, 1}, {2, 2, 0.87f, 1}, {4, 2, 0, 0}, {2, 0, 0, 0}};
    for (const auto& one : kCases) {
        Frame(), Frame();  // the last sign has disappeared
        const EventSigns::Spot spot =
            EventSigns::Find({&one, EventSigns::Kind::Mark, {0, one.height, 10}, {1, 1}, 0, one.room}, 1 / 60.f);
        EXPECT_NEAR(spot.below, one.below, 0.01f) << one.height;
        EXPECT_EQ(spot.shown, one.shown) << one.height;
    }
    EventSigns::panels.clear();
}
