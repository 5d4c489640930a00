#pragma once

#include "engine/core/event.h"
#include "engine/core/log.h"
#include "engine/ui/survey.h"

namespace game {

// Tags that each report has: the machine, the last failure in the log, what was pressed last, and how long the game runs. Their
// names begin with "qz.".
class SnagwireAutoTags {
public:
    SnagwireAutoTags();

    void Tick();  // each frame

private:
    void FollowScenes();
    void NotePresses();
    void NoteKeys();
    void Note(const engine::ui::Pressable&);

    double next_ = 0, nextPress_ = 0;
    engine::Subscription focus_, log_, scene_, quality_, keys_;
    double sceneSince_ = 0, parkedAt_ = -1e9;
};

const char* AspectOf(int width, int height);  // for example "wide"
const char* UptimeBucket(double seconds);     // for example "1-5m"

}  // namespace game
