// What a player sees in a part of the screen, compared with what was there before:
//     remember look viewer             an element, by its name or as search.h has it, or a place like 330,470,90,50
//     expect look viewer               within ten seconds, it looks so again
//     expect other look viewer         or it doesn't
//     expect shape viewer-image 0.8    it is so wide for its height
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>

#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "game/qa/automation/search.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

// Pixels. The camera may have moved a little, and smoke drifts by, so the average colour of a cell is only compared with the
// range of colours in and around it.
constexpr int kCell = 8, kAround = 4;

template <class F> Vec3 Each(Vec3 a, Vec3 b, F&& join) { return {join(a.x, b.x), join(a.y, b.y), join(a.z, b.z)}; }

struct Cell {
    Vec3 average, least{255, 255, 255}, most;

    bool Allows(Vec3 colour) const {
        constexpr float kMore = 20;
        const Vec3 low = least - colour, high = colour - most;
        return std::max({low.x, low.y, low.z, high.x, high.y, high.z}) <= kMore;
    }
};
struct Look {
    int columns = 0;
    std::vector<Cell> cells;  // row after row
};
std::map<std::string, Look> remembered;

Rect PlaceOf(const std::string& named) {
    Rect place;
    char comma;
    std::istringstream numbers(named);
    if (numbers >> place.x >> comma >> place.y >> comma >> place.width >> comma >> place.height) return place;
    const std::vector<Sight> found = Search::Read(named).value_or(Search().Add("name", named)).FindAll();
    if (found.empty()) throw Error("There is no " + named);
    return found[0].Place();
}

Task<Look> LookAt(std::string named) {
    const Image picture = co_await Graphics::Capture();
    const Rect place = PlaceOf(named);
    const int left = std::clamp(int(place.x), 0, picture.width), low = std::clamp(int(place.y), 0, picture.height);
    const int columns = (std::min(int(place.Max().x), picture.width) - left) / kCell;
    const int rows = (std::min(int(place.Max().y), picture.height) - low) / kCell;
    if (columns < 1 || rows < 1) throw Error(named + " is too small to be seen");
    Look look{columns, std::vector<Cell>(std::size_t(columns * rows))};
    for (int i = 0; i < columns * rows; i++) {
        Cell& cell = look.cells[std::size_t(i)];
        const int cellLeft = left + i % columns * kCell, cellLow = low + i / columns * kCell;
        for (int y = std::max(cellLow - kAround, 0); y < std::min(cellLow + kCell + kAround, picture.height); y++)
            for (int x = std::max(cellLeft - kAround, 0); x < std::min(cellLeft + kCell + kAround, picture.width); x++) {
                const std::byte* const pixel = &picture.bytes[std::size_t(y * picture.width + x) * 4];
                const Vec3 colour{float(pixel[0]), float(pixel[1]), float(pixel[2])};
                cell.least = Each(cell.least, colour, [](float a, float b) { return std::min(a, b); });
                cell.most = Each(cell.most, colour, [](float a, float b) { return std::max(a, b); });
                if (x >= cellLeft && y >= cellLow && x < cellLeft + kCell && y < cellLow + kCell)
                    cell.average += colour * (1.f / (kCell * kCell));
            }
    }
    co_return look;
}

// The share of cells whose colour is clearly another one.
float Difference(const Look& a, const Look& b) {
    if (a.columns != b.columns || a.cells.size() != b.cells.size()) return 1;
    int other = 0;
    for (std::size_t i = 0; i < a.cells.size(); i++)
        other += !a.cells[i].Allows(b.cells[i].average) || !b.cells[i].Allows(a.cells[i].average);
    return float(other) / float(a.cells.size());
}

Task<> Remember(Words words) { remembered[words.at(0)] = co_await LookAt(words.at(0)); }

Task<> Expect(std::string named, bool isSame) {
    constexpr float kSame = 0.04f;
    constexpr double kPatience = 10, kPause = 0.2;  // seconds
    if (!remembered.contains(named)) throw ArgumentError("Nothing is remembered of " + named);
    for (const double latest = Time::Real() + kPatience;; co_await RealSeconds(kPause)) {
        const float difference = Difference(remembered[named], co_await LookAt(named));
        if ((difference <= kSame) == isSame) co_return;
        if (Time::Real() > latest) throw Error(fmt::format("{:.1f} % of it look otherwise", 100 * difference));
    }
}
Task<> ExpectLook(Words words) { return Expect(words.at(0), true); }
Task<> ExpectOtherLook(Words words) { return Expect(words.at(0), false); }

Task<> ExpectShape(Words words) {
    constexpr float kNearly = 0.03f;
    const Rect place = PlaceOf(words.at(0));
    const float wanted = std::stof(words.at(1)), shape = place.width / place.height;
    if (std::abs(shape - wanted) > kNearly * wanted) throw Error(fmt::format("It is {:.2f}", shape));
    co_return;
}

const TourStep remember{"remember look", &Remember}, same{"expect look", &ExpectLook},
    other{"expect other look", &ExpectOtherLook}, shape{"expect shape", &ExpectShape};

}  // namespace
}  // namespace game
