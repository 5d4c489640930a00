#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/core/maths.h"
#include "engine/net/parse/data.h"

namespace game {

// A square mask in memory. Points go from (0, 0), the lower left, to (1, 1), and lengths are shares of its side.
class MaskCanvas {
public:
    enum class Tip { Round, Square };
    struct Brush {
        float radius = 0.02f;
        Tip tip = Tip::Round;
        bool erases = false;
        float aspect = 1;  // width by height of what the mask is shown on: there a round tip looks round
    };

    explicit MaskCanvas(int size) : size_(std::max(size, 64)), texels_(std::size_t(size_) * size_t(size_)) {}

    int Size() const { return size_; }
    std::span<const uint8_t> Texels() const { return texels_; }  // 0 or 255, the lowest row first
    bool Painted(int x, int y) const { return texels_[std::size_t(y) * std::size_t(size_) + std::size_t(x)]; }
    bool Empty() const;

    void Clear() { std::ranges::fill(texels_, uint8_t(0)); }
    void Dab(engine::Vec2 at, const Brush& brush) { Line(at, at, brush); }
    void Line(engine::Vec2 from, engine::Vec2 to, const Brush&);
    int FillOutline(std::span<const engine::Vec2>);  // returns how many texels lie inside the outline
    template <std::predicate<int, int> F> void FillWhere(F&& wanted) {
        for (int y = 0; y < size_; y++)
            for (int x = 0; x < size_; x++)
                if (wanted(x, y)) texels_[std::size_t(y) * std::size_t(size_) + std::size_t(x)] = 255;
    }

private:
    template <class F> void Within(engine::Vec2 from, engine::Vec2 to, engine::Vec2 reach, F&& set);

    int size_;
    std::vector<uint8_t> texels_;
};

// One mark that the player has drawn, as it is sent with requests.
struct MaskStroke {
    std::vector<engine::Vec2> points = {};  // a fill's outline; for a panel, one point on it
    float radius = 0;                       // radius of the brush; 0: it wasn't drawn with one
    std::string type = "draw";              // or "erase", "fill", "panel"
    std::string brush = {};                 // "round" or "square"
    std::string tool = {};                  // "line" if it was drawn with that tool
    bool isMirror = false;                  // this stroke mirrors the one before it
    bool goesOn = false;                    // continues the gesture of the stroke before it, elsewhere on the texture
};

// Turns the stroke along with the picture below it. `aspect`: the picture's width by its height before.
void TurnClockwise(MaskStroke&, float aspect);

std::vector<engine::Parse::Map> StrokesJson(std::span<const MaskStroke>);

// If the line ends near its start, fills the area inside and returns the stroke for it. A stroke without points: the line
// wasn't closed.
MaskStroke CloseLoop(MaskCanvas&, std::span<const engine::Vec2> line, float radius);

}  // namespace game
