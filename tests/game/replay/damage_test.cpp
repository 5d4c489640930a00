#include "game/framework/io/deflate.h"
#include "game/replay/file/coding.h"
#include "game/replay/recording/highlights.h"
#include "tests/chance.h"
#include "tests/game/replay/sample_recording.h"

// Replays may come from strangers, so a damaged one must be safe to use. test_strangers_files runs this with sanitizers,
// which find errors. It runs only there: in test_game, where the engine hasn't been started, the data would lack the part
// "Repeats", behind which the damage begins.
#if __has_feature(address_sanitizer)
namespace game {
namespace {

using namespace engine;

// Damages the data before it is compressed, so that the damage reaches the reader.
class DamagedReplay : public testing::Test {
protected:
    DamagedReplay() {
        const auto sample = SampleRecording(30);
        sample->meta = {};
        file_ = sample->ToBytes();
        body_ = *Inflate(Span(file_).subspan(8), 1 << 24);
    }
    Bytes Packed() const {
        ReplayFile::Writer file;
        file.Append(AsBytes("KRBR"));
        file.Raw(int32_t(ReplayRecording::FormatVersion));
        file.Append(Deflate(body_, Packing::Fastest));
        return file.bytes;
    }

    Bytes file_, body_;
};

TEST_F(DamagedReplay, IsNoneWhenItIsCutShort) {
    for (std::size_t size = 0; size < file_.size(); size += 7)
        EXPECT_FALSE(ReplayRecording::FromBytes(Span(file_).first(size)).Success());
}

TEST_F(DamagedReplay, ByChanceIsRefusedOrCanBeWatched) {
    const Bytes whole = body_;
    const auto afterJson = AsText(body_).find("\"Repeats\"");
    int accepted = 0, refused = 0;
    ByChance(10'000, [&](std::mt19937& random) {
        body_ = whole;
        for (auto i = random() % 3 + 1; i > 0; i--)
            body_[afterJson + random() % (body_.size() - afterJson)] = std::byte(random());
        const auto read = ReplayRecording::FromBytes(Packed()).Value();
        ++(read ? accepted : refused);
        if (!read) return;
        for (const ReplayEvent& event : read->events)
            if (event.keyframe && event.keyframe->meshState) event.keyframe->meshState->State();
        const auto show = ReplayRecording::Compile(std::vector{read, read});
        ReplayHighlights::Compute(*show);
        for (float time : {0.f, 0.5f, 1.3f, 99.f}) {
            Vec3 position;
            Quat rotation;
            bool countdown;
            for (const ReplayTrack& track : show->tracks) track.Sample(*show, time, position, rotation);
            ASSERT_TRUE(std::isfinite(position.x + rotation.w + show->SpeedAt(0, time) + show->DamageAt(0, time)));
            show->ClockAt(time, countdown);
        }
    });
    EXPECT_GT(accepted, 0);
    EXPECT_GT(refused, 0);
}

}  // namespace
}  // namespace game
#endif
