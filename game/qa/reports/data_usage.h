#pragma once

namespace game {

// How much disk space the game's files take on this machine. It is measured in the background, at most every five minutes.
struct DataUsage {
    int all = -1, testers = -1;  // MB; the latter for reports and their like. -1: not known yet

    static DataUsage Now();  // as it was last measured; asks for a new measurement. Main thread
};

}  // namespace game
