#pragma once

#include <array>
#include <vector>

#include "engine/ui/doc/basics.h"

namespace game {
namespace doc = engine::ui::doc;

// How a league's standings come into view. Beside the events the player's rank counts up, and light sweeps over it, now and
// again also later; on the podium the points count up, the third place first, and the leader's place flashes.
class StandingsEntrance {
public:
    explicit StandingsEntrance(doc::Ptr<doc::Element> root);

    void PlayBar(int rank);                                            // 0: the player has no rank
    void StopBar();                                                    // shows the final number at once
    void PlayPodium(const std::array<std::optional<int>, 3>& points);  // nothing: nobody has this place
    void StopPodium();

private:
    using Steps = std::vector<doc::Timer>;
    void After(Steps&, int milliseconds, std::function<void()>);
    void CountUp(Steps&, int delay, int lasts, int target, std::function<void(int)> show);
    static void Stop(Steps&);

    void Sweep();
    void DrawSweep(engine::ui::Painter&) const;

    doc::Ptr<doc::Element> root_;
    Steps bar_, sweep_, podium_;
    std::array<std::optional<int>, 3> points_;
    int rank_ = 0;
    double sweptAt_ = -engine::kInfinity;  // when light last swept over the rank, in real time
};

}  // namespace game
