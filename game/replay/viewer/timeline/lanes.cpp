#include "game/replay/viewer/timeline/lanes.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/util/words.h"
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

// Sets classes only if they have changed, since setting them always costs a restyle.
void SetClasses(doc::Element& element, const std::string& classes) {
    if (const auto* shown = std::any_cast<std::string>(&element.data); shown && *shown == classes) return;
    element.data = classes;
    element.SetClasses(classes);
}

}  // namespace

Lanes::Lanes(Desk& desk) : desk_(desk), seamPool_(Clones("UI/ReplaySeam", desk.Get("seams"))) {
    for (const std::string name : kBands) {
        doc::Element &band = desk.Get(name), &clips = *band.AddNew(), &marks = *band.AddNew();
        for (doc::Element* layer : {&clips, &marks}) layer->Class("replay-band__layer");
        lanes_.push_back({band, desk.Get("gutter-" + name), Clones("UI/ReplayClip", clips),
                          ElementPool([&marks] -> doc::Element& { return *marks.AddNew(); })});
    }
}

// ---- Building

void Lanes::RebuildLanes() {
    desk_.lanesDirty = false;
    ReplayEdit& edit = Desk::Edit();
    ShowSelection();
    for (Lane& lane : lanes_) lane.clips.clear(), lane.beats.clear(), lane.markPool.Begin();
    CollectClips();
    for (Number packed : {kRepeats, kEffects, kTexts, kSounds}) lanes_[packed].rows = Pack(lanes_[packed].clips);
    AddPendingMarks();
    for (const ReplayCameraKey& key : edit.cameraKeys)
        AddMark(lanes_[kShots], "replay-key", key.time, EditItem::Of(edit, &key) == desk_.selected);
    for (const ReplayRepeat& repeat : edit.repeats)
        AddMark(lanes_[kRepeats], repeat.enabled ? "replay-repeat-insert" : "replay-repeat-insert is-off", repeat.InsertAt(),
                EditItem::Of(edit, &repeat) == desk_.selected);
    AddSeams();
    for (Lane& lane : lanes_) FillLane(lane);
}

void Lanes::ShowSelection() const {
    const EditItem item = desk_.selected;
    const ReplayEdit& edit = Desk::Edit();
    doc::Element& root = desk_.root;
    root.Class("has-selection", bool(item));
    root.Class("is-overlay-selected", item.Is<ReplayOverlay>());
    root.Class("sel-inspect",
               item.Is<ReplayOverlay, ReplayEffectRegion, ReplayTransition, ReplayAudio, ReplaySound, ReplayRepeat>());
    root.Class("sel-audio", item.Is<ReplayAudio, ReplaySound>());
    root.Class("sel-camera", item.Is<ReplayCameraRegion>());
    root.Class("sel-transition", item.Is<ReplayTransition>());
    root.Class("no-shots", edit.cameraRegions.empty());
    root.Class("has-teaser", edit.teaser.start < edit.teaser.end);
}

void Lanes::CollectClips() {
    ReplayEdit& edit = Desk::Edit();
    const auto add = [&](int lane, const auto& it, std::string_view slug, std::string label) {
        const EditItem item = EditItem::Of(edit, &it);
        LaneClip& clip =
            lanes_[lane].clips.emplace_back(LaneClip{item, *TryRange(edit, item), std::string(slug), std::move(label)});
        if constexpr (requires { it.automatic; }) clip.automatic = it.automatic;
    };
    for (const auto& it : edit.cameraRegions) add(kShots, it, ModeSlug(it.mode), RegionLabel(it));
    for (const auto& it : edit.speeds) add(kSpeeds, it, SpeedSlug(it.speed), SpeedText(it.speed));
    for (const auto& it : edit.repeats)
        add(kRepeats, it, it.enabled ? "repeat" : "repeat-off", SpeedText(it.speed) + " " + ShotName(it.shot));
    for (const auto& it : edit.effects) add(kEffects, it, "fx", NameOf("replay_fx_", it.type));
    for (const auto& it : edit.overlays) add(kTexts, it, SlugOf(it.kind), OverlayLabel(it, Desk::Player().Recording().meta));
    for (const auto& it : edit.sounds) add(kSounds, it, "sfx", SoundName(it.sound));
    for (const auto& it : edit.audio) {
        add(kMusic + LaneOf(it), it, "music", AudioName(it));
        lanes_[kMusic + LaneOf(it)].beats.push_back({EditItem::Of(edit, &it), BeatTicks(edit, it)});
    }
}

void Lanes::AddPendingMarks() {
    const auto add = [&](Number lane, float from, std::string_view slug, std::string label) {
        lanes_[lane].clips.push_back({{}, Range::Between(from, Desk::Playhead()), std::string(slug), std::move(label)});
    };
    const auto& [speed, shot, repeat] = desk_.marks;
    if (shot) add(kShots, *shot, ModeSlug(Desk::Camera().mode), ModeLabel(Desk::Camera().mode));
    if (speed) add(kSpeeds, speed->from, SpeedSlug(speed->speed), SpeedText(speed->speed));
    if (repeat) add(kRepeats, *repeat, "repeat", Loc("replay_action_replay"));
}

int Lanes::Pack(std::vector<LaneClip>& clips) {
    std::ranges::sort(clips, {}, [](const LaneClip& clip) { return std::pair(clip.span.start, clip.item.index); });
    std::vector<float> ends;
    for (LaneClip& clip : clips) {
        auto row = std::ranges::find_if(ends, [&](float end) { return end <= clip.span.start; });
        if (row == ends.end())
            row = ends.size() < MaxLaneRows ? ends.insert(row, clip.span.end) : std::ranges::min_element(ends);
        *row = std::max(*row, clip.span.end);
        clip.row = int(row - ends.begin());
    }
    return std::max(1, int(ends.size()));
}

void Lanes::FillLane(Lane& lane) {
    lane.clipPool.Begin();
    for (LaneClip& clip : lane.clips) {
        doc::Element& shown = *(clip.shown = &lane.clipPool.Next());
        std::string classes = "replay-clip replay-clip--" + clip.slug;
        if (clip.row > 0) classes += " replay-clip--row-" + std::to_string(clip.row);
        if (clip.automatic) classes += " is-auto";
        if (!clip.item) classes += " is-pending";
        else if (clip.item == desk_.selected) classes += " is-selected";
        SetClasses(shown, classes);
        shown.Find<doc::Label>({}, "replay-clip__label")->Set(clip.label);
        shown.Inline().Left(Share(clip.span.start)).Width(Share(std::max(0.f, clip.span.Length())));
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
    pps_ = pixelsPerSecond;
    for (const Lane& lane : lanes_)
        for (const LaneClip& clip : lane.clips) FitClip(lane, clip);
}

void Lanes::FitClip(const Lane& lane, const LaneClip& clip) const {
    static const doc::Word kNoLabel = "no-label", kTight = "is-tight";
    const float need = float(CountLetters(clip.label)) * LabelCharPx * (&lane == &lanes_[kShots] ? 1.15f : 1) + ClipChrome;
    clip.shown->Class(kNoLabel, pps_ * clip.span.Length() < need);
    clip.shown->Class(kTight, pps_ * clip.span.Length() < IconFit);
}

void Lanes::AddMark(Lane& lane, std::string classes, float time, bool selected) {
    doc::Element& mark = lane.markPool.Next();
    SetClasses(mark, selected ? classes + " is-selected" : classes);
    mark.Inline().Left(Share(time));
}

void Lanes::AddSeams() {
    cuts_.clear();
    seamPool_.Begin();
    for (float cut : Cuts(Desk::Edit())) {
        const bool hasTransition = TransitionNear(Desk::Edit(), cut);
        if (!hasTransition && (cut < Desk::Playback().start + CutSnap || cut > Desk::Playback().end - CutSnap)) continue;
        cuts_.push_back(cut);
        doc::Element& seam = seamPool_.Next();
        seam.Class("has-transition", hasTransition);
        seam.Class("is-selected", desk_.cutTime && std::abs(*desk_.cutTime - cut) < CutSnap);
        seam.Inline().Left(Share(cut));
    }
    seamPool_.End();
}

std::vector<Lanes::Beat> Lanes::BeatTicks(const ReplayEdit& edit, const ReplayAudio& clip) {
    std::vector<Beat> ticks;
    if (const ReplayMusicCatalog::Song* song = ReplayMusicCatalog::Analysis(clip))
        for (const auto& [beat, time] : ReplayMusicCatalog::WhenHeard(edit, clip, *song, song->beats))
            ticks.push_back({time, std::ranges::binary_search(song->downbeats, beat)});
    return ticks;
}

// ---- Finding what lies at a place

const Lanes::Lane* Lanes::BandAt(float y) const {
    for (const Lane& lane : lanes_)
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
    for (const Lane& lane : lanes_)
        for (const LaneClip& clip : lane.clips) offer(clip.item, clip.span.start), offer(clip.item, clip.span.end);
    for (const ReplayCameraKey& key : Desk::Edit().cameraKeys) offer(EditItem::Of(Desk::Edit(), &key), key.time);
    for (const Lane& lane : lanes_)
        for (const auto& [clip, beats] : lane.beats)
            for (const Beat& beat : beats) offer(clip, beat.time);
    return best;
}

}  // namespace game::ReplayEditing
