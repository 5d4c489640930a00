#include <gtest/gtest.h>

#include "game/replay/viewer/timeline/timeline_view.h"

namespace game::ReplayEditing {
namespace {

float Free(float time) { return time; }

TEST(ReplayEditingTest, ARegionTakesThePlaceOfThoseItOverlaps) {
    ReplayEdit edit;
    edit.speeds = {{7, 9, 2}, {3, 5, 2}};
    const EditItem added = Put(edit, ReplaySpeedRegion{5, 8, 0.35f});
    EXPECT_EQ(edit.speeds, (std::vector<ReplaySpeedRegion>{{3, 5, 2}, {5, 8, 0.35f}}));
    EXPECT_EQ(added.In<ReplaySpeedRegion>(edit), &edit.speeds[1]);

    for (int song = 0; song < 4; song++) Put(edit, ReplayAudio{0, 10, std::to_string(song)});
    ASSERT_EQ(edit.audio.size(), 3u);
    EXPECT_EQ(edit.audio[2].song, "3");
}

TEST(ReplayEditingTest, ANewShotTakesOnlyItsOwnTime) {
    ReplayEdit edit;
    edit.cameraRegions = {{0, 6, ReplayCameraMode::Chase}, {6, 9, ReplayCameraMode::Orbit}};
    const EditItem added = Put(edit, ReplayCameraRegion{3, 5.8f, ReplayCameraMode::Keyframed});
    EXPECT_EQ(edit.cameraRegions,
              (std::vector<ReplayCameraRegion>{
                  {6, 9, ReplayCameraMode::Orbit}, {0, 3, ReplayCameraMode::Chase}, {3, 6, ReplayCameraMode::Keyframed}}));
    EXPECT_EQ(added.In<ReplayCameraRegion>(edit), &edit.cameraRegions[2]);
}

TEST(ReplayEditingTest, DraggingStopsAtNeighboursAndTakesTransitionsAlong) {
    const struct {
        Grip grip;
        float to, start, end;
    } cases[] = {{Grip::Whole, 9, 8, 10},
                 {Grip::Whole, -5, 2, 4},
                 {Grip::Start, 9, 5.9f, 6},
                 {Grip::End, 0, 4, 4.1f},
                 {Grip::End, 30, 4, 10}};
    for (const auto& [grip, to, start, end] : cases) {
        ReplayEdit edit;
        edit.cameraRegions = {{0, 2}, {4, 6}, {10, 12}};
        edit.transitions = {{4}, {6}};
        DragItem(edit, EditItem::At<ReplayCameraRegion>(1), grip, to, 20, Free);
        EXPECT_FLOAT_EQ(edit.cameraRegions[1].start, start);
        EXPECT_FLOAT_EQ(edit.cameraRegions[1].end, end);
        EXPECT_FLOAT_EQ(edit.transitions[0].time, start);
        EXPECT_FLOAT_EQ(edit.transitions[1].time, end);
    }
}

TEST(ReplayEditingTest, CameraKeysStayInOrder) {
    ReplayEdit edit;
    const EditItem key = SetKey(edit, {.time = 10, .fov = 50}, {0, 30});
    ASSERT_EQ(edit.cameraKeys.size(), 3u);
    EXPECT_EQ(SetKey(edit, {.time = 10.03f, .fov = 20}, {0, 30}), key);
    EXPECT_EQ(edit.cameraKeys[1], (ReplayCameraKey{.time = 10, .fov = 20}));
    EXPECT_EQ(Duplicate(edit, key, 10, 30).In<ReplayCameraKey>(edit)->time, 11);
    EXPECT_FLOAT_EQ(DragItem(edit, key, Grip::Whole, 25, 30, Free), 10.95f);
}

TEST(ReplayEditingTest, ACopyGoesToThePlayheadOrBehindItsOriginal) {
    ReplayEdit edit;
    const EditItem original = Append(edit, ReplayOverlay{.start = 2, .end = 4, .layer = 3, .automatic = true});
    EXPECT_EQ(*Duplicate(edit, original, 3, 21).In<ReplayOverlay>(edit), (ReplayOverlay{.start = 4, .end = 6, .layer = 4}));
    EXPECT_EQ(Duplicate(edit, original, 20, 21).In<ReplayOverlay>(edit)->end, 21);
    EXPECT_FALSE(Duplicate(edit, original, 20.95f, 21));
}

TEST(ReplayEditingTest, HistoryKeepsFiftyStepsThatChangedSomething) {
    EditHistory history;
    ReplayEdit edit;
    EXPECT_FALSE(history.Commit(edit, edit));
    for (int step = 1; step <= 51; step++) {
        const ReplayEdit before = edit;
        edit.trimStart = step;
        history.Commit(before, edit);
    }
    while (history.Undo(edit)) continue;
    EXPECT_EQ(edit.trimStart, 1);
    EXPECT_TRUE(history.Redo(edit));
    history.Commit({}, edit);
    EXPECT_FALSE(history.CanRedo());
}

TEST(ReplayEditingTest, ClipsThatOverlapShareThreeRows) {
    std::vector<Lanes::LaneClip> clips;
    for (Range span : {Range{0, 9}, {1, 5}, {2, 7}, {3, 6}, {7, 8}}) clips.push_back({{}, span, "", ""});
    EXPECT_EQ(Lanes::Pack(clips), 3);
    std::vector<int> rows;
    for (const Lanes::LaneClip& clip : clips) rows.push_back(clip.row);
    EXPECT_EQ(rows, (std::vector{0, 1, 2, 1, 1}));
}

}  // namespace
}  // namespace game::ReplayEditing
