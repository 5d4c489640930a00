#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/replay/edit/replay_edit.h"

// The songs that a replay may have (content/Replay/ReplayMusic.json), and how one is made to last as long as its clip.
// Times are seconds of the song, unless they say otherwise.
namespace game::ReplayMusicCatalog {

struct Song {
    // values for each bar: for each half, 12 pitch classes and the levels of 4 bands; 0 to 100
    static constexpr int kFeatures = 32;

    std::string address, title;
    float bpm = 0, duration = 0;
    float end = 0;  // when the song's sound ends
    float introEnd = 0, outroStart = 0;
    std::vector<float> beats;
    std::vector<int> downbeats;  // which beats begin a bar; the last one closes the last bar
    std::vector<int> barFeatures;

    int Bars() const { return std::max(int(downbeats.size()) - 1, 0); }
    float BarStart(int bar) const { return beats[downbeats[bar]]; }
    std::span<const int> Features(int bar) const;  // empty: the song has no such bar
    float BarEnergy(int bar) const;                // 0 to 1
    static void Describe(engine::Type<Song>&);
};

struct Bank {
    std::vector<Song> songs;

    static void Describe(engine::Type<Bank>&);
};

struct Segment {
    float sourceStart, sourceEnd;

    float Length() const { return sourceEnd - sourceStart; }
};

std::span<const Song> Songs();
const Song* Find(std::string_view address);  // nullptr: there is none
const Song* Analysis(const ReplayAudio&);    // also works for imported music

// The pieces to play, one after the other; never longer than the target. A fitted plan keeps intro and outro, and jumps
// between bars that sound alike. What cannot be fitted is played straight.
std::vector<Segment> Plan(const Song&, const ReplayAudio&, float targetSeconds);
std::vector<Segment> Plan(const Song&, float targetSeconds, float offset);
std::vector<Segment> Straight(const Song&, float targetSeconds, float offset);
float Length(std::span<const Segment>);

struct Heard {
    int mark;    // index of the mark
    float time;  // in the recording's time
};
std::vector<Heard> WhenHeard(const ReplayEdit&, const ReplayAudio&, const Song&, std::span<const float> ascendingMarks);
// The beats of all music clips, in ascending order
std::vector<float> BeatsInRecordingTime(const ReplayEdit&, float start, float end);

}  // namespace game::ReplayMusicCatalog
