#include "engine/render/image.h"
#include "engine/types/codec.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/replay/film/clip.h"
#include "game/replay/film/mix.h"
#include "game/replay/film/mp4_encoder.h"
#include "game/replay/film/subtitles.h"
#include "game/replay/library/frame_sheet.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game::ReplayFilm {
namespace {

TEST(ReplayFilmTest, CaptionsFollowTheFilmAndNotTheRecording) {
    ReplayEdit edit;
    edit.speeds = {{0, 2, 0.5f}};                                // two seconds take four seconds
    edit.repeats = {{.from = 3, .to = 4, .at = 5, .speed = 1}};  // one second is shown twice
    edit.teaser = {.start = 1, .end = 2, .speed = 1, .enabled = true};
    edit.overlays = {{.start = 4, .end = 6, .text = "Big\n\n  air", .subtext = " "},
                     {.start = -1, .end = 1, .text = "Go"},
                     {.start = 3, .end = 3.5f, .templateName = "commentary", .text = "Look at that!"},
                     {.start = 9, .end = 10, .text = "Cut away"},
                     {.start = 1, .end = 2, .kind = ReplayOverlayKind::Stat, .text = "A number"}};
    EXPECT_EQ(CaptionsSrt(edit, 0, 8),
              "1\r\n00:00:01,000 --> 00:00:03,000\r\nGo\r\n\r\n"
              "2\r\n00:00:06,000 --> 00:00:06,500\r\nLook at that!\r\n\r\n"
              "3\r\n00:00:07,000 --> 00:00:08,000\r\nBig\r\nair\r\n\r\n"
              "4\r\n00:00:09,000 --> 00:00:10,000\r\nBig\r\nair\r\n\r\n");
    edit.commentaryOn = false, edit.exporting.overlays = false;
    EXPECT_EQ(CaptionsSrt(edit, 0, 8), "");
    EXPECT_EQ(SrtTime(3725.5f), "01:02:05,500");
    EXPECT_EQ(SrtTime(-1), "00:00:00,000");
}

TEST(ReplayFilmTest, AClipHoldsTheThirtySecondsWithTheMostToSee) {
    ReplayRecording run;
    for (int tick = 0; tick <= 100; tick++) run.tickTimes.push_back(float(tick));
    run.meta.highlights = {{"air", 10, 1, 15}, {"flip", 50, 1, 10}, {"hit", 62, 1, 10}};
    EXPECT_NEAR(ClipOf(run).trimStart, 48, 0.01);
    EXPECT_NEAR(ClipOf(run).trimEnd, 78, 0.01);
    run.meta.edit.speeds = {{50, 60, 0.35f}};  // in slow motion, the flip fills the whole clip
    EXPECT_NEAR(ClipOf(run).trimStart, 8, 0.01);
    run.meta.highlights.clear();
    EXPECT_NEAR(ClipOf(run).trimStart, 70, 0.01);
    run.meta.edit.trimStart = 80;
    EXPECT_EQ(ClipOf(run), run.meta.edit);
    run.meta.edit.trimStart = 0;
    run.meta.highlights = {{"air", 83, 1, 15}};
    run.meta.edit.repeats = {{.from = 80, .to = 83, .at = 100, .speed = 0.25f}};
    EXPECT_NEAR(ClipOf(run).trimStart, 82, 0.01) << "the replay would not fit behind two seconds of run-up";
    EXPECT_EQ(ClipOf(run).trimEnd, 100);
}

TEST(ReplayFilmTest, EachSoundFileHoldsItsLayerAlone) {
    ReplayEdit edit;
    edit.audio = {{.start = 0, .end = 5, .song = "a"}};
    edit.sounds = {{1, "voice:brian/1"}, {2, "air_horn"}};
    edit.crowd = {{0, 1}};
    for (const StemFile& file : StemFiles) {
        SCOPED_TRACE(file.file);
        EXPECT_TRUE(Carries(edit, file.stem));
        const ReplayEdit mixed = Mixed(edit, int(file.stem), true);
        EXPECT_EQ(mixed.gameVolume > 0, file.stem == Stem::Game);
        EXPECT_EQ(mixed.audio[0].volume > 0, file.stem == Stem::Music);
        EXPECT_FALSE(mixed.audio[0].duck);
        EXPECT_EQ(mixed.crowdOn, file.stem == Stem::Crowd);
        EXPECT_EQ(mixed.sounds.size(), file.stem == Stem::Voice || file.stem == Stem::Effects);
    }
    EXPECT_EQ(Mixed(edit, MixOf(edit.exporting), false), edit);
    edit.commentaryOn = false, edit.sounds.pop_back(), edit.crowdVolume = 0;
    for (const Stem stem : {Stem::Voice, Stem::Effects, Stem::Crowd}) EXPECT_FALSE(Carries(edit, stem)) << int(stem);
}

class ReplayEncoderTest : public EngineTest {
protected:
    ReplayEncoderTest() : EngineTest({.content = {"content"}, .firstScene = false}) {}

    // Settings for a small film, which ffmpeg then reads again.
    static ReplayMp4Encoder::Settings Small(const Path& path) {
        return {.path = path, .width = 64, .height = 32, .fps = 30, .videoBitrate = 1'000'000};
    }
};

TEST_F(ReplayEncoderTest, SettingsThatMakeNoFilmSayWhy) {
    using Settings = ReplayMp4Encoder::Settings;
    const std::pair<void (*)(Settings&), const char*> kWrong[] = {
        {[](Settings& s) { s.path.clear(); }, "Settings.Path is empty."},
        {[](Settings& s) { s.width = 63; }, "Frame size 63x32 must be positive and even."},
        {[](Settings& s) { s.fps = 0; }, "Fps (0) and VideoBitrate (1000000) must be positive."},
        {[](Settings& s) { s.audioChannels = -1; }, "AudioChannels must be 0, 1 or 2 (got -1)."},
        {[](Settings& s) { s.audioChannels = 2; }, "AudioSampleRate (0) and AudioBitrate (0) must be positive."},
        {[](Settings& s) { s.alpha = true; }, "This device cannot encode video with an alpha channel."}};
    for (const auto& [spoil, why] : kWrong) {
        Settings settings = Small(folder_ / "film.mp4");
        spoil(settings);
        EXPECT_TRUE(MessageOf(ReplayMp4Encoder::Begin(settings).Exception()).starts_with(why)) << why;
    }
}

TEST_F(ReplayEncoderTest, AFilmThatIsLeftHalfwayLeavesNoFile) {
    RenderTexture& picture = RenderTexture::Create("picture", {.width = 64, .height = 32});
    const Path path = folder_ / "films/film.mp4";
    {
        const auto film = ReplayMp4Encoder::Begin(Small(path)).Value();
        ASSERT_TRUE(film);
        for (int i = 0; i < 8; i++) ASSERT_TRUE(film->AppendFrame(&picture).Success());
        EXPECT_EQ(MessageOf(film->AppendAudio({}).Exception()), "The encoder was started without an audio track.");
    }
    EXPECT_TRUE(std::filesystem::is_empty(path.parent_path()));

    const auto film = ReplayMp4Encoder::Begin(Small(path)).Value();
    for (int i = 0; i < 8; i++) ASSERT_TRUE(film->AppendFrame(&picture).Success());
    ASSERT_TRUE(film->Finish().Success());
    EXPECT_GT(std::filesystem::file_size(path), 500u);
    EXPECT_EQ(MessageOf(film->Finish().Exception()), "The encoder has already finished.");
}

TEST(FrameSheetTest, AnAnimationKeepsItsTimeAndItsEdges) {
    const auto frame = [](std::byte red, float seconds) {
        Image image{4, 2, Format::Colour, Bytes(32)};
        image.bytes[0] = red, image.bytes[3] = std::byte(255);  // one opaque pixel in the lower left corner
        return GifFrame{std::move(image), seconds};
    };
    const std::vector<GifFrame> gif{frame(std::byte(200), 0.9f), frame(std::byte(100), 0.1f)};
    const FrameSheet::Packed sheet = FrameSheet::Pack(gif, 30, 2);
    EXPECT_EQ(sheet.frames, 2);
    EXPECT_FLOAT_EQ(sheet.fps, 2);
    ASSERT_EQ(sheet.image.width, 8);
    ASSERT_EQ(sheet.image.height, 3);
    for (const int cell : {0, 1}) {  // halfway through, the first picture is still shown
        const std::byte* pixel = &sheet.image.bytes[std::size_t((8 + 4 * cell + 1) * 4)];
        EXPECT_EQ(int(pixel[0]), 200) << "what is transparent darkens nothing";
        EXPECT_EQ(int(pixel[3]), 63);
    }
    const Image narrow = FrameSheet::Downscaled({1500, 10, Format::Colour, Bytes(60000)}, 1024);
    EXPECT_EQ(narrow.width, 1024);
    EXPECT_EQ(narrow.height, 7);
    EXPECT_THROW(FrameSheet::Pack({}, 30, 256), FormatError);
}

}  // namespace
}  // namespace game::ReplayFilm
