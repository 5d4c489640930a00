#pragma once

#include <deque>
#include <random>

#include "engine/net/session/line.h"

namespace engine {

// One way between a peer and a relay, as UDP with a reliable layer has it, but counted in frames: no clock has a say, and two
// runs are alike. For tours and tests.
class Lane {
public:
    struct Quality {
        int late = 0, later = 0;  // frames that each packet takes, and the most that chance adds
        int lost = 0;  // how many of 100 packets get lost. A lost reliable one is sent again, and holds up all behind it
    };

    void Put(int frame, int channel, bool reliable, Span packet, const Quality&, std::minstd_rand&);
    std::optional<Line::Arrival> Take(int frame);  // nothing: no more packets in this frame
    bool Empty() const { return waiting_.empty(); }

private:
    struct Packet {
        int due;
        Line::Arrival arrival;
    };

    std::deque<Packet> waiting_;  // in the order in which they were sent
    // For each channel, the first frame in which its next packet may arrive, since no packet overtakes another of its channel
    int freeFrom_[2] = {};
};

}  // namespace engine
