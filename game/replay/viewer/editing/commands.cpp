#include "game/replay/viewer/editing/commands.h"

#include <algorithm>
#include <utility>

using namespace engine;

namespace game::ReplayEditing {
namespace {

constexpr float DuplicateOffset = 1;

template <class T> Range RangeOf(const T& region) { return {region.start, region.end}; }

template <class T> EditItem PutRegion(ReplayEdit& edit, const T& region) {
    std::erase_if(edit.*kListOf<T>, [&](const T& other) { return RangeOf(other).Overlaps(RangeOf(region)); });
    return Append(edit, region);
}

// A new shot replaces only those parts of others that it covers. If less than half a second of one would be left, the new
// shot takes that, too.
EditItem PutShot(ReplayEdit& edit, ReplayCameraRegion shot) {
    constexpr float kFlash = 0.5f;
    const Range own = RangeOf(shot);
    std::vector<ReplayCameraRegion> rests;
    std::erase_if(edit.cameraRegions, [&](const ReplayCameraRegion& other) {
        if (!RangeOf(other).Overlaps(own)) return false;
        const float before = own.start - other.start, after = other.end - own.end;
        if (before >= kFlash) rests.push_back(other), rests.back().end = own.start;
        else if (before > 0) shot.start = other.start;
        if (after >= kFlash) rests.push_back(other), rests.back().start = own.end;
        else if (after > 0) shot.end = other.end;
        return true;
    });
    for (const ReplayCameraRegion& rest : rests) Append(edit, rest);
    return Append(edit, shot);
}

EditItem InsertKey(ReplayEdit& edit, const ReplayCameraKey& key) {
    const auto later =
        std::ranges::find_if(edit.cameraKeys, [&](const ReplayCameraKey& other) { return other.time > key.time; });
    return EditItem::Of(edit, &*edit.cameraKeys.insert(later, key));
}

ReplayCameraKey CopyKey(ReplayCameraKey key, float time) { return key.time = time, key; }

EditItem DuplicateKey(ReplayEdit& edit, const ReplayCameraKey& key, float playhead, float duration) {
    const float time = KeyNear(edit, playhead, KeyTolerance) == &key ? key.time + DuplicateOffset : playhead;
    ReplayCameraKey* const there = KeyNear(edit, time, KeyTolerance);
    if (time > duration || there == &key) return {};
    if (!there) return InsertKey(edit, CopyKey(key, time));
    *there = CopyKey(key, there->time);
    return EditItem::Of(edit, there);
}

void MoveTransitions(ReplayEdit& edit, Range from, Range to) {
    for (ReplayTransition& transition : edit.transitions) {
        if (from.start != to.start && std::abs(transition.time - from.start) < 0.01f) transition.time = to.start;
        else if (from.end != to.end && std::abs(transition.time - from.end) < 0.01f) transition.time = to.end;
    }
}

// The free time around an item, up to the nearest neighbours that it may not overlap.
Range RoomOf(ReplayEdit& edit, EditItem item, Range own, float duration) {
    Range room{0, duration};
    const auto keepOff = [&](const auto& other) {
        if (EditItem::Of(edit, &other) == item) return;
        if (other.end <= own.start) room.start = std::max(room.start, other.end);
        else if (other.start >= own.end) room.end = std::min(room.end, other.start);
    };
    if (item.Is<ReplayCameraRegion>()) std::ranges::for_each(edit.cameraRegions, keepOff);
    if (item.Is<ReplaySpeedRegion>()) std::ranges::for_each(edit.speeds, keepOff);
    if (const ReplayAudio* clip = item.In<ReplayAudio>(edit))
        for (const ReplayAudio& other : edit.audio)
            if (LaneOf(other) == LaneOf(*clip)) keepOff(other);
    return room;
}

float DragKey(std::vector<ReplayCameraKey>& keys, int index, float time, float duration) {
    const float lower = index > 0 ? keys[index - 1].time + KeyGap : 0;
    const float upper = index + 1 < int(keys.size()) ? keys[index + 1].time - KeyGap : duration;
    return keys[index].time = time < lower ? lower : std::min(time, upper);
}

}  // namespace

void Reset(ReplayEdit& edit) {
    const ReplayEdit old = std::exchange(edit, {});
    edit.teaser = old.teaser, edit.aspect = old.aspect, edit.commentary = old.commentary;
    edit.showOverlay = old.showOverlay, edit.exporting = old.exporting;
}

EditItem Put(ReplayEdit& edit, ReplaySpeedRegion region) { return PutRegion(edit, region); }
EditItem Put(ReplayEdit& edit, ReplayCameraRegion region) { return PutShot(edit, region); }

EditItem Put(ReplayEdit& edit, ReplayAudio clip) {
    const auto inTheWay = [&](const ReplayAudio& other) {
        return LaneOf(other) == clip.lane && RangeOf(other).Overlaps(RangeOf(clip));
    };
    for (clip.lane = 0; clip.lane < 2 && std::ranges::any_of(edit.audio, inTheWay);) clip.lane++;
    std::erase_if(edit.audio, inTheWay);
    return Append(edit, clip);
}

int NextLayer(const ReplayEdit& edit) {
    int layer = 0;
    for (const ReplayOverlay& overlay : edit.overlays) layer = std::max(layer, std::min(overlay.layer, INT32_MAX - 1) + 1);
    return layer;
}

ReplayCameraKey* KeyNear(ReplayEdit& edit, float time, float tolerance) {
    ReplayCameraKey* nearest = nullptr;
    for (ReplayCameraKey& key : edit.cameraKeys)
        if (const float away = std::abs(key.time - time); away <= tolerance) nearest = &key, tolerance = away;
    return nearest;
}

EditItem SetKey(ReplayEdit& edit, const ReplayCameraKey& key, Range playback) {
    if (ReplayCameraKey* there = KeyNear(edit, key.time, KeyGap)) {
        *there = CopyKey(key, there->time);
        return EditItem::Of(edit, there);
    }
    if (edit.cameraKeys.empty())
        for (float edge : {playback.start, playback.end})
            if (std::abs(edge - key.time) > KeyTolerance) InsertKey(edit, CopyKey(key, edge));
    return InsertKey(edit, key);
}

std::vector<float> Cuts(const ReplayEdit& edit) {
    std::vector<float> cuts;
    const auto addCut = [&](float time) {
        if (std::ranges::none_of(cuts, [&](float cut) { return std::abs(cut - time) < CutSnap; })) cuts.push_back(time);
    };
    for (const ReplayCameraRegion& region : edit.cameraRegions) addCut(region.start), addCut(region.end);
    for (const ReplayTransition& transition : edit.transitions) addCut(transition.time);
    std::ranges::sort(cuts);
    return cuts;
}

ReplayTransition* TransitionNear(ReplayEdit& edit, float cut) {
    for (ReplayTransition& transition : edit.transitions)
        if (std::abs(transition.time - cut) < CutSnap) return &transition;
    return nullptr;
}

EditItem Duplicate(ReplayEdit& edit, EditItem item, float playhead, float duration) {
    if (const auto* key = item.In<ReplayCameraKey>(edit)) return DuplicateKey(edit, *key, playhead, duration);
    if (const auto* repeat = item.In<ReplayRepeat>(edit))
        return EditItem::Of(edit, &*edit.repeats.insert(edit.repeats.begin() + item.index + 1, AnotherAngle(*repeat)));

    const std::optional<Range> range = TryRange(edit, item);
    if (!range) return {};
    const float start = range->Holds(playhead) ? range->end : playhead;
    const Range span{start, std::min(start + range->Length(), duration)};
    if (span.Length() < MinRegion) return {};
    EditItem added;
    item.Visit(edit, [&](auto copy) {
        if constexpr (requires { copy.start; }) copy.start = span.start, copy.end = span.end;
        if constexpr (requires { copy.layer; }) copy.layer = NextLayer(edit);
        if constexpr (requires { Put(edit, copy); }) added = Put(edit, copy);
        else added = Append(edit, copy);
    });
    SetRange(edit, added, span);
    return added;
}

void RemoveAt(ReplayEdit& edit, float time) {
    const auto covers = [&](const auto& region) { return RangeOf(region).Holds(time); };
    if (RemoveItem(edit, EditItem::Of(edit, KeyNear(edit, time, KeyTolerance)))) return;
    if (!std::erase_if(edit.cameraRegions, covers)) std::erase_if(edit.speeds, covers);
}

float DragItem(ReplayEdit& edit, EditItem item, Grip grip, float time, float duration,
               const std::function<float(float)>& snap) {
    if (item.In<ReplayCameraKey>(edit)) return DragKey(edit.cameraKeys, item.index, snap(time), duration);
    const std::optional<Range> old = TryRange(edit, item);
    if (!old) return time;
    const Range room = RoomOf(edit, item, *old, duration);
    Range now = *old;
    if (grip == Grip::Start) now.start = std::max(room.start, std::min(snap(time), old->end - MinRegion));
    if (grip == Grip::End) now.end = std::max(old->start + MinRegion, std::min(snap(time), room.end));
    if (grip == Grip::Whole) {
        const float length = old->Length(), snapped = snap(time) != time ? snap(time) : snap(time + length) - length;
        now.start = std::max(room.start, std::min(snapped, room.end - length));
        now.end = now.start + length;
    }
    SetRange(edit, item, now);
    if (item.Is<ReplayCameraRegion>()) MoveTransitions(edit, *old, now);
    return grip == Grip::End ? now.end : now.start;
}

ReplayRepeat AnotherAngle(ReplayRepeat repeat) {
    const std::size_t shot = std::ranges::find(RepeatShots, repeat.shot) - RepeatShots, count = std::size(RepeatShots);
    repeat.shot = RepeatShots[shot == count ? 1 : (shot + 1) % count];
    repeat.automatic = false;
    return repeat;
}

}  // namespace game::ReplayEditing
