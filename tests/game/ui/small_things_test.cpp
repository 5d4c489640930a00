#include <set>

#include "engine/assets/assets.h"
#include "engine/audio/clip.h"
#include "engine/audio/source.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/scene/animation.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/doc/basics.h"
#include "game/screens/customisation/styling.h"
#include "game/screens/menus/floating_back_button.h"
#include "game/screens/menus/keeps_width.h"
#include "game/screens/menus/logo_glow.h"
#include "game/screens/menus/motions.h"
#include "game/screens/menus/scene_touches.h"
#include "tests/engine_test.h"
#include "tests/game/tour_step.h"

using namespace engine;

namespace game {

class SmallThingsTest : public EngineTest {
protected:
    SmallThingsTest() : EngineTest({.content = {"content"}, .pictures = true, .firstScene = false}) {}
};

TEST_F(SmallThingsTest, TheFloatingWayBackIsTakenOnce) {
    int taken = 0;
    const Ref<FloatingBackButton> back = &FloatingBackButton::Show("", [&] { taken++; });
    Run(0.1);
    ASSERT_TRUE(back->IsWired());
    EXPECT_EQ(back->Root()->Find<doc::Label>("label")->Get(), "← BACK");
    for (int i = 0; i < 2; i++) back->Root()->Find<doc::Button>("back-btn")->clicked.Raise();
    Frame();
    EXPECT_TRUE(taken == 1 && !back);

    FloatingBackButton::Show("", [&] { taken++; });
    Run(0.1);
    Do("keys", {"Escape"});
    EXPECT_EQ(taken, 2);
}

TEST_F(SmallThingsTest, AGlowKeepsTheShapeAndColourOfItsLogo) {
    Ref<RenderTexture> glow;
    EXPECT_FALSE(LogoGlow::Render(nullptr, glow));
    for (const auto [logo, wanted] :
         {std::pair<Size, Size>{{1024, 512}, {96, 48}}, {{3, 1000}, {1, 96}}, {{10, 10}, {96, 96}}}) {
        ASSERT_TRUE(LogoGlow::Render(&Texture::Create("white", logo.width, logo.height), glow));
        EXPECT_TRUE(glow->Width() == wanted.width && glow->Height() == wanted.height) << logo.width;
        const DrawInto into(glow.Get());
        EXPECT_GT(int(Graphics::Read({wanted.width / 2, wanted.height / 2, 1, 1}).bytes[0]), 240);
    }
}

TEST_F(SmallThingsTest, WhatIsWrittenOnATruckIsDrawnAnewWhenItChanges) {
    TextTexture texture{{64, 16}};
    EXPECT_FALSE(texture.SetText("", 1));
    const auto inked = [&](const char* text, float share) {
        const auto* const picture = dynamic_cast<const RenderTexture*>(texture.SetText(text, share));
        const DrawInto into(const_cast<RenderTexture*>(picture));
        const Image image = Graphics::Read({0, 0, 64, 16});
        int ink = 0;
        for (std::size_t pixel = 0; pixel < 64 * 16; pixel++) ink += int(image.bytes[4 * pixel + 3]) > 127;
        return ink;
    };
    const int one = inked("I", 1);
    EXPECT_GT(one, 0);
    EXPECT_GT(inked("MMM", 1), 2 * one);
    EXPECT_LT(inked("MMM", 0.4f), inked("MMM", 1) / 2);
}

TEST_F(SmallThingsTest, ASwipeEndsOnTheNearestPageAndKeepsItsHeight) {
    SceneObject& row = SceneObject::Create("row");
    row.GetTransform().SetLocalPosition({0, 40, 0});
    auto& swiper = row.Add<ItemSwiper>();
    for (const float x : {0.f, 100.f, 200.f}) {
        swiper.items.push_back(&SceneObject::Create("page", &row.GetTransform()).GetTransform());
        swiper.items.back()->SetLocalPosition({x, 0, 0});
    }
    Frame();
    for (const auto [by, rest] : {std::pair(-50.f, 0.f), {-70.f, -100.f}, {-900.f, -200.f}}) {
        ui::canvas::PointerEvent drag;
        drag.position = {by, 0};
        swiper.OnDrag(drag), swiper.OnEndDrag(drag);
        Run(0.5);
        EXPECT_EQ(row.GetTransform().LocalPosition(), (Vec3{rest, 40, 0})) << by;
    }
}

TEST_F(SmallThingsTest, AMelodyBeginsGoesOnAndEnds) {
    SceneObject& car = SceneObject::Create("car");
    car.SetActive(false);
    auto& melody = car.Add<AudioStartLoopEnd>();
    for (auto* part : {&melody.start, &melody.loop, &melody.end})
        *part = &AudioClip::Create("half a second", 24'000, 1, 48'000);
    car.SetActive(true);
    const auto heard = [&] {
        std::string parts;
        for (const AudioSource* part : car.GetAll<AudioSource>()) parts += part->IsPlaying() ? '+' : '-';
        return parts;
    };
    melody.Play();
    Run(0.1);
    EXPECT_EQ(heard(), "+--");
    Run(2);
    EXPECT_EQ(heard(), "-+-");
    melody.Stop();
    Run(0.1);
    EXPECT_EQ(heard(), "--+");
    Run(1);
    EXPECT_EQ(heard(), "---");
}

TEST_F(SmallThingsTest, MolesComeUpOneAfterTheOther) {
    AnimationClip& rise = AnimationClip::Create("rise", {{"", "Transform.localPosition.y", Curve::Linear(0, 0, 10, 1)}});
    std::set<float> heights;
    for (int mole = 0; mole < 3; mole++) {
        SceneObject& object = SceneObject::Create("mole");
        object.Add<Animation>().clips = {{.name = "rise", .clip = &rise, .weight = 1, .playing = true}};
        object.Add<AnimationRandomizer>();
        Run(0.1);
        heights.insert(object.GetTransform().LocalPosition().y);
    }
    EXPECT_EQ(heights.size(), 3u);
}

TEST_F(SmallThingsTest, ACarouselTurnsBySecondsAndAGhostFacesThePlayer) {
    auto& carousel = SceneObject::Create("carousel").Add<RotateUserProfile>();
    carousel.rotationsPerMinute = 15;
    SceneObject& eyes = SceneObject::Create("eyes");
    eyes.Add<Camera>();
    eyes.SetTag("MainCamera");
    eyes.GetTransform().SetPosition({0, 5, -10});
    Transform& ghost = SceneObject::Create("ghost").Add<BillboardYLocked>().GetTransform();
    Run(1);
    EXPECT_NEAR(carousel.GetTransform().Forward().x, 1, 0.05);  // a quarter
    EXPECT_NEAR(ghost.Forward().z, 1, 0.01);
}

TEST_F(SmallThingsTest, ANarrowWindowShowsAsMuchFromSideToSide) {
    auto& camera = SceneObject::Create("camera").Add<Camera>();
    camera.GetObject().Add<KeepsWidth>();
    const auto placeIn = [&](int width) {
        camera.SetTarget(&RenderTexture::Create("window", {width, 1000}));
        Run(0.1);
        return camera.ToView({3, 0, 10}).x;
    };
    const float designed = placeIn(1400);
    EXPECT_NEAR(placeIn(900), designed, 0.01);
    EXPECT_LT(placeIn(2000), designed - 0.05f);
}

TEST_F(SmallThingsTest, StripsOfAPictureGoRound) {
    auto& film = SceneObject::Create("film").Add<AnimateUV>();
    film.target = &Material::Create(*Assets::Load<Shader>("Unlit/Texture"));
    film.animations = {{{0.9f, 0.5f}, {0.25f, 0.5f}}};
    film.Play(0), film.Play(1);
    for (const auto [seconds, offset] : {std::pair(0.1, 0.9f), {0.5, 0.5f}, {0.25, 0.9f}}) {
        Run(seconds);
        EXPECT_EQ(film.target->Get<Vec4>(Property("_MainTex_ST")).w, offset);
    }
}

}  // namespace game
