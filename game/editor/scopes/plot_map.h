#pragma once

#include <map>
#include <string>
#include <vector>

#include "game/editor/scopes/world_tree.h"

namespace game {

// An area of the world that can be given to one player.
struct PlotArea {
    std::string id, assignedUserId;
    engine::Vec3 position, size;
    engine::Mat4 toLocal;
    int maxObjects = 1;

    static constexpr float kEdge = 0.02f;  // metres, half of them on each side: what lies there is on the plot, too

    bool Contains(engine::Vec3 point, float slack = 0) const;
};

bool IsPlot(const SavedEntity&);
bool HasPlots(const WorldTree&);

// The plots of a world, and what stands on them. A tree stands where its topmost object is.
class PlotMap {
public:
    // `closed`: plots whose files take nothing
    PlotMap(const std::map<TreeId, WorldTree>& world, const std::set<std::string>& closed);
    // After a tree has changed. Not for trees with plots: they need a new map
    void Update(const WorldTree&);

    const std::vector<PlotArea>& Plots() const { return plots_; }  // sorted by id
    const std::string& PlotOf(TreeId) const;                       // the first around the tree; empty: none
    const std::string& PlotAt(engine::Vec3) const;                 // that of a tree that stands there
    int CountOn(const std::string& plot) const;                    // objects, without those that are still as in the level

    // In whose file a tree is stored: that of the first plot around it that has room, else in the frame, which is empty
    const std::string& FileOf(TreeId) const;

private:
    struct Standing {
        std::vector<std::size_t> plots = {};  // all around the tree
        int objects = 0;
    };

    std::vector<std::size_t> Around(engine::Vec3) const;

    std::vector<PlotArea> plots_;
    std::vector<bool> isClosed_;
    std::map<TreeId, Standing> standing_;  // trees on plots
    std::vector<int> counts_;
    mutable std::map<TreeId, std::size_t> files_;  // for trees that aren't in the frame
    mutable bool isFiled_ = false;
};

}  // namespace game
