#include <gtest/gtest.h>

#include "game/replay/viewer/timeline/timeline_view.h"

namespace game::ReplayEditing {
namespace {

float Free(float time) { return time; }

TEST(ReplayEditingTest, ARegionTakesThePlaceOfThoseItOverlaps) {
    ReplayEdit edit;
    edit.Speeds = {{7, 9, 2}, {3, 5, 2}};
    const EditItem added = Put(edit, ReplaySpeedRegion{5, 8, 0.35f});
    EXPECT_EQ(edit.Speeds, (std::vector<ReplaySpeedRegion>{{3, 5, 2}, {5, 8, 0.35f}}));
    EXPECT_EQ(added.In<ReplaySpeedRegion>(edit), &edit.Speeds[1]);

    for (int song = 0; song < 4; song++) Put(edit, ReplayAudio{0, 10, std::to_string(song)});
    ASSERT_EQ(edit.Audio.size(), 3u);
    EXPECT_EQ(edit.Audio[2].Song, "3");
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
        edit.CameraRegions = {{0, 2}, {4, 6}, {10, 12}};
        edit.Transitions = {{4}, {6}};
        DragItem(edit, EditItem::At<ReplayCameraRegion>(1), grip, to, 20, Free);
        EXPECT_FLOAT_EQ(edit.CameraRegions[1].Start, start);
        EXPECT_FLOAT_EQ(edit.CameraRegions[1].End, end);
        EXPECT_FLOAT_EQ(edit.Transitions[0].Time, start);
        EXPECT_FLOAT_EQ(edit.Transitions[1].Time, end);
    }
}

TEST(ReplayEditingTest, CameraKeysStayInOrder) {
    ReplayEdit edit;
    const EditItem key = SetKey(edit, {.Time = 10, .Fov = 50}, {0, 30});
    ASSERT_EQ(edit.CameraKeys.size(), 3u);
    EXPECT_EQ(SetKey(edit, {.Time = 10.03f, .Fov = 20}, {0, 30}), key);
    EXPECT_EQ(edit.CameraKeys[1], (ReplayCameraKey{.Time = 10, .Fov = 20}));
    EXPECT_EQ(Duplicate(edit, key, 10, 30).In<ReplayCameraKey>(edit)->Time, 11);
    EXPECT_FLOAT_EQ(DragItem(edit, key, Grip::Whole, 25, 30, Free), 10.95f);
}

TEST(ReplayEditingTest, ACopyGoesToThePlayheadOrBehindItsOriginal) {
    ReplayEdit edit;
    const EditItem original = Append(edit, ReplayOverlay{.Start = 2, .End = 4, .Layer = 3, .Auto = true});
    EXPECT_EQ(*Duplicate(edit, original, 3, 21).In<ReplayOverlay>(edit), (ReplayOverlay{.Start = 4, .End = 6, .Layer = 4}));
    EXPECT_EQ(Duplicate(edit, original, 20, 21).In<ReplayOverlay>(edit)->End, 21);
    EXPECT_FALSE(Duplicate(edit, original, 20.95f, 21));
}

TEST(ReplayEditingTest, HistoryKeepsFiftyStepsThatChangedSomething) {
    EditHistory history;
    ReplayEdit edit;
    EXPECT_FALSE(history.Commit(edit, edit));
    for (int step = 1; step <= 51; step++) {
        const ReplayEdit before = edit;
        edit.TrimStart = step;
        history.Commit(before, edit);
    }
    while (history.Undo(edit)) continue;
    EXPECT_EQ(edit.TrimStart, 1);
    EXPECT_TRUE(history.Redo(edit));
    history.Commit({}, edit);
    EXPECT_FALSE(history.CanRedo());
}

TEST(ReplayEditingTest, ClipsThatOverlapShareThreeRows) {
    std::vector<Lanes::LaneClip> clips;
    for (Range span : {Range{0, 9}, {1, 5}, {2, 7}, {3, 6}, {7, 8}}) clips.push_back({{}, span, "", ""});
    EXPECT_EQ(Lanes::Pack(clips), 3);
    std::vector<int> rows;
    for (const Lanes::LaneClip& clip : clips) rows.push_back(clip.Row);
    EXPECT_EQ(rows, (std::vector{0, 1, 2, 1, 1}));
}

}  // namespace
}  // namespace game::ReplayEditing
