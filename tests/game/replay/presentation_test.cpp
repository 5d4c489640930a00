// What a replay looks like. Each test leaves what it drew in build/pictures, to be looked at.
#include <fstream>

#include "engine/core/log.h"
#include "engine/input/screen.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/light.h"
#include "engine/ui/doc/document.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/effects/compositor.h"
#include "game/replay/overlay/overlay_layer.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/overlay/widgets/widgets.h"
#include "game/replay/playback/replay_player.h"
#include "tests/engine_test.h"
#include "tests/game/replay/made_up_run.h"

using namespace engine;

namespace game {
namespace {

using namespace overlays;
using Kind = ReplayOverlayKind;
using Anim = ReplayOverlayAnim;

// The mean difference of their colours, 0 to 255.
double Difference(const Image& a, const Image& b) {
    double sum = 0;
    for (std::size_t i = 0; i < a.bytes.size(); i++) sum += i % 4 < 3 ? std::abs(int(a.bytes[i]) - int(b.bytes[i])) : 0;
    return sum / double(a.bytes.size() / 4 * 3);
}

class ReplayPresentationTest : public EngineTest {
protected:
    ReplayPresentationTest() : EngineTest({.content = {"content"}, .firstScene = false}) {
        made_up::AddGround();
        for (int i = 0; i < 40; i++) made_up::AddBox({i % 2 ? -12.f : 12.f, 2, 5.f * i}, {3, 4.f + i % 5 * 2, 3});
        for (int i = 0; i < 40; i++) made_up::AddBox({i % 5 * 3.f - 9, 0, i / 5 * 3.f - 8}, {1.5f, 1, 1.5f});
        SceneObject& sun = SceneObject::Create("Sun");
        sun.GetTransform().SetEulerAngles({40, 50, 0}), sun.Add<Light>();
    }

    void Watch(Size size, const ReplayRecording::Shared& recording = made_up::DragRace()) {
        Screen::SetResolution(size.width, size.height), Frame();
        player = &ReplayPlayer::Begin(recording, LoadedRootSet());
        player->Playing = false;
        camera = &ReplayCamera::Attach(*player);
    }

    void TearDown() override {
        if (camera) camera->Release(), player->End(), Frame();
        EXPECT_EQ(complaints, "");
        if (!sheet.empty()) SaveSheet();
    }

    Image PictureAt(float time) {
        player->SetTime(time);
        Frame(), Frame(), Frame();
        const DrawInto screen(nullptr);
        return Graphics::Read({0, 0, Graphics::Picture().Width(), Graphics::Picture().Height()});
    }

    void SaveSheet() const {
        const int across = std::min<int>(sheet.size(), 1920 / sheet[0].width),
                  down = int(sheet.size() + across - 1) / across;
        Image all{across * sheet[0].width, down * sheet[0].height, Format::Colour, {}};
        all.bytes.resize(4uz * all.width * all.height);
        for (int i = 0; const Image& one : sheet) {
            for (int y = 0; y < one.height; y++)
                std::copy_n(
                    &one.bytes[4 * y * one.width], 4 * one.width,
                    &all.bytes[4 * (((down - 1 - i / across) * one.height + y) * all.width + i % across * one.width)]);
            i++;
        }
        std::filesystem::create_directories("build/pictures");
        const Bytes png = WritePng(all);
        std::ofstream(
            std::string("build/pictures/") + testing::UnitTest::GetInstance()->current_test_info()->name() + ".png",
            std::ios::binary)
            .write(reinterpret_cast<const char*>(png.data()), std::ssize(png));
    }

    ReplayEdit& Edit() const { return player->Edit(); }
    Element& Graphic(std::string_view cls) const {
        return Part(*camera->Camera()->GetObject().Get<doc::Document>(Where::Below)->Root(), {}, cls);
    }
    std::string Reads(std::string_view cls, std::string_view label) const { return LabelIn(Graphic(cls), label).Get(); }

    Ref<ReplayPlayer> player;
    Ref<ReplayCamera> camera;
    std::vector<Image> sheet;
    std::string complaints;
    const Subscription listening = Log::Listen(ListenOn::MainThread, [this](const LogEntry& entry) {
        if (entry.kind != LogKind::Info) complaints += entry.Text() + "\n";
    });
};

TEST_F(ReplayPresentationTest, EveryTransitionLeadsFromOneShotToTheNext) {
    Watch({240, 135});
    const ReplayCameraRegion chase{0, 14, ReplayCameraMode::Chase},
        wide{0, 14, ReplayCameraMode::Cinematic, 0, ReplayShot::Wide, {0, 25, -20}, 1, 60};
    const auto alone = [&](const ReplayCameraRegion& shot) { return Edit().CameraRegions = {shot}, PictureAt(1); };
    const Image before = alone(chase), after = alone(wide);
    ASSERT_GT(Difference(before, after), 10);
    Edit().CameraRegions = {chase, wide};
    Edit().CameraRegions[0].End = 0.5f;
    for (int type = 1; type <= int(ReplayTransitionType::StingerChevrons); type++) {
        SCOPED_TRACE(type);
        Edit().Transitions = {{0.5f, ReplayTransitionType(type), 1}};
        EXPECT_LT(Difference(PictureAt(0.5f), before), 2.5);
        EXPECT_LT(Difference(PictureAt(1.499f), after), 2.5);
        const Image& middle = sheet.emplace_back(PictureAt(0.93f));
        EXPECT_GT(std::min(Difference(middle, before), Difference(middle, after)), 0.2);
    }
}

TEST_F(ReplayPresentationTest, EveryEffectAndLookShowsAndWithoutAnyTheCompositorRests) {
    Watch({240, 135});
    camera->Camera()->SetBackground({0.75f, 0.87f, 1});
    const Image plain = sheet.emplace_back(PictureAt(6.1f));
    EXPECT_FALSE(camera->Compositor()->Enabled());
    for (int type = 0; type <= int(ReplayEffectType::Freeze); type++) {
        Edit().Effects = {{5.9f, 6.5f, ReplayEffectType(type)}};
        const double change = Difference(sheet.emplace_back(PictureAt(6.1f)), plain);
        if (ReplayEffectType(type) != ReplayEffectType::MotionBlur) EXPECT_GT(change, 0.1) << type;  // which needs motion
    }
    Edit().Effects.clear();
    for (const std::string_view look : std::span(LookPresets).subspan(1)) {
        Edit().Look.Preset = look;
        EXPECT_GT(Difference(sheet.emplace_back(PictureAt(6.1f)), plain), 1) << look;
    }
}

TEST_F(ReplayPresentationTest, WidgetsTellWhatTheRecordingSays) {
    const auto race = made_up::DragRace();
    race->Meta.PlayerName = "Sam <b>Lee Jones", race->Meta.LevelName = "County Fair", race->Meta.LevelAuthor = "Dee",
    race->Meta.Score = 12500;
    race->Meta.Edit.Branding.Ticker = "Gravelmaw takes the county fair by half a second";
    for (int i = 0; i < 14; i++) race->Meta.Standings.push_back({"Driver " + std::to_string(i), "Truck", 100 * i, i == 2});
    race->Trucks[0].Damage.Record(0, 750), race->Trucks[0].Combo.Record(0, 4);
    Watch({960, 540}, race);
    const auto live = [](const char* channel, Vec2 at) {
        return ReplayOverlay{.End = 20, .Kind = Kind::Live, .Stat = channel, .Position = at};
    };

    Edit().Overlays = {live("Scorebug", {0, 0}),
                       live("Driver", {0, 0.8f}),
                       live("Minimap", {1, 0}),
                       live("Telemetry", {0.62f, 0}),
                       live("Ticker", {0.5f, 1}),
                       live("Speed", {0, 0.4f}),
                       live("Damage", {0.25f, 0.4f}),
                       live("Combo", {0.42f, 0.4f}),
                       live("Handle", {0.5f, 0.6f}),
                       {.End = 20, .Kind = Kind::Camera, .Template = "chase", .Position = {0.8f, 0.7f}, .Scale = 0.32f}};
    sheet.push_back(PictureAt(7.36f));
    EXPECT_EQ(Reads("ov-scorebug", "clock"), "0:05.3");
    EXPECT_EQ(Reads("ov-scorebug", "stat"), "P1/2");
    EXPECT_EQ(Reads("ov-inset", "driver"), "Digger");
    EXPECT_EQ(Reads("ov-handle", "handle"), "@Sam<b>LeeJones");
    EXPECT_TRUE(Graphic("ov-chip").Parent() && Graphic("is-critical").Has("ov-chip"));
    EXPECT_NEAR(Graphic("ov-scorebug").World().x, 96, 1) << "inside the safe part of the picture";

    Edit().Overlays = {live("Open", {0.5f, 0.5f}), {.End = 20, .Kind = Kind::Board, .Stat = "Race"}};
    sheet.push_back(PictureAt(13.9f));
    EXPECT_EQ(Reads("ov-open", "driver-name"), "Jones");
    EXPECT_EQ(Reads("is-winner", "value"), "0:09.50");
    EXPECT_EQ(Reads("ov-row--last", "name"), "Rival");

    Edit().Overlays = {{.End = 20, .Kind = Kind::Board, .Stat = "Standings"}};
    sheet.push_back(PictureAt(10));
    EXPECT_EQ(Reads("ov-row", "value"), "1,300");
    EXPECT_EQ(Reads("ov-row--last", "rank"), "12");

    Edit().Overlays.clear();
    for (int i = 0; const std::string_view layout : Templates) {
        const bool isStat = IsOneOf(CaptionedTemplates, layout);
        Edit().Overlays.push_back({.End = 20,
                                   .Kind = isStat ? Kind::Stat : Kind::Text,
                                   .Template = std::string(layout),
                                   .Text = "Big air",
                                   .Subtext = "dee",
                                   .Stat = "Score",
                                   .Theme = std::string(Themes[i % 10]),
                                   .Style = std::string(Styles[i % 6]),
                                   .Position = {0.17f + 0.33f * (i % 3), 0.14f + 0.24f * (i / 3)}});
        i++;
    }
    sheet.push_back(PictureAt(10));
    EXPECT_EQ(Reads("overlay--score", "label"), "12,500");
    EXPECT_EQ(Reads("overlay--commentary", "caption"), "Dee Torqvist");
}

TEST_F(ReplayPresentationTest, GraphicsAreMovedWithoutBeingBuiltAnewAndLeaveForAnInstantReplay) {
    Watch({480, 270});
    Edit().Overlays = {{.Start = 1, .End = 9, .Text = "Né\n👍🏽!", .In = Anim::LetterSlam},
                       {.End = 9, .Template = "commentary", .Text = "Unseen", .Auto = true}};
    PictureAt(0.5f);
    EXPECT_FALSE(camera->Compositor()->Overlay);
    sheet.push_back(PictureAt(3));
    const auto text = Graphic("is-split").shared_from_this();
    EXPECT_EQ(text->FindAll({}, "overlay__letter").size(), 5u);

    Edit().Overlays[0].Position.x = 0.2f, Edit().Overlays[0].Color = {1, 0, 0};
    EXPECT_GT(Difference(sheet[0], PictureAt(3)), 0.2);
    EXPECT_EQ(&Graphic("is-split"), text.get());

    Edit().Repeats = {{.From = 1, .To = 4, .At = 5}};
    player->PlayRepeat(Edit().Repeats[0], 3), Run(0.1);
    EXPECT_TRUE(text->Has("overlay--off"));
    EXPECT_TRUE(camera->Compositor()->Overlay) << "the badge that says REPLAY";
}

Task<Response<StickerFrames>> ResolveSticker(std::string id, Cancel) {
    if (id == "test:broken") throw Error("It is broken");
    co_return StickerFrames{&Texture::Create(id, 64, 32), 8, 4, 2, 12, 1};
}

TEST_F(ReplayPresentationTest, StickersLoadLaterAndLogosTakeTheirShapes) {
    RegisterStickerSource("test:", ResolveSticker);
    const auto race = made_up::DragRace();
    race->Meta.LeagueLogoUrl = "file:///etc/passwd";
    Watch({960, 540}, race);
    const Image plain = PictureAt(3);
    for (const char* media : {"test:broken", "no such picture", "test:sheet"})
        Edit().Overlays.push_back({.End = 9, .Kind = Kind::Image, .Media = media, .Position = {0.5f, 0.9f}, .Scale = 0.5f});
    EXPECT_FALSE(camera->Compositor()->OverlayLayer()->IsReady());
    EXPECT_GT(Difference(PictureAt(3), plain), 0.5);
    EXPECT_TRUE(camera->Compositor()->OverlayLayer()->IsReady());

    for (int i = 0; i < 21; i++)
        Edit().Overlays.push_back({.End = 9,
                                   .Kind = Kind::Logo,
                                   .Logo = std::string(BuiltInLogos[i % 3]),
                                   .LogoShape = std::string(LogoShapes[i % 7]),
                                   .LogoFit = std::string(LogoFits[i / 7]),
                                   .LogoBacking = std::string(LogoBackings[(i + i / 7) % 3]),
                                   .Position = {0.1f + 0.135f * (i % 7), 0.15f + 0.22f * (i / 7)}});
    sheet.push_back(PictureAt(3));
}

TEST_F(ReplayPresentationTest, AnUprightEditIsPillarboxedAndTheCameraGoesWithTheReplay) {
    Watch({480, 270});
    Edit().Aspect = ReplayAspect::Portrait;
    camera->PreviewRect = {0, 0, 480, 270};
    camera->Direct(Edit(), 0, 14);
    for (const float time : {1.3f, 4.f, 9.f, 13.f}) sheet.push_back(PictureAt(time));
    EXPECT_NEAR(camera->Camera()->Aspect(), 9 / 16.f, 0.01f);
    EXPECT_EQ(int(sheet[1].bytes[0]), 17);
    EXPECT_TRUE(Graphic("is-portrait").OnPanel());
    camera->Release(), player->End(), Frame();
    EXPECT_TRUE(Camera::All().empty() && doc::Document::All().empty());
}

TEST(OverlayMotion, IsTheSameEachTimeAndLeavesTheWayItCame) {
    EXPECT_NEAR(overlays::Hash(13, 0), 0.904354f, 1e-6f);
    const ReplayOverlay slide{.In = Anim::Pop, .Out = Anim::SlideLeft},
        typed{.In = Anim::Typewriter, .Out = Anim::Typewriter};
    EXPECT_NEAR(WholePose(slide, Phases(slide, 0, 0.175f, 5), 1920, 0).Scale.x, 1.0876975f, 1e-5f);
    EXPECT_GT(WholePose(slide, Phases(slide, 0, 5, 0.1f), 1920, 0).Offset.x, 100);
    const Phases leaving(typed, 10, 5, 0.2f);
    EXPECT_EQ(LetterPose(typed, leaving, 0, 10, 0).Alpha + LetterPose(typed, leaving, 9, 10, 0).Alpha, 1);
    EXPECT_EQ(ClockText(83.456f) + ClockText(-5) + ClockText(0.125f), "1:23.460:00.000:00.12");
}

}  // namespace
}  // namespace game
