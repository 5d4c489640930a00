#pragma once

#include "engine/core/bytes.h"
#include "engine/core/path.h"
#include "engine/core/task.h"
#include "game/framework/io/json.h"

namespace game {

class SnagwireConfig;

// Films what testers see and hear, and keeps the last seconds, so that a report shows what led to it. That may take 3 % of the
// time that frames take: where it would take more, there are fewer pictures a second. Main thread.
namespace SnagwireVideoRing {

// Films until the task is dropped. The film is stored in this file, if a name is given. Filming stops while memory is
// critical.
engine::Task<> Run(engine::Path file = {});

Json::Map Meta();                    // what the service is told of the film; empty: there is none
engine::Task<engine::Bytes> Dump();  // the film up to now as MP4; empty: there is none

// While one lives the film stands still: for screens on which testers write what they saw before.
struct Pause {
    Pause() { count++; }
    ~Pause() { count--; }
    Pause(const Pause&) = delete;
    static inline int count = 0;
};

struct Settings {
    int seconds, rate, bitRate;  // `rate`: pictures a second; `bitRate`: bits a second
};
Settings SettingsFor(const SnagwireConfig&, int megabytes, int processors);

}  // namespace SnagwireVideoRing
}  // namespace game
