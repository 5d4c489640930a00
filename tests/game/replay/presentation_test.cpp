// Tests how a replay looks. All pictures are saved in build/pictures, for people who want to look at them.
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

// The mean difference of the pictures' colours, 0 to 255.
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
        player_ = &ReplayPlayer::Begin(recording, LoadedRootSet());
        player_->playing = false;
        camera_ = &ReplayCamera::Attach(*player_);
    }

    void TearDown() override {
        if (camera_) camera_->Release(), player_->End(), Frame();
        EXPECT_EQ(complaints_, "");
        if (!sheet_.empty()) SaveSheet();
    }

    Image PictureAt(float time) {
        player_->SetTime(time);
        Frame(), Frame(), Frame();
        const DrawInto screen(nullptr);
        return Graphics::Read({0, 0, Graphics::Picture().Width(), Graphics::Picture().Height()});
    }

    void SaveSheet() const {
        const int across = std::min<int>(sheet_.size(), 1920 / sheet_[0].width),
                  down = int(sheet_.size() + across - 1) / across;
        Image all{across * sheet_[0].width, down * sheet_[0].height, Format::Colour, {}};
        all.bytes.resize(4uz * all.width * all.height);
        for (int i = 0; const Image& one : sheet_) {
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

    ReplayEdit& Edit() const { return player_->Edit(); }
    Element& Graphic(std::string_view cls) const {
        return Part(*camera_->Camera()->GetObject().Get<doc::Document>(Where::Below)->Root(), {}, cls);
    }
    std::string Reads(std::string_view cls, std::string_view label) const { return LabelIn(Graphic(cls), label).Get(); }

    Ref<ReplayPlayer> player_;
    Ref<ReplayCamera> camera_;
    std::vector<Image> sheet_;
    std::string complaints_;
    const Subscription listening_ = Log::Listen(ListenOn::MainThread, [this](const LogEntry& entry) {
        if (entry.kind != LogKind::Info) complaints_ += entry.Text() + "\n";
    });
};

TEST_F(ReplayPresentationTest, EveryTransitionLeadsFromOneShotToTheNext) {
    Watch({240, 135});
    const ReplayCameraRegion chase{0, 14, ReplayCameraMode::Chase},
        wide{0, 14, ReplayCameraMode::Cinematic, 0, ReplayShot::Wide, {0, 25, -20}, 1, 60};
    const auto alone = [&](const ReplayCameraRegion& shot) { return Edit().cameraRegions = {shot}, PictureAt(1); };
    const Image before = alone(chase), after = alone(wide);
    ASSERT_GT(Difference(before, after), 10);
    Edit().cameraRegions = {chase, wide};
    Edit().cameraRegions[0].end = 0.5f;
    for (int type = 1; type <= int(ReplayTransitionType::StingerChevrons); type++) {
        SCOPED_TRACE(type);
        Edit().transitions = {{0.5f, ReplayTransitionType(type), 1}};
        EXPECT_LT(Difference(PictureAt(0.5f), before), 2.5);
        EXPECT_LT(Difference(PictureAt(1.499f), after), 2.5);
        const Image& middle = sheet_.emplace_back(PictureAt(0.93f));
        EXPECT_GT(std::min(Difference(middle, before), Difference(middle, after)), 0.2);
    }
}

TEST_F(ReplayPresentationTest, EveryEffectAndLookShowsAndWithoutAnyTheCompositorRests) {
    Watch({240, 135});
    camera_->Camera()->SetBackground({0.75f, 0.87f, 1});
    const Image plain = sheet_.emplace_back(PictureAt(6.1f));
    EXPECT_FALSE(camera_->Compositor()->Enabled());
    for (int type = 0; type <= int(ReplayEffectType::Freeze); type++) {
        Edit().effects = {{5.9f, 6.5f, ReplayEffectType(type)}};
        const double change = Difference(sheet_.emplace_back(PictureAt(6.1f)), plain);
        // Motion blur isn't visible without motion.
        if (ReplayEffectType(type) != ReplayEffectType::MotionBlur) EXPECT_GT(change, 0.1) << type;
    }
    Edit().effects.clear();
    for (const std::string_view look : std::span(LookPresets).subspan(1)) {
        Edit().look.preset = look;
        EXPECT_GT(Difference(sheet_.emplace_back(PictureAt(6.1f)), plain), 1) << look;
    }
}

TEST_F(ReplayPresentationTest, WidgetsTellWhatTheRecordingSays) {
    const auto race = made_up::DragRace();
    race->meta.playerName = "Sam <b>Lee Jones", race->meta.levelName = "County Fair", race->meta.levelAuthor = "Dee",
    race->meta.score = 12500;
    race->meta.edit.branding.ticker = "Gravelmaw takes the county fair by half a second";
    for (int i = 0; i < 14; i++) race->meta.standings.push_back({"Driver " + std::to_string(i), "Truck", 100 * i, i == 2});
    race->trucks[0].damage.Record(0, 750), race->trucks[0].combo.Record(0, 4);
    Watch({960, 540}, race);
    const auto live = [](const char* channel, Vec2 at) {
        return ReplayOverlay{.end = 20, .kind = Kind::Live, .stat = channel, .position = at};
    };

    Edit().overlays = {live("Scorebug", {0, 0}),
                       live("Driver", {0, 0.8f}),
                       live("Minimap", {1, 0}),
                       live("Telemetry", {0.62f, 0}),
                       live("Ticker", {0.5f, 1}),
                       live("Speed", {0, 0.4f}),
                       live("Damage", {0.25f, 0.4f}),
                       live("Combo", {0.42f, 0.4f}),
                       live("Handle", {0.5f, 0.6f}),
                       {.end = 20, .kind = Kind::Camera, .templateName = "chase", .position = {0.8f, 0.7f}, .scale = 0.32f}};
    sheet_.push_back(PictureAt(7.36f));
    EXPECT_EQ(Reads("ov-scorebug", "clock"), "0:05.3");
    EXPECT_EQ(Reads("ov-scorebug", "stat"), "P1/2");
    EXPECT_EQ(Reads("ov-inset", "driver"), "Digger");
    EXPECT_EQ(Reads("ov-handle", "handle"), "@Sam<b>LeeJones");
    EXPECT_TRUE(Graphic("ov-chip").Parent() && Graphic("is-critical").Has("ov-chip"));
    EXPECT_NEAR(Graphic("ov-scorebug").World().x, 96, 1) << "inside the safe part of the picture";

    Edit().overlays = {live("Open", {0.5f, 0.5f}), {.end = 20, .kind = Kind::Board, .stat = "Race"}};
    sheet_.push_back(PictureAt(13.9f));
    EXPECT_EQ(Reads("ov-open", "driver-name"), "Jones");
    EXPECT_EQ(Reads("is-winner", "value"), "0:09.50");
    EXPECT_EQ(Reads("ov-row--last", "name"), "Rival");

    Edit().overlays = {{.end = 20, .kind = Kind::Board, .stat = "Standings"}};
    sheet_.push_back(PictureAt(10));
    EXPECT_EQ(Reads("ov-row", "value"), "1,300");
    EXPECT_EQ(Reads("ov-row--last", "rank"), "12");

    Edit().overlays.clear();
    for (int i = 0; const std::string_view layout : Templates) {
        const bool isStat = IsOneOf(CaptionedTemplates, layout);
        Edit().overlays.push_back({.end = 20,
                                   .kind = isStat ? Kind::Stat : Kind::Text,
                                   .templateName = std::string(layout),
                                   .text = "Big air",
                                   .subtext = "dee",
                                   .stat = "Score",
                                   .theme = std::string(Themes[i % 10]),
                                   .style = std::string(Styles[i % 6]),
                                   .position = {0.17f + 0.33f * (i % 3), 0.14f + 0.24f * (i / 3)}});
        i++;
    }
    sheet_.push_back(PictureAt(10));
    EXPECT_EQ(Reads("overlay--score", "label"), "12,500");
    EXPECT_EQ(Reads("overlay--commentary", "caption"), "Dee Torqvist");
}

TEST_F(ReplayPresentationTest, GraphicsAreMovedWithoutBeingBuiltAnewAndLeaveForAnInstantReplay) {
    Watch({480, 270});
    Edit().overlays = {{.start = 1, .end = 9, .text = "Né\n👍🏽!", .in = Anim::LetterSlam},
                       {.end = 9, .templateName = "commentary", .text = "Unseen", .automatic = true}};
    PictureAt(0.5f);
    EXPECT_FALSE(camera_->Compositor()->overlay);
    sheet_.push_back(PictureAt(3));
    const auto text = Graphic("is-split").shared_from_this();
    EXPECT_EQ(text->FindAll({}, "overlay__letter").size(), 4u);

    Edit().overlays[0].position.x = 0.2f, Edit().overlays[0].color = {1, 0, 0};
    EXPECT_GT(Difference(sheet_[0], PictureAt(3)), 0.2);
    EXPECT_EQ(&Graphic("is-split"), text.get());

    Edit().repeats = {{.from = 1, .to = 4, .at = 5}};
    player_->PlayRepeat(0, 3), Run(0.1);
    EXPECT_TRUE(text->Has("overlay--off"));
    EXPECT_TRUE(camera_->Compositor()->overlay) << "the badge that says REPLAY";
}

TEST_F(ReplayPresentationTest, ALongTextTakesSeveralLinesInsteadOfLeavingThePicture) {
    Watch({480, 270});
    for (const Anim in : {Anim::Fade, Anim::LetterSlam})
        Edit().overlays.push_back({.end = 9,
                                   .templateName = "title",
                                   .text = "The longest jump that anybody has ever seen in this stadium",
                                   .scale = 1.5f,
                                   .in = in});
    PictureAt(3);
    for (int overlay : {0, 1}) {
        const Rect place = camera_->Compositor()->OverlayLayer()->PlaceOf(overlay).value();
        EXPECT_GT(place.x, 0);
        EXPECT_LT(place.x + place.width, 1920);
        EXPECT_GT(place.height, 500);
    }
}

TEST_F(ReplayPresentationTest, AnInstantReplayThatIsShownTwiceHasAnotherAngleTheSecondTime) {
    Watch({480, 270});
    Edit().repeats.assign(2, {.from = 1, .to = 4, .at = 5, .shot = ReplayShot::Wide, .truck = 0});
    const auto standsAt = [&](int showing) {
        player_->PlayRepeat(showing, 2), Frame();
        // Jumps back in time, as from the end of one repeat to the start of the next.
        player_->PlayRepeat(showing, 1), Frame();
        return camera_->Camera()->GetTransform().Position();
    };
    const Vec3 first = standsAt(0);
    EXPECT_GT(Distance(first, standsAt(1)), 5);
}

Task<Response<StickerFrames>> ResolveSticker(std::string id, Cancel) {
    if (id == "test:broken") throw Error("It is broken");
    co_return StickerFrames{&Texture::Create(id, 64, 32), 8, 4, 2, 12, 1};
}

TEST_F(ReplayPresentationTest, StickersLoadLaterAndLogosTakeTheirShapes) {
    RegisterStickerSource("test:", ResolveSticker);
    const auto race = made_up::DragRace();
    race->meta.leagueLogoUrl = "file:///etc/passwd";
    Watch({960, 540}, race);
    const Image plain = PictureAt(3);
    for (const char* media : {"test:broken", "no such picture", "test:sheet"})
        Edit().overlays.push_back({.end = 9, .kind = Kind::Image, .media = media, .position = {0.5f, 0.9f}, .scale = 0.5f});
    EXPECT_FALSE(camera_->Compositor()->OverlayLayer()->IsReady());
    EXPECT_GT(Difference(PictureAt(3), plain), 0.5);
    EXPECT_TRUE(camera_->Compositor()->OverlayLayer()->IsReady());

    for (int i = 0; i < 21; i++)
        Edit().overlays.push_back({.end = 9,
                                   .kind = Kind::Logo,
                                   .logo = std::string(BuiltInLogos[i % 3]),
                                   .logoShape = std::string(LogoShapes[i % 7]),
                                   .logoFit = std::string(LogoFits[i / 7]),
                                   .logoBacking = std::string(LogoBackings[(i + i / 7) % 3]),
                                   .position = {0.1f + 0.135f * (i % 7), 0.15f + 0.22f * (i / 7)}});
    sheet_.push_back(PictureAt(3));
}

TEST_F(ReplayPresentationTest, AnUprightEditIsPillarboxedAndTheCameraGoesWithTheReplay) {
    Watch({480, 270});
    Edit().aspect = ReplayAspect::Portrait;
    camera_->previewRect = {0, 0, 480, 270};
    camera_->Direct(Edit(), 0, 14);
    for (const float time : {1.3f, 4.f, 9.f, 13.f}) sheet_.push_back(PictureAt(time));
    EXPECT_NEAR(camera_->Camera()->Aspect(), 9 / 16.f, 0.01f);
    EXPECT_EQ(int(sheet_[1].bytes[0]), 17);
    EXPECT_TRUE(Graphic("is-portrait").OnPanel());
    camera_->Release(), player_->End(), Frame();
    EXPECT_TRUE(Camera::All().empty() && doc::Document::All().empty());
}

TEST(OverlayMotion, IsTheSameEachTimeAndLeavesTheWayItCame) {
    for (int letter = 0; letter < 20; letter++) {
        const float luck = overlays::Hash(13, letter);
        EXPECT_TRUE(luck >= 0 && luck < 1 && luck == overlays::Hash(13, letter) && luck != overlays::Hash(14, letter));
    }
    const ReplayOverlay slide{.in = Anim::Pop, .out = Anim::SlideLeft},
        typed{.in = Anim::Typewriter, .out = Anim::Typewriter};
    EXPECT_GT(WholePose(slide, Phases(slide, 0, 0.175f, 5), 1920, 0).scale.x, 1) << "it pops up larger than it stays";
    EXPECT_EQ(WholePose(slide, Phases(slide, 0, 4, 5), 1920, 0).scale.x, 1);
    EXPECT_GT(WholePose(slide, Phases(slide, 0, 5, 0.1f), 1920, 0).offset.x, 100);
    const Phases leaving(typed, 10, 5, 0.2f);
    EXPECT_EQ(LetterPose(typed, leaving, 0, 10, 0).alpha + LetterPose(typed, leaving, 9, 10, 0).alpha, 1);
    EXPECT_EQ(ClockText(83.456f) + ClockText(-5) + ClockText(0.125f), "1:23.460:00.000:00.12");
}

}  // namespace
}  // namespace game
