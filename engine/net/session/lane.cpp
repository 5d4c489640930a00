#include "engine/net/session/lane.h"

#include <algorithm>

namespace engine {

void Lane::Put(int frame, int channel, bool reliable, Span packet, const Quality& quality, std::minstd_rand& random) {
    const auto isLost = [&] { return int(random() % 100) < quality.lost; };
    int due = frame + quality.late + int(random() % unsigned(quality.later + 1));
    // The sender repeats a packet if it isn't confirmed within one and a half round trips.
    for (; isLost(); due += 3 * std::max(quality.late, 1))
        if (!reliable) return;
    int& freeFrom = freeFrom_[channel];
    freeFrom = due = std::max(due, freeFrom);
    waiting_.push_back({due, {channel, {packet.begin(), packet.end()}}});
}

std::optional<Line::Arrival> Lane::Take(int frame) {
    const auto next = std::ranges::find_if(waiting_, [&](const Packet& packet) { return packet.due <= frame; });
    if (next == waiting_.end()) return {};
    Line::Arrival arrival = std::move(next->arrival);
    waiting_.erase(next);
    return arrival;
}

}  // namespace engine
