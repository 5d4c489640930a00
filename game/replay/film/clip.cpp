#include "game/replay/film/clip.h"

#include <algorithm>

namespace game {

static constexpr float kRunUp = 2;  // seconds before a moment

ReplayEdit ClipOf(const ReplayRecording& recording) {
    ReplayEdit edit = recording.meta.edit;
    const float first = std::clamp(edit.trimStart, 0.f, recording.Duration());
    const float last = edit.trimEnd >= 0 ? std::clamp(edit.trimEnd, first, recording.Duration()) : recording.Duration();
    const auto lasts = [&](float from, float to) { return edit.SpeedTime(from, to) + edit.RepeatTime(from, to, true); };
    if (lasts(first, last) <= kClipSeconds) return edit;

    // As far as the clip reaches: forwards from a time on, or back from the end.
    const auto fill = [&](float from, float towards) {
        if (lasts(std::min(from, towards), std::max(from, towards)) <= kClipSeconds) return towards;
        float near = from, far = towards;
        for (int i = 0; i < 20; i++) {
            const float middle = (near + far) / 2;
            (lasts(std::min(from, middle), std::max(from, middle)) <= kClipSeconds ? near : far) = middle;
        }
        return near;
    };
    // If an instant replay no longer fits, the clip is a little short. Then another start may show the same moments, and for
    // longer.
    const float latest = fill(last, first);
    std::vector<float> starts{latest};
    for (const ReplayHighlight& moment : recording.meta.highlights)
        starts.push_back(std::clamp(moment.time - kRunUp, first, latest));
    std::pair<float, float> most{-1, 0};  // the best start so far: how much it shows, and for how long
    for (const float from : starts) {
        const float to = fill(from, last);
        float seen = 0;
        for (const ReplayHighlight& moment : recording.meta.highlights)
            if (moment.time >= from && moment.time + moment.duration <= to) seen += moment.score;
        if (const std::pair worth{seen, lasts(from, to)}; worth > most)
            most = worth, edit.trimStart = from, edit.trimEnd = to;
    }
    edit.teaser.enabled = false;
    return edit;
}

}  // namespace game
