#include "game/framework/rendering/layerstyle/layer_style.h"

#include "engine/assets/files.h"
#include "engine/render/graphics.h"
#include "engine/types/codec.h"
#include "engine/types/value.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class LayerStyleTest : public EngineTest {
protected:
    static constexpr int kSide = 128;  // one pixel of this picture is 8 pixels of the style
    static constexpr Colour kGrey{0.5f, 0.5f, 0.5f}, kRed{1, 0, 0}, kBlue{0, 0, 1}, kClear{};

    LayerStyleTest() : EngineTest({.content = {"content"}, .firstScene = false}) {}

    // Draws the style on a grey disc with a radius of 32.
    static Image Draw(const LayerStyle& style) {
        Texture& disc = Texture::Create("Disc", kSide, kSide);
        auto* pixel = reinterpret_cast<Colour32*>(disc.Edit().bytes.data());
        for (int y = 0; y < kSide; y++)
            for (int x = 0; x < kSide; x++) *pixel++ = Colour32(kGrey.WithAlpha(32.5f - Length(Vec2{x - 64.f, y - 64.f})));
        disc.Upload();
        auto& result =
            RenderTexture::Create("Result", {.width = kSide, .height = kSide, .format = Format::Data, .computed = true});
        style.Render(disc, result);
        const DrawInto reading(&result);
        return Graphics::Read({0, 0, kSide, kSide});
    }

    static Colour At(const Image& image, int right, int up) {
        return reinterpret_cast<const Colour32*>(image.bytes.data())[64 + right + (64 + up) * kSide];
    }

    static LayerStyle Everything() {
        LayerStyle style;
        style.closeShadow1.use = style.outerGlow.use = style.stroke.use = style.bevel.use = true;
        style.innerGlow.use = style.innerShadow.use = style.gradientFill.use = true;
        style.closeShadow1.offset = 60;
        style.outerGlow.size = 120;
        style.outerGlow.contour = Curve::EaseInOut(0, 0, 1, 1);
        style.stroke.size = style.bevel.size = 32;
        style.stroke.pos = Side::Outside;
        style.stroke.pattern = "0123456789abcdef0123456789abcdef";
        style.gradientFill.gradient.colours = {{kRed, 0}, {kBlue, 1}};
        return style;
    }
};

TEST_F(LayerStyleTest, EachEffectShowsWhereItShould) {
    struct Spot {
        int right, up;
        Colour colour;
    };
    const auto on = [](auto& effect, float size, Colour colour) {
        effect.use = true;
        effect.size = decltype(effect.size)(size * 8);
        effect.color = colour;
    };
    const struct {
        const char* name;
        std::function<void(LayerStyle&)> set;
        std::vector<Spot> spots;
    } cases[] = {
        {"nothing", [](LayerStyle&) {}, {{0, 0, kGrey}, {40, 0, kClear}}},
        {"inner stroke",
         [&](LayerStyle& s) { on(s.stroke, 4, kRed); },
         {{0, 30, kRed}, {21, 21, kRed}, {26, 0, kGrey}, {34, 0, kClear}}},
        {"outer stroke",
         [&](LayerStyle& s) { on(s.stroke, 4, kRed), s.stroke.pos = Side::Outside; },
         {{-35, 0, kRed}, {24, -24, kRed}, {30, 0, kGrey}, {38, 0, kClear}}},
        {"precise glow",
         [&](LayerStyle& s) {
             on(s.outerGlow, 16, kBlue), s.outerGlow.method = GlowMethod::Precize, s.outerGlow.range = 100;
         },
         {{40, 0, kBlue.WithAlpha(0.5f)}, {50, 0, kClear}, {0, 0, kGrey}}},
        {"soft glow",
         [&](LayerStyle& s) { on(s.outerGlow, 16, kBlue), s.outerGlow.spread = 50; },
         {{37, 0, kBlue}, {50, 0, kClear}}},
        {"inner glow",
         [&](LayerStyle& s) { on(s.innerGlow, 16, kRed), s.innerGlow.spread = 50; },
         {{29, 0, {1, 0.5f, 0.5f}}, {0, 0, kGrey}}},
        {"inner shadow",
         [&](LayerStyle& s) { on(s.innerShadow, 1, Colour::Black()), s.innerShadow.distance = 64; },
         {{-28, 0, Colour::Black()}, {28, 0, kGrey}}},
        {"shadow",
         [](LayerStyle& s) { s.closeShadow2.use = true, s.closeShadow2.offset = 80; },
         {{0, 38, kRed}, {0, -38, kClear}}},
        {"bevel",
         [](LayerStyle& s) { s.bevel.use = true, s.bevel.size = 64, s.bevel.angle = 0; },
         {{28, 0, Colour::White()}, {-28, 0, Colour::Black()}, {0, 0, kGrey}}},
        {"gradient",
         [](LayerStyle& s) { s.gradientFill = Everything().gradientFill, s.gradientFill.scale = 25; },
         {{-20, 0, kRed}, {0, 0, {0.5f, 0, 0.5f}}, {20, 0, kBlue}}},
        {"burst",
         [](LayerStyle& s) {
             s.gradientFill = Everything().gradientFill, s.gradientFill.gradType = GradientType::ShapeBurst;
         },
         {{0, 31, kRed}, {0, 0, kBlue}}},
        {"overlay",
         [](LayerStyle& s) { s.colorOverlayColor = kRed, s.colorOverlayBlendMode = FillBlendMode::Multiplay; },
         {{0, 0, {0.5f, 0, 0}}}},
    };
    for (const auto& [name, set, spots] : cases) {
        LayerStyle style;
        set(style);
        const Image image = Draw(style);
        for (const auto& [right, up, wanted] : spots) {
            const Colour c = At(image, right, up);
            const float off = std::max(
                {std::abs(c.r - wanted.r), std::abs(c.g - wanted.g), std::abs(c.b - wanted.b), std::abs(c.a - wanted.a)});
            EXPECT_LT(off, 0.08f) << name << " at " << right << ", " << up << " is " << c.Hex(true);
        }
    }
    Files::Replace("build/pictures/layer_style.png", WritePng(Draw(Everything())));
}

TEST_F(LayerStyleTest, ComesBackAsItWasStored) {
    const LayerStyle style = Everything(), back = FromBinary<LayerStyle>(ToBinary(style));
    EXPECT_TRUE(LayerStyle::DataEquals(back, style));
    EXPECT_FALSE(LayerStyle::DataEquals(back, {}));
    EXPECT_EQ(back.stroke.pattern, style.stroke.pattern);

    const auto alone = FromBinary<StrokeOptions>(ToBinary(style.stroke));
    EXPECT_TRUE(alone.use && alone.DataEqual(style.stroke));
    EXPECT_EQ(alone.pattern, "");
}

TEST_F(LayerStyleTest, DamagedRecordsAreRefused) {
    const auto shadowWithKeys = [](int count) {
        const uint8_t channel = 0;
        return ToBinary(std::vector<Value>{true, 2, channel, channel, channel, channel, 0.f, 0.f, 0.f, count, 0.f});
    };
    for (const int count : {-1, 1, 2'000'000'000})
        EXPECT_THROW(FromBinary<LayerStyle>(shadowWithKeys(count)), FormatError) << count;
}

}  // namespace game
