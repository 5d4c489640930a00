#include "content/make/arena/stands.h"

#include "content/make/arena/site.h"
#include "content/make/noise.h"
#include "content/make/paint/paint.h"

namespace game::make {
namespace {

constexpr float kDeep = 0.86f, kHigh = 0.56f;  // metres: depth and height of a step
constexpr float kFront = 3.6f;                 // metres up to the first row, so that people look over the barriers
constexpr float kStrip = 16, kPerson = 1.58f;  // metres that the picture of the crowd covers
constexpr float kHidden = 0.25f;               // share of a person that the row before him covers
constexpr float kAisle = 1.1f;                 // metres between two blocks of seats
constexpr float kOver = 3;                     // metres by which the upper tier stands over the lower one
constexpr float kBoard = 1.8f;                 // metres high
constexpr int kSigns = 16;                     // number of signs in their picture
constexpr Colour kConcrete{0.5f, 0.5f, 0.5f, 0.15f}, kSeats{0.13f, 0.14f, 0.18f, 0.1f}, kDark{0.16f, 0.17f, 0.21f, 0.3f},
    kSteel{0.72f, 0.73f, 0.76f, 0.6f};

// The first row is this far behind and above the stations.
struct Tier {
    Vec2 first;
    int rows;
    float light;  // how much light reaches the last row
    Vec2 Row(int row) const { return first + Vec2{kDeep, kHigh} * float(row); }
};

// The seats between two stations.
class Block {
public:
    Block(const Stand& stand, std::size_t number, Builder& steps, Builder& crowd)
        : stand_(stand),
          number_(int(number)),
          left_(stand.stations[number]),
          right_(stand.stations[number + 1]),
          b_(steps),
          crowd_(crowd) {}

    void Build() {
        const Tier lower{{0, kFront}, stand_.rows, stand_.upperRows ? 0.55f : 0.9f};
        Band({0, -3}, {0, kFront - kBoard}, kDark);
        AddTier(lower);
        Vec2 top = lower.Row(lower.rows);
        if (stand_.upperRows) {
            const Tier upper{top + Vec2{-kOver, 5}, stand_.upperRows, 0.45f};
            Band(top, top + Vec2{0, 3.2f}, kSeats);
            Band(top + Vec2{0, 3.2f}, upper.first - Vec2{0, kBoard}, kDark);
            AddTier(upper);
            top = upper.Row(upper.rows);
        }
        Band(top, top + Vec2{0, 1.6f}, stand_.first);
        Band(top + Vec2{0.05f, 1.6f}, {top.x + 0.05f, -3}, kConcrete);
        if (stand_.upperRows) AddRoof(top);
        else BuildFlag(left_.At(top.x, top.y), 6.5f, number_ & 1 ? stand_.first : stand_.second, b_);
        if (number_ == 0) AddEnd(left_, top);
        if (std::size_t(number_) + 2 == stand_.stations.size()) AddEnd(right_, top);
    }

private:
    // Adds a strip along the block, between two lines. x is the distance back, y the height.
    void Band(Vec2 from, Vec2 to, Colour colour) {
        b_.colour = colour;
        b_.Face(left_.At(from.x, from.y), left_.At(to.x, to.y), right_.At(to.x, to.y), right_.At(from.x, from.y));
    }

    void AddTier(const Tier& tier) {
        const Vec2 first = tier.first, last = tier.Row(tier.rows);
        const Vec3 from = left_.At(first.x, first.y - kBoard), to = right_.At(first.x, first.y - kBoard);
        if (Distance(from, to) > 5 * kBoard) BuildBoard(from, to, kBoard, Dice(number_, int(first.y), stand_.seed), b_);
        else Band(first - Vec2{0, kBoard}, first, stand_.first);
        Band(first, last, kSeats);

        const Vec3 wide = Normalise(to - from) * kAisle;
        const Vec3 foot = left_.At(first.x, first.y + 0.4f), head = left_.At(last.x, last.y + 0.4f);
        b_.colour = kConcrete;
        b_.Face(foot, head, head + wide, foot + wide);
        for (int row = 0; row < tier.rows; row++) {
            const Vec2 seat = tier.Row(row) + Vec2{0.1f, 0};
            crowd_.colour = Shaded(Colour::White(), engine::Lerp(1, tier.light, float(row) / float(tier.rows)));
            AddPeople(left_.At(seat.x, seat.y) + wide, right_.At(seat.x, seat.y), Dice(row, number_, stand_.seed));
        }
    }

    // Only the lowest strip of the crowd's picture is shown here; the shader moves on to the others. The people lean back,
    // so that they are also seen from above, and are lit from above whichever way they face.
    void AddPeople(Vec3 from, Vec3 to, float start) {
        const auto corner = [&](Vec3 at, float up) {
            return crowd_.Corner(at + (Vec3::Up() - left_.inwards * 0.35f) * (up * kPerson),
                                 Vec3::Up() + left_.inwards * 0.25f, {start + Distance(at, from) / kStrip, up * 0.099f});
        };
        const uint32_t first = corner(from, kHidden);
        corner(from, 1), corner(to, 1), corner(to, kHidden);
        crowd_.Quad(first, first + 1, first + 2, first + 3);
    }

    void AddRoof(Vec2 top) {
        const Vec2 back = top + Vec2{0, 4}, front{top.x - 15, top.y + 6.5f};
        Band(front + Vec2{0, 0.1f}, back + Vec2{0, 0.1f}, kSteel);
        Band(back, front, number_ & 1 ? Colour{0.78f, 0.77f, 0.74f, 0} : Colour{0.66f, 0.66f, 0.65f, 0});
        Band(front - Vec2{0, 0.5f}, front + Vec2{0, 0.8f}, stand_.first);
        b_.colour = kSteel;
        const Vec3 truss[] = {left_.At(top.x, top.y), left_.At(back.x, back.y - 1.5f),
                              left_.At(front.x + 1, front.y - 0.4f)};
        b_.Tube(truss, 0.22f, 3);
        BuildFlag(left_.At(front.x + 0.5f, front.y), 5.5f, number_ & 1 ? stand_.first : stand_.second, b_);

        b_.BeginPart(kProps + "lamp");
        b_.colour = {1, 0.96f, 0.85f, 1};
        const Vec3 from = left_.At(front.x + 0.1f, front.y - 0.6f), to = right_.At(front.x + 0.1f, front.y - 0.6f);
        const Vec3 down = Vec3::Up() * -0.7f - left_.inwards * 0.4f;
        for (const float at : {0.2f, 0.45f, 0.7f}) {
            const Vec3 a = Lerp(from, to, at), b = Lerp(from, to, at + 0.1f);
            b_.Face(a + down, a, b, b + down);
        }
        b_.BeginPart("");
    }

    void AddEnd(const Station& end, Vec2 top) {
        b_.colour = kConcrete;
        const Vec3 foot = end.At(0, -3), front = end.At(0, kFront), head = end.At(top.x, top.y + 1.6f),
                   heel = end.At(top.x, -3);
        b_.Face(foot, front, head, heel);
        b_.Face(heel, head, front, foot);
    }

    const Stand& stand_;
    int number_;
    const Station &left_, &right_;
    Builder &b_, &crowd_;
};

}  // namespace

float StandDepth(int rows, int upperRows) { return kDeep * float(rows + upperRows) - (upperRows ? kOver : 0); }

void BuildStand(const Stand& stand, Builder& steps, Builder& crowd) {
    for (std::size_t i = 0; i + 1 < stand.stations.size(); i++) Block(stand, i, steps, crowd).Build();
}

void BuildBoard(Vec3 left, Vec3 right, float height, float chance, Builder& b) {
    const Vec3 up = Vec3::Up() * height,
               // Leans upwards, so that people are lit the same on all sides
        normal = Normalise(Cross(up, right - left)) * 0.6f + Vec3::Up();
    const float sign = std::floor(chance * kSigns);
    b.BeginPart(kProps + "signs");
    b.colour = Colour::White().WithAlpha(0.3f);
    const auto corner = [&](Vec3 at, float u, float v) { return b.Corner(at, normal, {u, (sign + v) / kSigns}); };
    const uint32_t first = corner(left, 0, 0.03f);
    corner(left + up, 0, 0.97f), corner(right + up, 1, 0.97f), corner(right, 1, 0.03f);
    b.Quad(first, first + 1, first + 2, first + 3);
    b.BeginPart("");
}

// The first texture place of a corner says how far the wind moves it.
void BuildFlag(Vec3 foot, float height, Colour colour, Builder& b) {
    constexpr Vec3 kWind{0.8f, 0, 0.6f};
    const Vec3 pole[] = {foot, foot + Vec3::Up() * height};
    b.colour = kSteel;
    b.Tube(pole, 0.09f, 3);  // thinner ones vanish from afar, and flags seem to float
    b.colour = colour;
    const float high = 0.26f * height;
    uint32_t before = 0;
    for (int i = 0; i <= 3; i++) {
        const float out = float(i) / 3;
        const Vec3 middle = pole[1] + kWind * (1.9f * high * out) - Vec3::Up() * (high * (0.5f + 0.15f * out * out));
        const Vec3 half = Vec3::Up() * (high / 2 * (1 - 0.55f * out));
        const uint32_t low = b.Corner(middle - half, Vec3::Up(), {out * high, 0});
        b.Corner(middle + half, Vec3::Up(), {out * high, 0});
        if (i > 0) b.Quad(before, before + 1, low + 1, low), b.Quad(low, low + 1, before + 1, before);
        before = low;
    }
}

}  // namespace game::make
