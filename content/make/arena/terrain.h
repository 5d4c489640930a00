#pragma once

#include <vector>

#include "content/make/arena/lane.h"
#include "engine/assets/node.h"

namespace game::make {

using engine::Node;

// The ground of an arena: where it rises, and what it is made of.
class Terrain {
public:
    struct Spot {
        float height = 0;
        // Shares of the theme's second and third layer, and how trodden it is.
        float dirt = 0, gravel = 0, trodden = 0;
        float paint = 0;  // beyond 0.5 the arena's first colour is sprayed on, below -0.5 its second
    };
    static constexpr float kBank = 2.4f;  // metres: the earth at the arena's edge, which carries the barriers
    static constexpr float kSea = -1.5f;

    // `inside`: half the size of the arena. Around it the land goes on; `hills` tells how high.
    Terrain(const Lane&, Vec2 inside, int seed, float hills, bool seaInTheSouth);

    // Reads lines such as:
    //     jump 0.3 height=2.4 length=16            across the lane, at a share of its length
    //     whoops 0.5 count=5 height=0.7 step=7     the same, several low ones
    //     table 0,0 turn=90 size=16,36 height=4.5  flat on top; also: kicker, flip, mound, pyramid, wall
    // False: the line is none of these.
    bool Add(const Node& line);

    // The ground under a thing. `size`: its width and length
    void Darken(Vec2 at, Vec2 forward, Vec2 size);
    void Flatten(Vec2 at, Vec2 forward, Vec2 size);

    // Makes the grid that all heights come from. Call it after everything above, and before asking for a height.
    void Finish();
    static constexpr int kCells = 1024;   // on each side of the grid
    float Cell() const { return cell_; }  // metres
    Spot At(int x, int z) const { return spots_[std::size_t(z) * (kCells + 1) + x]; }
    Vec2 PlaceOf(int x, int z) const { return Vec2{float(x) - kCells / 2, float(z) - kCells / 2} * cell_; }
    Spot At(Vec2) const;  // interpolated between the cells
    float Height(Vec2 at) const { return At(at).height; }

    Vec2 Inside() const { return inside_; }

private:
    enum class Form { Hump, Table, Kicker, Flip, Mound, Pyramid, Wall };
    struct Relief {
        Form form;
        Vec2 at, forward;
        Vec2 half;  // half its width and half its length
        float height;

        // How far a place is from the middle, across and along: 1 at the edges. Across is never negative
        Vec2 Within(Vec2) const;
        float Depth(Vec2) const;  // metres from the edges of this relief to a place inside; negative outside
        float HeightAt(Vec2) const;
        float IntoPaint(Vec2) const;  // metres from the rim of its painted part to a place inside; negative outside
    };
    struct Track {  // the lane near a place
        float aside = 1e9f, along = 0, bend = 0;
    };

    void StampLane();
    void Slide();
    void WearOff();
    void ShadeHollows();
    float TyreMarks(Vec2) const;
    Spot Sample(int x, int z) const;

    const Lane& lane_;
    Vec2 inside_;
    int seed_;
    float hills_, cell_;
    bool sea_;
    std::vector<Relief> reliefs_, darkened_, flattened_;
    std::vector<Track> tracks_;
    std::vector<Spot> spots_;
};

}  // namespace game::make
