#include "engine/core/random.h"
#include "engine/render/image.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/io/deflate.h"
#include "game/replay/file/coding.h"
#include "game/replay/library/replay_library.h"
#include "tests/engine_test.h"
#include "tests/game/replay/sample_recording.h"

using namespace engine;

namespace game {
namespace {

class ReplayFileTest : public EngineTest {
protected:
    static Bytes FileOf(int32_t version, Span body) {
        ReplayFile::Writer file;
        file.Append(AsBytes("KRBR"));
        file.Raw(version);
        file.Append(Deflate(body, Packing::Fastest));
        return file.bytes;
    }
    static Bytes BodyOf(Span file) { return *Inflate(file.subspan(8), 1 << 24); }
    static std::string ErrorOf(Span file) { return MessageOf(ReplayRecording::FromBytes(file).Exception()); }
};

TEST_F(ReplayFileTest, ARecordingSurvivesItsFile) {
    const auto made = SampleRecording(200);
    const auto read = ReplayRecording::FromBytes(made->ToBytes()).Value();
    ASSERT_TRUE(read);
    EXPECT_EQ(read->meta, made->meta);
    for (float time = -1; time < 9; time += 0.13f) {
        for (int track : {0, 1}) {
            Vec3 positions[2];
            Quat rotations[2];
            made->tracks[track].Sample(*made, time, positions[0], rotations[0]);
            read->tracks[track].Sample(*read, time, positions[1], rotations[1]);
            EXPECT_LT(Distance(positions[0], positions[1]), 0.001f);
            EXPECT_LT(Angle(rotations[0], rotations[1]), 0.2f);
        }
        bool countdown;
        EXPECT_NEAR(read->ClockAt(time, countdown), 60 - std::max(0.f, time), 1e-4);
        EXPECT_EQ(read->ScoreAt(0, time + 0.001f), made->ScoreAt(0, time + 0.001f));
    }
    ReplayTruck::ForEachList([](const auto& is, const auto& was) { EXPECT_EQ(is, was); }, read->trucks[0], made->trucks[0]);
    ASSERT_EQ(read->events.size(), 6u);
    EXPECT_EQ(read->events[0].keyframe->hangingSeqs, made->events[0].keyframe->hangingSeqs);
    EXPECT_EQ(read->events[1].hit.power, 0.9f);
    EXPECT_EQ(read->events[2].b, 1 << 16 | 2);
    EXPECT_EQ(read->events[4].text, "big_air");
    EXPECT_EQ(read->level->objects[0].cell[1], -2);
}

TEST_F(ReplayFileTest, LongTextsAreCutBetweenTwoLetters) {
    const auto made = SampleRecording(20);
    std::string endless = "x";
    while (endless.size() < 100'000) endless += "ö";
    made->trucks[0].name = made->trucks[0].playerName = made->events[4].text = endless;
    made->meta.playerName = made->meta.edit.branding.ticker = endless;
    made->meta.standings = {{endless}};
    made->meta.edit.overlays.assign(500, {.text = endless.substr(0, 2001)});
    const auto read = ReplayRecording::FromBytes(made->ToBytes()).Value();
    ASSERT_TRUE(read);
    const ReplayMeta& meta = read->meta;
    for (const std::string& text : {read->trucks[0].name, read->trucks[0].playerName, read->events[4].text, meta.playerName,
                                    meta.edit.branding.ticker, meta.standings[0].name, meta.edit.overlays[0].text})
        EXPECT_EQ(text, endless.substr(0, 999));
    EXPECT_EQ(meta.edit.overlays.size(), 100u);  // each with 100,000 bytes
}

TEST_F(ReplayFileTest, WrecksAreKeptAsWhatHasChangedSinceTheLastKeyframe) {
    const auto made = SampleRecording(100);
    made->events.clear();
    Random random(1);
    Bytes wreck(50'000);
    for (std::byte& part : wreck) part = std::byte(random.Range(0, 256));
    StateLayer::Shared latest;
    for (int tick = 0; tick < 100; tick++) {
        wreck[std::size_t(tick) * 400] ^= std::byte(1);
        latest = StateLayer::Of(wreck, latest);
        if (tick < 50) continue;  // as if the start had been cut off, on which the remaining samples depend
        const auto keyframe = std::make_shared<ReplayKeyframe>(ReplayKeyframe{{0}, latest, {}, {0}, {{}}});
        made->events.push_back({.tick = tick, .type = ReplayEventType::Keyframe, .keyframe = keyframe});
    }
    const Bytes file = made->ToBytes();
    EXPECT_LT(file.size(), 8 * wreck.size());
    const auto read = ReplayRecording::FromBytes(file).Value();
    ASSERT_TRUE(read);
    for (std::size_t i = 0; i < made->events.size(); i++)
        EXPECT_EQ(read->events[i].keyframe->meshState->State(), made->events[i].keyframe->meshState->State());
    EXPECT_EQ(read->events.back().keyframe->meshState->State(), wreck);
}

// An edit from a stranger can contain any numbers. Its times decide the size of tables, and its kinds are used as indices.
TEST_F(ReplayFileTest, AnEditThatNoEditorWroteIsBroughtIntoBounds) {
    const auto made = SampleRecording(50);
    ReplayEdit& edit = made->meta.edit;
    edit = {};
    edit.trimEnd = 1e6f;
    edit.speeds = {{-1e6f, 1e6f, -4}};
    edit.crowd = {{1e6f, 7}};
    edit.transitions = {{.time = 1, .type = ReplayTransitionType(200), .duration = 1e6f}};
    edit.audio = {{.start = 0, .end = 1e6f, .song = "a", .volume = 1e6f}};
    edit.overlays.assign(20'000, {.start = 1e6f, .end = -1, .scale = 1e6f});
    const auto read = ReplayRecording::FromBytes(made->ToBytes()).Value();
    ASSERT_TRUE(read);
    const ReplayEdit& tame = read->meta.edit;
    const float duration = read->Duration();
    EXPECT_EQ(tame.trimEnd, duration);
    EXPECT_EQ(tame.audio[0].end, duration);
    EXPECT_LE(tame.crowd[0].time, duration);
    EXPECT_LT(tame.SpeedTime(0, duration), 1000);
    EXPECT_EQ(tame.transitions[0].type, ReplayTransitionType::Cut);
    EXPECT_LT(tame.overlays.size(), 10'000u);
    EXPECT_LE(tame.overlays[0].start, tame.overlays[0].end);
}

TEST_F(ReplayFileTest, TheFirstVersionIsStillRead) {
    ReplayFile::Writer body;
    body.Text(R"({"LevelName":"Old","Edit":{"Speeds":[{"End":1,"Speed":0}]}})");
    body.Var(2), body.Zig(0), body.Zig(40'000);                                       // ticks
    body.Var(0), body.Var(0);                                                         // trucks, damaged meshes
    body.Var(1), body.Text("Arena:Ball#0"), body.Zig(-1), body.Zig(-1), body.Var(2);  // a track
    body.Var(0), body.Var(1);
    for (int delta : {1000, 0, 0, 500, 0, 0, /* rotations */ 0, 0, 0, 32767, 0, 32767, 0, -32767}) body.Zig(delta);
    body.Var(0);  // events
    const auto read = ReplayRecording::FromBytes(FileOf(1, body.bytes)).Value();
    ASSERT_TRUE(read);
    EXPECT_EQ(read->tracks[0].positions[1], (Vec3{1.5f, 0, 0}));
    EXPECT_EQ(read->tracks[0].rotations[1], (Quat{0, 1, 0, 0}));
    EXPECT_TRUE(std::isfinite(read->meta.edit.SpeedTime(0, 1))) << "a speed of 0 must not come through";
}

// A truck with a dent and a trick, in the format of each older version. If one byte too many is read, everything behind it
// is wrong.
TEST_F(ReplayFileTest, EachOlderVersionIsReadWithAllThatItHas) {
    const Bytes wreck(40, std::byte(7));
    for (int version = 1; version <= 6; version++) {
        SCOPED_TRACE(version);
        ReplayFile::Writer body;
        const auto samples = [&](int lists) {
            for (; lists > 0; lists--) body.Zig(50), body.Zig(-10);
        };
        body.Text(R"({"LevelName":"Old"})");
        body.Var(2), body.Zig(0), body.Zig(40'000);     // ticks
        body.Var(1), body.Text("Maw"), body.Raw(true);  // trucks
        if (version >= 2) body.Text("Ann");
        body.NoBlob(), body.Var(0), body.Zig(-1), body.Var(2);
        samples(4), body.Raw(uint16_t(0x0F0F));
        samples(4 * (version >= 3 ? 3 : 2));  // version 3 added the dust of the wheels
        for (int channel = 0; channel < 4 && version >= 4; channel++) body.Var(1), body.Var(1), body.Zig(500 + channel);
        if (version >= 4) body.Raw(9.5f);
        body.Var(1), body.Zig(0), body.Zig(2), body.Text("Body#1");  // the parts that can have dents
        if (version >= 3) body.Var(1), body.Text("Arena:Pane#4");    // props
        body.Var(0);                                                 // tracks
        body.Var(2), body.Var(0), body.Raw(ReplayEventType::Keyframe), body.Zig(0);
        body.Var(1), body.Var(0), body.Var(0), body.Var(0), body.Blob(Deflate(wreck, Packing::Fastest)), body.NoBlob();
        body.Var(1), body.Raw(ReplayEventType::Trick), body.Zig(0), body.Text("big_air");
        if (version >= 4) body.Var(1), body.Var(0), body.Zig(60'000), body.Raw(ReplayRecording::ClockMode(-1, true));
        if (version >= 6) body.Raw(true), body.Raw(uint64_t(99)), body.Var(0);  // the objects in the level

        const auto read = ReplayRecording::FromBytes(FileOf(version, body.bytes));
        ASSERT_TRUE(read.Success()) << MessageOf(read.Exception());
        const ReplayRecording& film = *read.Value();
        EXPECT_EQ(film.trucks[0].playerName, version >= 2 ? "Ann" : "");
        EXPECT_EQ(film.ScoreAt(0, 0.04f), version >= 4 ? 500 : 0);
        EXPECT_EQ(film.events[0].keyframe->meshState->State(), wreck);
        EXPECT_EQ(film.events[1].text, "big_air");
        bool countdown = false;
        if (version >= 4) EXPECT_NEAR(film.ClockAt(0, countdown), 60, 1e-4);
        EXPECT_EQ(film.level ? film.level->fingerprint : 0, version >= 6 ? 99u : 0u);
    }
    EXPECT_TRUE(ReplayRecording::FromBytes(FileOf(8, BodyOf(SampleRecording(9)->ToBytes()))).Success());
}

TEST_F(ReplayFileTest, AShowHasOneTruckForThePlayerAndMendsItBetweenRounds) {
    const auto first = SampleRecording(100, "a"), second = SampleRecording(50, "b");
    first->meta.eventId = "event", first->meta.round = 1, second->meta.round = 2;
    const auto show = ReplayRecording::FromBytes(
                          ReplayRecording::WithRound(ReplayRecording::WithRound(nullptr, second).get(), first)->ToBytes())
                          .Value();
    ASSERT_TRUE(show);
    EXPECT_EQ(show->meta.id, "event");
    EXPECT_EQ(show->meta.score, 2400);
    ASSERT_EQ(show->trucks.size(), 1u);
    EXPECT_EQ(show->trucks[0].SampleCount(), 150);
    EXPECT_EQ(show->tracks.size(), 2u);
    EXPECT_NEAR(show->rounds[1].offset, first->Duration() + 0.05f, 1e-4);
    EXPECT_EQ(show->ScoreAt(0, show->rounds[1].offset), 0);
    std::vector<ReplayEventType> atStart;
    for (const ReplayEvent& event : show->events)
        if (event.tick == 100) atStart.push_back(event.type);
    using enum ReplayEventType;
    EXPECT_EQ(atStart, (std::vector{FailuresReset, Restore, Restore, Keyframe}));
}

TEST_F(ReplayFileTest, WhatIsNoReplaySaysWhy) {
    const auto sample = SampleRecording(10);
    ReplayFile::Writer nested;
    nested.Text("{}"), nested.Var(1), nested.Blob(ReplayRecording::WithRound(nullptr, sample)->ToBytes());
    sample->events[1].target = 2;

    EXPECT_EQ(ErrorOf({}), "Replay data is empty.");
    EXPECT_EQ(ErrorOf(AsBytes("something else")), "Not a replay file.");
    EXPECT_EQ(ErrorOf(FileOf(10, {})), "Unsupported replay version 10.");
    EXPECT_EQ(ErrorOf(FileOf(7, nested.bytes)), "Round 1 of the replay is unreadable.");
    EXPECT_EQ(ErrorOf(sample->ToBytes()), "The replay is damaged: the target of an event.");
    EXPECT_EQ(ErrorOf(FileOf(6, Bytes(80 << 20))), "The replay cannot be unpacked.");
}

// A few bytes in a file can stand for so many broken things that playing the replay would take very long.
TEST_F(ReplayFileTest, SoMuchNeverBreaks) {
    const auto isRead = [](ReplayEventType type, int count) {
        const auto made = SampleRecording(50);
        made->events.clear();
        for (int i = 0; i < count; i++) made->events.push_back({.tick = i / 1000, .type = type, .a = 4, .b = i});
        return !!ReplayRecording::FromBytes(made->ToBytes()).Value();
    };
    EXPECT_TRUE(isRead(ReplayEventType::Failure, 5000));
    EXPECT_TRUE(isRead(ReplayEventType::Hit, 5000));
    EXPECT_FALSE(isRead(ReplayEventType::Failure, 40'000));
    EXPECT_FALSE(isRead(ReplayEventType::Hit, 40'000));
    EXPECT_FALSE(isRead(ReplayEventType::Restore, 40'000));

    // A keyframe replaces only earlier hits of the same thing, so it doesn't help here.
    const auto keyed = SampleRecording(2000);
    const auto keyframe = std::make_shared<ReplayKeyframe>(ReplayKeyframe{{0, 1}, {}, {}, {0, 0}, {{}, {}}});
    const auto isReadWith = [&](int target, int inTick) {
        keyed->events.clear();
        for (int i = 0; i < 40'000; i++) {
            keyed->events.push_back({.tick = i / inTick, .type = ReplayEventType::Hit, .target = 1});
            if (i % 5000 == 0)
                keyed->events.push_back(
                    {.tick = i / inTick, .type = ReplayEventType::Keyframe, .target = target, .keyframe = keyframe});
        }
        return ReplayRecording::FromBytes(keyed->ToBytes()).Success();
    };
    EXPECT_TRUE(isReadWith(1, 100));
    EXPECT_FALSE(isReadWith(0, 100));
    EXPECT_FALSE(isReadWith(1, 10'000));

    const auto crowd = SampleRecording(10);
    crowd->trucks.resize(32, crowd->trucks[0]);
    EXPECT_TRUE(ReplayRecording::FromBytes(crowd->ToBytes()).Success());
    crowd->trucks.push_back(crowd->trucks[0]);
    EXPECT_EQ(ErrorOf(crowd->ToBytes()), "It has 33 trucks, of 32 at most.");
    EXPECT_EQ(ReplayLibrary::DecodeThumbnail(WritePng({.width = 8000, .height = 1, .bytes = Bytes(8000 * 4)})), nullptr);
}

// Each of these files has a few KB, but would have needed gigabytes or minutes.
TEST_F(ReplayFileTest, AStrangersFilmIsReckonedBeforeItIsLaidOut) {
    ReplayRecording show;
    for (int i = 0; i < 32; i++) {
        const auto round = std::make_shared<ReplayRecording>();
        round->tickTimes.assign(i % 31 ? 100 : 90'000, 0);
        ReplayTruck& truck = round->trucks.emplace_back();
        ReplayTruck::ForEachList([](auto& list) { list.emplace_back(); }, truck);
        show.rounds.emplace_back().source = round;
    }
    EXPECT_EQ(ErrorOf(show.ToBytes()), "It has 183000 ticks, of 100000 at most.");
    show.rounds.pop_back();
    EXPECT_TRUE(ReplayRecording::FromBytes(show.ToBytes()).Success());
    for (int i = 0; i < 3; i++)
        for (int truck = 0; truck < 31; truck++) {
            ReplayRecording& round = *show.rounds[std::size_t(i)].source;
            round.trucks.emplace_back(round.trucks[0]).name = std::to_string(100 * i + truck);
        }
    EXPECT_EQ(ErrorOf(show.ToBytes()), "It has 94 trucks in all rounds, of 64 at most.");

    ReplayFile::Writer states;
    states.Text("{}");
    for (int i = 0; i < 5; i++) states.Var(0);
    states.Var(1'000'000);
    for (int i = 0; i < 1'000'000; i++) states.Zig(-1), states.VarU(0), states.NoBlob();
    EXPECT_EQ(ErrorOf(FileOf(9, states.bytes)), "It has 1000000 states, of 500000 at most.");

    const auto made = SampleRecording(50);
    made->meta.highlights.resize(100'000), made->meta.standings.resize(100'000);
    made->meta.edit.repeats.resize(1000);
    for (int i = 0; i < 500; i++) {
        made->meta.edit.overlays.push_back({.end = 1, .kind = ReplayOverlayKind::Camera});
        made->meta.edit.overlays.push_back({.end = 1, .kind = ReplayOverlayKind::Image, .media = std::to_string(i)});
    }
    const ReplayMeta meta = ReplayRecording::FromBytes(made->ToBytes()).Value()->meta;
    EXPECT_LE(meta.highlights.size() + meta.standings.size() + meta.edit.repeats.size(), 2000u);
    std::set<std::string> pictures;
    int insets = 0;
    for (const ReplayOverlay& overlay : meta.edit.overlays)
        pictures.insert(overlay.media), insets += overlay.kind == ReplayOverlayKind::Camera && overlay.end > overlay.start;
    EXPECT_LE(pictures.size(), 51u);
    EXPECT_EQ(insets, 8);
}

TEST_F(ReplayFileTest, ATrucksPartsCannotLeadToOtherFolders) {
    TruckSpawnPayload payload;
    payload.chassis = "standard", payload.upgradePrefab = {{"", "engine_3"}};
    EXPECT_EQ(DeserializeSpawnPayload(SerializeSpawnPayload(payload)).upgradePrefab, payload.upgradePrefab);
    payload.body = "../UI/ui_pause";
    EXPECT_THROW(DeserializeSpawnPayload(SerializeSpawnPayload(payload)), Error);
}

}  // namespace
}  // namespace game
