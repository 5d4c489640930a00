#include "engine/net/running.h"

#include <map>
#include <mutex>
#include <utility>

namespace engine {
namespace {

struct Everything {
    std::mutex mutex;
    std::map<int, std::function<void()>> stops;
    int last = 0;
    bool closed = false;
};
Everything& All() {
    static Everything& all = *new Everything;
    return all;
}

}  // namespace

Running::Running(std::function<void()> stop) {
    {
        const std::lock_guard lock(All().mutex);
        id_ = ++All().last;
        if (!All().closed) {
            All().stops.emplace(id_, std::move(stop));
            return;
        }
    }
    stop();
}

Running::~Running() {
    std::function<void()> stop;  // outlives the lock below, since freeing it may take long
    const std::lock_guard lock(All().mutex);
    if (const auto mine = All().stops.find(id_); mine != All().stops.end()) {
        stop = std::move(mine->second);
        All().stops.erase(mine);
    }
}

void Running::Open() {
    const std::lock_guard lock(All().mutex);
    All().closed = false;
}

void Running::StopAll() {
    std::map<int, std::function<void()>> stops;
    {
        const std::lock_guard lock(All().mutex);
        All().closed = true;
        stops = std::exchange(All().stops, {});
    }
    for (const auto& [id, stop] : stops) stop();
}

}  // namespace engine
