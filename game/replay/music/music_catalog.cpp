#include "game/replay/music/music_catalog.h"

#include <algorithm>

#include "engine/types/type.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/music/catalogue.h"

using namespace engine;

namespace game::ReplayMusicCatalog {
namespace {

// The time of the recording at which so many seconds of the clip have been played; never before `low`.
float RecordingTime(const ReplayEdit& edit, const ReplayAudio& clip, float low, float playback) {
    float high = clip.end;
    for (int step = 0; step < 32 && high - low > 1e-4f; step++) {
        const float middle = (low + high) / 2;
        (edit.PlaybackTime(clip.start, middle) < playback ? low : high) = middle;
    }
    return (low + high) / 2;
}

}  // namespace

std::span<const Song> Songs() { return Catalogue<Bank>("Replay/ReplayMusic").songs; }

const Song* Find(std::string_view address) {
    const auto found = std::ranges::find(Songs(), address, &Song::address);
    return address.empty() || found == Songs().end() ? nullptr : &*found;
}

const Song* Analysis(const ReplayAudio& clip) {
    return clip.media.empty() ? Find(clip.song) : ImportedMedia::MediaAnalysis(clip.media);
}

std::vector<Heard> WhenHeard(const ReplayEdit& edit, const ReplayAudio& clip, const Song& song,
                             std::span<const float> marks) {
    std::vector<Heard> heard;
    if (clip.start >= clip.end) return heard;
    float played = 0, time = clip.start;
    for (const Segment& segment : Plan(song, clip, edit.PlaybackTime(clip.start, clip.end))) {
        for (auto mark = std::ranges::lower_bound(marks, segment.sourceStart);
             mark != marks.end() && *mark < segment.sourceEnd; ++mark) {
            time = RecordingTime(edit, clip, time, played + *mark - segment.sourceStart);
            heard.push_back({int(mark - marks.begin()), time});
        }
        played += segment.Length();
    }
    return heard;
}

std::vector<float> BeatsInRecordingTime(const ReplayEdit& edit, float start, float end) {
    std::vector<float> beats;
    for (const ReplayAudio& clip : edit.audio)
        if (const Song* song = Analysis(clip); song && clip.end > start && clip.start < end)
            for (const Heard beat : WhenHeard(edit, clip, *song, song->beats))
                if (beat.time >= start && beat.time <= end) beats.push_back(beat.time);
    std::ranges::sort(beats);
    return beats;
}

std::span<const int> Song::Features(int bar) const {
    if (bar < 0 || bar >= Bars() || std::ssize(barFeatures) < kFeatures * (bar + 1)) return {};
    return std::span(barFeatures).subspan(kFeatures * bar, kFeatures);
}

float Song::BarEnergy(int bar) const {
    const std::span<const int> features = Features(bar);
    int levels = 0;
    for (std::size_t i = 0; i < features.size(); i++) levels += i % 16 >= 12 ? features[i] : 0;
    return float(levels) / 800;
}

void Song::Describe(Type<Song>& t) {
    t.Name("ReplayMusicCatalog.Song");
    t.Field("Address", &Song::address), t.Field("Title", &Song::title), t.Field("Bpm", &Song::bpm);
    t.Field("Duration", &Song::duration), t.Field("End", &Song::end);
    t.Field("IntroEnd", &Song::introEnd), t.Field("OutroStart", &Song::outroStart);
    t.Field("Beats", &Song::beats), t.Field("Downbeats", &Song::downbeats), t.Field("BarFeatures", &Song::barFeatures);
}

void Bank::Describe(Type<Bank>& t) { t.Name("ReplayMusicCatalog.Bank"), t.Field("Songs", &Bank::songs); }

}  // namespace game::ReplayMusicCatalog
