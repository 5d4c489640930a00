#include "game/modes/roam/event_signs.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/core/time.h"
#include "engine/render/camera.h"

using namespace engine;

namespace game {
namespace {

struct Box {  // in the picture, whose height is 1; y goes up
    float x, y, halfWidth, halfHeight;
    bool Meets(const Box& other) const {
        return std::abs(x - other.x) < halfWidth + other.halfWidth && std::abs(y - other.y) < halfHeight + other.halfHeight;
    }
};

struct Standing {
    const void* owner;
    EventSigns::Kind kind;
    Box box{};          // the sign's place in the picture
    float moved = 0;    // how far it was moved up to make room for others
    float side = 1;     // the side on which it passes others: 1 above, -1 below
    int64_t frame = 0;  // the frame in which it was last seen
};

// Signs, with the oldest first. Those that weren't seen in the last frame are removed.
std::vector<Standing> signs;

Standing& Known(const EventSigns::Sign& sign, bool& isNew) {
    std::erase_if(signs, [](const Standing& one) { return one.frame < Time::Frame() - 1; });
    const auto known = std::ranges::find(signs, sign.owner, &Standing::owner);
    isNew = known == signs.end();
    return isNew ? signs.emplace_back(sign.owner, sign.kind) : *known;
}

const Box* Blocker(const Standing& own, const Box& box) {
    const auto blocks = [&](const Standing& other) {
        const bool goesFirst = other.kind == EventSigns::Kind::Mark || &other < &own;
        return &other != &own && goesFirst && box.Meets(other.box);
    };
    const auto blocker = std::ranges::find_if(signs, blocks);
    return blocker == signs.end() ? nullptr : &blocker->box;
}

// How far up or down a text must move so that it covers no other. It stays above or below them for as long as possible, or
// it would jump up and down.
float WayOut(Standing& own, const Box& box, float highest) {
    constexpr int kMost = 8;  // how many signs of one heap are looked at
    constexpr float kGap = 0.004f;
    if (!Blocker(own, box)) return own.side = 1, 0;
    for (const float side : {own.side, -own.side}) {
        Box tried = box;
        const Box* blocker = Blocker(own, tried);
        for (int i = 0; blocker && i < kMost; i++, blocker = Blocker(own, tried))
            tried.y = blocker->y + side * (blocker->halfHeight + tried.halfHeight + kGap);
        if (!blocker && (side < 0 || tried.y <= std::max(highest, box.y))) return own.side = side, tried.y - box.y;
    }
    return 0;
}

}  // namespace

float EventSigns::Below(const Sign& sign, float seconds) {
    // How far a sign must be moved down so that the displays at the top and at the sides don't hide it. A place under which
    // the truck is about to drive may leave the picture.
    // the highest place, as a share of the picture's height, in the middle and at the sides; metres
    constexpr float kMiddle = 0.74f, kSides = 0.5f, kNearest = 5, kFurthest = 60;
    // shares of the width, from the middle: how far there are no panels, and how far it is from there to them
    constexpr float kFree = 0.14f, kSlope = 0.12f;
    constexpr float kName = 0.08f;  // share of the height that is kept free for a name above a mark
    constexpr float kHurry = 12;    // how much of the way a sign moves each second
    const Camera* const camera = Camera::Main();
    if (!camera) return 0;
    const Vec3 at = camera->ToView(sign.place);
    if (at.z < 1 || at.x < 0 || at.x > 1 || at.y < 0) return 0;
    // the height of the picture at that distance, in metres
    const float height = 2 * std::tan(camera->FieldOfView() * kRadians / 2) * at.z;
    const float highest =
        Lerp(kMiddle, kSides, Clamp01((std::abs(at.x - 0.5f) - kFree) / kSlope)) - (sign.kind == Kind::Mark ? kName : 0);
    const float below = at.z < kNearest || at.z > kFurthest ? 0 : std::max(at.y - highest, 0.f);

    bool isNew = false;
    Standing& own = Known(sign, isNew);
    Box box{at.x * camera->Aspect(), at.y - below + sign.middle / height, sign.size.x / height / 2,
            sign.size.y / height / 2};
    if (sign.kind == Kind::Text) {
        const float way = WayOut(own, box, highest + kName);
        own.moved = isNew ? way : Lerp(own.moved, way, Clamp01(kHurry * seconds));
    }
    box.y += own.moved;
    own.box = box, own.frame = Time::Frame();
    return (below - own.moved) * height;
}

}  // namespace game
