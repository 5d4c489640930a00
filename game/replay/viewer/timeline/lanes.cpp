#include "game/replay/viewer/timeline/lanes.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/ui/doc/markup.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/music/music_catalog.h"
#include "game/replay/viewer/labels.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

constexpr const char* kBands[] = {"shot-band", "speed-band",   "repeat-band",  "fx-band",     "text-band",
                                  "sfx-band",  "audio-band-0", "audio-band-1", "audio-band-2"};
constexpr float LabelCharPx = 7.5f, ClipChrome = 40, IconFit = 28;

ElementPool Clones(const char* markup, doc::Element& parent) {
    return ElementPool(
        [markup, &parent] -> doc::Element& { return *Ref(Assets::Load<doc::Markup>(markup))->CloneInto(parent); });
}

doc::Length Share(float seconds) { return doc::Percent(seconds / Desk::Duration() * 100); }

// Classes restyle when they are set, even to what they were.
void SetClasses(doc::Element& element, const std::string& classes) {
    if (const auto* shown = std::any_cast<std::string>(&element.data); shown && *shown == classes) return;
    element.data = classes;
    element.SetClasses(classes);
}

}  // namespace

Lanes::Lanes(Desk& desk) : _desk(desk), _seamPool(Clones("UI/ReplaySeam", desk.Get("seams"))) {
    for (const std::string name : kBands) {
        doc::Element &band = desk.Get(name), &clips = *band.AddNew(), &marks = *band.AddNew();
        for (doc::Element* layer : {&clips, &marks}) layer->Class("replay-band__layer");
        _lanes.push_back({band, desk.Get("gutter-" + name), Clones("UI/ReplayClip", clips),
                          ElementPool([&marks] -> doc::Element& { return *marks.AddNew(); })});
    }
}

// ---- Building

void Lanes::RebuildLanes() {
    _desk.lanesDirty = false;
    ReplayEdit& edit = Desk::Edit();
    ShowSelection();
    for (Lane& lane : _lanes) lane.clips.clear(), lane.beats.clear(), lane.markPool.Begin();
    CollectClips();
    for (Number packed : {kRepeats, kEffects, kTexts, kSounds}) _lanes[packed].rows = Pack(_lanes[packed].clips);
    AddPendingMarks();
    for (const ReplayCameraKey& key : edit.CameraKeys)
        AddMark(_lanes[kShots], "replay-key", key.Time, EditItem::Of(edit, &key) == _desk.selected);
    for (const ReplayRepeat& repeat : edit.Repeats)
        AddMark(_lanes[kRepeats], repeat.Enabled ? "replay-repeat-insert" : "replay-repeat-insert is-off", repeat.InsertAt(),
                EditItem::Of(edit, &repeat) == _desk.selected);
    AddSeams();
    for (Lane& lane : _lanes) FillLane(lane);
}

void Lanes::ShowSelection() const {
    const EditItem item = _desk.selected;
    const ReplayEdit& edit = Desk::Edit();
    doc::Element& root = _desk.root;
    root.Class("has-selection", bool(item));
    root.Class("is-overlay-selected", item.Is<ReplayOverlay>());
    root.Class("sel-inspect",
               item.Is<ReplayOverlay, ReplayEffectRegion, ReplayTransition, ReplayAudio, ReplaySound, ReplayRepeat>());
    root.Class("sel-audio", item.Is<ReplayAudio, ReplaySound>());
    root.Class("sel-camera", item.Is<ReplayCameraRegion>());
    root.Class("sel-transition", item.Is<ReplayTransition>());
    root.Class("no-shots", edit.CameraRegions.empty());
    root.Class("has-teaser", edit.Teaser.Start < edit.Teaser.End);
}

void Lanes::CollectClips() {
    ReplayEdit& edit = Desk::Edit();
    const auto add = [&](int lane, const auto& it, std::string_view slug, std::string label) {
        const EditItem item = EditItem::Of(edit, &it);
        LaneClip& clip =
            _lanes[lane].clips.emplace_back(LaneClip{item, *TryRange(edit, item), std::string(slug), std::move(label)});
        if constexpr (requires { it.Auto; }) clip.Auto = it.Auto;
    };
    for (const auto& it : edit.CameraRegions) add(kShots, it, ModeSlug(it.Mode), RegionLabel(it));
    for (const auto& it : edit.Speeds) add(kSpeeds, it, SpeedSlug(it.Speed), SpeedText(it.Speed));
    for (const auto& it : edit.Repeats)
        add(kRepeats, it, it.Enabled ? "repeat" : "repeat-off", SpeedText(it.Speed) + " " + ShotName(it.Shot));
    for (const auto& it : edit.Effects) add(kEffects, it, "fx", NameOf("replay_fx_", it.Type));
    for (const auto& it : edit.Overlays) add(kTexts, it, SlugOf(it.Kind), OverlayLabel(it, Desk::Player().Recording().Meta));
    for (const auto& it : edit.Sounds) add(kSounds, it, "sfx", SoundName(it.Sound));
    for (const auto& it : edit.Audio) {
        add(kMusic + LaneOf(it), it, "music", AudioName(it));
        _lanes[kMusic + LaneOf(it)].beats.push_back({EditItem::Of(edit, &it), BeatTicks(edit, it)});
    }
}

void Lanes::AddPendingMarks() {
    const auto add = [&](Number lane, float from, std::string_view slug, std::string label) {
        _lanes[lane].clips.push_back({{}, Range::Between(from, Desk::Playhead()), std::string(slug), std::move(label)});
    };
    const auto& [speed, shot, repeat] = _desk.marks;
    if (shot) add(kShots, *shot, ModeSlug(Desk::Camera().Mode), ModeLabel(Desk::Camera().Mode));
    if (speed) add(kSpeeds, speed->from, SpeedSlug(speed->speed), SpeedText(speed->speed));
    if (repeat) add(kRepeats, *repeat, "repeat", Loc("replay_action_replay"));
}

int Lanes::Pack(std::vector<LaneClip>& clips) {
    std::ranges::sort(clips, {}, [](const LaneClip& clip) { return std::pair(clip.Span.start, clip.Item.index); });
    std::vector<float> ends;
    for (LaneClip& clip : clips) {
        auto row = std::ranges::find_if(ends, [&](float end) { return end <= clip.Span.start; });
        if (row == ends.end())
            row = ends.size() < MaxLaneRows ? ends.insert(row, clip.Span.end) : std::ranges::min_element(ends);
        *row = std::max(*row, clip.Span.end);
        clip.Row = int(row - ends.begin());
    }
    return std::max(1, int(ends.size()));
}

void Lanes::FillLane(Lane& lane) {
    lane.clipPool.Begin();
    for (LaneClip& clip : lane.clips) {
        doc::Element& shown = *(clip.Shown = &lane.clipPool.Next());
        std::string classes = "replay-clip replay-clip--" + clip.Slug;
        if (clip.Row > 0) classes += " replay-clip--row-" + std::to_string(clip.Row);
        if (clip.Auto) classes += " is-auto";
        if (!clip.Item) classes += " is-pending";
        else if (clip.Item == _desk.selected) classes += " is-selected";
        SetClasses(shown, classes);
        shown.Find<doc::Label>({}, "replay-clip__label")->Set(clip.Label);
        shown.Inline().Left(Share(clip.Span.start)).Width(Share(std::max(0.f, clip.Span.Length())));
        FitClip(lane, clip);
    }
    lane.clipPool.End();
    lane.markPool.End();
    for (doc::Element* row : {&lane.band, &lane.gutter}) {
        row->Class("is-empty", lane.clips.empty());
        row->Class("rows-2", lane.rows == 2);
        row->Class("rows-3", lane.rows == 3);
    }
}

void Lanes::FitClips(float pixelsPerSecond) {
    _pps = pixelsPerSecond;
    for (const Lane& lane : _lanes)
        for (const LaneClip& clip : lane.clips) FitClip(lane, clip);
}

void Lanes::FitClip(const Lane& lane, const LaneClip& clip) const {
    static const doc::Word kNoLabel = "no-label", kTight = "is-tight";
    const float need = clip.Label.size() * LabelCharPx * (&lane == &_lanes[kShots] ? 1.15f : 1) + ClipChrome;
    clip.Shown->Class(kNoLabel, _pps * clip.Span.Length() < need);
    clip.Shown->Class(kTight, _pps * clip.Span.Length() < IconFit);
}

void Lanes::AddMark(Lane& lane, std::string classes, float time, bool selected) {
    doc::Element& mark = lane.markPool.Next();
    SetClasses(mark, selected ? classes + " is-selected" : classes);
    mark.Inline().Left(Share(time));
}

void Lanes::AddSeams() {
    _cuts.clear();
    _seamPool.Begin();
    for (float cut : Cuts(Desk::Edit())) {
        const bool hasTransition = TransitionNear(Desk::Edit(), cut);
        if (!hasTransition && (cut < Desk::Playback().start + CutSnap || cut > Desk::Playback().end - CutSnap)) continue;
        _cuts.push_back(cut);
        doc::Element& seam = _seamPool.Next();
        seam.Class("has-transition", hasTransition);
        seam.Class("is-selected", _desk.cutTime && std::abs(*_desk.cutTime - cut) < CutSnap);
        seam.Inline().Left(Share(cut));
    }
    _seamPool.End();
}

std::vector<Lanes::Beat> Lanes::BeatTicks(const ReplayEdit& edit, const ReplayAudio& clip) {
    std::vector<Beat> ticks;
    if (const ReplayMusicCatalog::Song* song = ReplayMusicCatalog::Analysis(clip))
        for (const auto& [beat, time] : ReplayMusicCatalog::WhenHeard(edit, clip, *song, song->Beats))
            ticks.push_back({time, std::ranges::binary_search(song->Downbeats, beat)});
    return ticks;
}

// ---- What lies where

const Lanes::Lane* Lanes::BandAt(float y) const {
    for (const Lane& lane : _lanes)
        if (const Rect box = lane.band.World(); box.height > 0 && y >= box.y - 1 && y <= box.y + box.height + 1)
            return &lane;
    return nullptr;
}

int Lanes::RowAt(const Lane& lane, float y) {
    const Rect box = lane.band.World();
    return std::clamp(TruncateToInt((y - box.y) / std::max(box.height, 1.f) * lane.rows), 0, lane.rows - 1);
}

float Lanes::SnapTime(float time, EditItem dragged, float best, float reach) const {
    const auto offer = [&](EditItem owner, float edge) {
        if (owner && owner != dragged && std::abs(edge - time) < reach) best = edge, reach = std::abs(edge - time);
    };
    for (const Lane& lane : _lanes)
        for (const LaneClip& clip : lane.clips) offer(clip.Item, clip.Span.start), offer(clip.Item, clip.Span.end);
    for (const ReplayCameraKey& key : Desk::Edit().CameraKeys) offer(EditItem::Of(Desk::Edit(), &key), key.Time);
    for (const Lane& lane : _lanes)
        for (const auto& [clip, beats] : lane.beats)
            for (const Beat& beat : beats) offer(clip, beat.time);
    return best;
}

}  // namespace game::ReplayEditing
