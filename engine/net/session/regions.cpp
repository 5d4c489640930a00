#include "engine/net/session/regions.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/session/line.h"
#include "engine/net/session/link.h"

namespace engine {

std::optional<Region> Regions::Find(std::string_view key) {
    const auto found = key.empty() ? all.begin() : std::ranges::find(all, key, &Region::key);
    if (found == all.end()) return {};
    return *found;
}

// Asks each relay for its sessions, and takes the time. One round trip proves our address, one connects, and one brings the
// answer.
Task<List<RegionPing>> Regions::Measure() {
    constexpr double kPatience = 3;  // seconds
    constexpr int kRoundTrips = 3;
    std::vector<std::pair<std::string, std::unique_ptr<Line>>> asked;
    for (const Region& region : all) {
        Line& line = *asked.emplace_back(region.key, Line::Open(region.address)).second;
        wire::Link link([&](bool reliable, Span packet) { line.Send(wire::kStateChannel, reliable, packet); });
        link.Say(wire::Topic::Watch, wire::Writer().Number(wire::kProtocol).Text(""));
        link.Begin(1, 0);
        link.Send();
    }
    List<RegionPing> pings;
    for (const double start = Time::Real(); !asked.empty() && Time::Real() < start + kPatience; co_await NextFrame())
        std::erase_if(asked, [&](const auto& one) {
            if (!one.second->Take()) return one.second->Lost();
            pings.push_back({one.first, int((Time::Real() - start) * 1000 / kRoundTrips)});
            return true;
        });
    co_return pings;
}

}  // namespace engine
