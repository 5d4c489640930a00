// Makes a song shorter or longer by jumps that are hard to hear: it looks for the cheapest way through the song's bars.
#include <algorithm>
#include <cmath>
#include <utility>

#include "game/replay/music/music_catalog.h"

using engine::kInfinity;

namespace game::ReplayMusicCatalog {
namespace {

constexpr float kAnyJump = 0.15f, kBrokenPhrase = 0.1f;
constexpr float kMostBars = 4096;  // an edit may come from a stranger

// The first bar that begins at this time or later. If there is none, the number of bars.
int BarAt(const Song& song, float time) {
    int bar = 0;
    while (bar < std::ssize(song.downbeats) && song.BarStart(bar) < time - 0.001f) bar++;
    return bar;
}

float Distance(const Song& song, int a, int b) {
    const std::span<const int> first = song.Features(a), second = song.Features(b);
    if (first.empty() || second.empty()) return 1;
    int squares = 0;
    for (int i = 0; i < Song::kFeatures; i++) squares += (first[i] - second[i]) * (first[i] - second[i]);
    return std::sqrt(float(squares) / Song::kFeatures) / 100;
}

// The cost of a jump. It is low if the new bar is like the one that was expected, and comes after one like that which was
// just heard.
float JumpCost(const Song& song, int from, int to) {
    if (to == from + 1) return 0;
    return Distance(song, from + 1, to) + Distance(song, from, to - 1) + kAnyJump +
           ((to - from - 1) % 4 ? kBrokenPhrase : 0);
}

// Finds `count` bars that begin with `first` and end where the outro can follow; empty if there is no such way. It never
// jumps within or into the intro, nor twice in a row. A state is twice the number of the bar, plus one if the bar before led
// into it without a jump.
std::vector<int> FindPath(const Song& song, int first, int intro, int outro, int count) {
    const int states = 2 * outro;
    const auto canJump = [&](int state) { return state % 2 && state / 2 + 1 >= intro; };
    std::vector<float> jumps;
    for (int from = 0; from < outro; from++)
        for (int to = 0; to <= outro; to++) jumps.push_back(JumpCost(song, from, to));
    const auto jumpCost = [&](int state, int to) { return jumps[state / 2 * (outro + 1) + to]; };

    std::vector<float> cost(states, kInfinity), next;
    std::vector<int> back(std::size_t(count) * states);
    cost[2 * first] = 0;
    for (int step = 1; step < count; step++, cost.swap(next)) {
        next.assign(states, kInfinity);
        for (int state = 0; state < states; state++) {
            if (cost[state] == kInfinity) continue;
            const auto relax = [&](int to, float value) {
                if (value < next[to]) next[to] = value, back[step * states + to] = state;
            };
            const int following = state / 2 + 1;
            if (following < outro) relax(2 * following + 1, cost[state]);
            for (int bar = intro; canJump(state) && bar < outro; bar++)
                if (bar != following) relax(2 * bar, cost[state] + jumpCost(state, bar));
        }
    }

    for (int state = 0; state < states; state++)
        cost[state] += state / 2 + 1 == outro || canJump(state) ? jumpCost(state, outro) : kInfinity;
    int state = int(std::ranges::min_element(cost) - cost.begin());
    if (cost[state] == kInfinity) return {};
    std::vector<int> path(count);
    for (int step = count - 1; step >= 0; state = back[step-- * states + state]) path[step] = state / 2;
    return path;
}

void TrimTo(std::vector<Segment>& plan, float target) {
    float excess = Length(plan) - target;
    for (; !plan.empty() && excess >= plan.back().Length(); plan.pop_back()) excess -= plan.back().Length();
    if (!plan.empty() && excess > 0) plan.back().sourceEnd -= excess;
}

}  // namespace

float Length(std::span<const Segment> plan) {
    float seconds = 0;
    for (const Segment& segment : plan) seconds += segment.Length();
    return seconds;
}

std::vector<Segment> Straight(const Song& song, float target, float offset) {
    const float from = std::clamp(offset, 0.f, song.end), to = std::min(song.end, from + target);
    return from < to ? std::vector<Segment>{{from, to}} : std::vector<Segment>{};
}

std::vector<Segment> Plan(const Song& song, const ReplayAudio& clip, float target) {
    return clip.fitToLength ? Plan(song, target, clip.offset) : Straight(song, target, clip.offset);
}

std::vector<Segment> Plan(const Song& song, float target, float offset) {
    float cursor = std::clamp(offset, 0.f, song.end);
    const int bars = song.Bars(), intro = BarAt(song, song.introEnd), outro = BarAt(song, song.outroStart),
              first = BarAt(song, cursor);
    if (bars < 2 || outro > bars || first >= outro || intro >= outro) return Straight(song, target, offset);

    const float body = target - 60 / song.bpm - (song.BarStart(first) - cursor) - (song.end - song.outroStart);
    const float count = std::ceil(body / ((song.BarStart(bars) - song.BarStart(0)) / float(bars)));
    std::vector<int> path =
        count >= 1 ? FindPath(song, first, intro, outro, int(std::min(count, kMostBars))) : std::vector<int>{};
    if (path.empty()) return Straight(song, target, offset);

    path.push_back(outro);
    std::vector<Segment> plan;
    for (std::size_t i = 1; i < path.size(); i++)
        if (path[i] != path[i - 1] + 1)
            plan.push_back({std::exchange(cursor, song.BarStart(path[i])), song.BarStart(path[i - 1] + 1)});
    plan.push_back({cursor, song.end});
    TrimTo(plan, target);
    return plan;
}

}  // namespace game::ReplayMusicCatalog
