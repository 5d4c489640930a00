#include "game/replay/film/subtitles.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "game/framework/util/trim.h"
#include "game/replay/director/director.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/playback/replay_player.h"

using namespace engine;

namespace game::ReplayFilm {
namespace {

constexpr const char* kLineEnd = "\r\n";

struct Cue {
    float start, end;
    std::string text;
};

// The text without empty lines, since one would end the caption.
std::string Lines(std::string_view text) {
    std::string lines;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find_first_of("\r\n"), text.size());
        if (const std::string line = std::string(Trim(text.substr(0, end))); !line.empty())
            lines += (lines.empty() ? "" : kLineEnd) + line;
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

// The text that the overlay shows; empty if it shows none.
std::string TextOf(const ReplayEdit& edit, const ReplayOverlay& overlay) {
    if (overlay.templateName == overlays::CommentaryTemplate)
        return edit.exporting.captions && edit.commentaryOn ? overlay.text : "";
    if (!edit.exporting.overlays || overlay.kind != ReplayOverlayKind::Text) return "";
    return overlay.text + "\n" + overlay.subtext;
}

}  // namespace

float TeaserSpan(const ReplayTeaser& teaser) { return teaser.Plays() ? (teaser.end - teaser.start) / teaser.speed : 0; }

std::string CaptionsSrt(const ReplayEdit& edit, float start, float end, const TextFilter& filter) {
    const float before = TeaserSpan(edit.teaser);
    std::vector<Cue> cues;
    for (const ReplayOverlay& overlay : edit.overlays) {
        const std::string own = TextOf(edit, overlay), text = Lines(filter ? filter(own) : own);
        const float from = std::max(overlay.start, start), to = std::min(overlay.end, end);
        if (to <= from || text.empty()) continue;
        if (overlay.templateName == overlays::CommentaryTemplate) {
            const float at = before + edit.PlaybackTime(start, from);
            cues.push_back({at, at + edit.SpeedTime(from, to), text});
            continue;
        }
        // The caption is split around instant replays, which hide it.
        for (float a = from; a < to;) {
            const float b = edit.MomentSpan(from, to, a).to;
            cues.push_back({before + edit.PlaybackTime(start, a) + edit.RepeatTime(a, a, true),
                            before + edit.PlaybackTime(start, b), text});
            if (b <= a) break;
            a = b;
        }
    }
    std::ranges::sort(cues, {}, [](const Cue& cue) { return std::pair(cue.start, cue.end); });
    std::string all;
    for (int number = 1; const Cue& cue : cues)
        all += fmt::format("{}\r\n{} --> {}\r\n{}\r\n\r\n", number++, SrtTime(cue.start), SrtTime(cue.end), cue.text);
    return all;
}

std::string SrtTime(float seconds) {
    const auto all = int64_t(std::nearbyint(std::max(0.0, double(seconds)) * 1000));
    return fmt::format("{:02}:{:02}:{:02},{:03}", all / 3'600'000, all / 60'000 % 60, all / 1000 % 60, all % 1000);
}

std::string Chapters(const ReplayPlayer& player) {
    const std::vector<ReplayRound>& rounds = player.Recording().rounds;
    const float from = player.StartTime(), before = TeaserSpan(player.Edit().teaser);
    std::string lines;
    for (std::size_t i = 0; rounds.size() > 1 && i < rounds.size() && rounds[i].offset < player.EndTime(); i++) {
        if (i + 1 < rounds.size() && from >= rounds[i + 1].offset) continue;  // its round ends before the film begins
        const float at = lines.empty() ? 0 : before + player.Edit().PlaybackTime(from, rounds[i].offset);
        const int whole = int(std::nearbyint(at));
        lines += fmt::format("{}:{:02} {}\r\n", whole / 60, whole % 60,
                             directing::RoundTitle(rounds[i].source->meta, int(i) + 1));
    }
    return lines;
}

}  // namespace game::ReplayFilm
