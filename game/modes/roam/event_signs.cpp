#include "game/modes/roam/event_signs.h"

#include <algorithm>
#include <cmath>
#include <optional>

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
    float shown = 1;    // from 0, hidden, to 1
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

std::optional<Box> Panel(const Box& box, float aspect) {
    for (const Rect& panel : EventSigns::panels) {
        const Box covered{panel.Centre().x * aspect, 1 - panel.Centre().y, panel.width * aspect / 2, panel.height / 2};
        if (box.Meets(covered)) return covered;
    }
    return {};
}

std::optional<Box> Neighbour(const Standing& own, const Box& box) {
    if (own.kind == EventSigns::Kind::Mark) return {};
    const auto blocks = [&](const Standing& other) {
        const bool goesFirst = other.kind == EventSigns::Kind::Mark || &other < &own;
        return &other != &own && goesFirst && other.shown > 0 && box.Meets(other.box);
    };
    const auto neighbour = std::ranges::find_if(signs, blocks);
    return neighbour == signs.end() ? std::nullopt : std::optional(neighbour->box);
}

// How far up or down a sign must move so that nothing covers it; none: too far. It stays above or below the others for as
// long as possible, or it would jump up and down. Above a panel, nobody would know what it belongs to.
std::optional<float> WayOut(Standing& own, const Box& box, float aspect, float room) {
    constexpr int kMost = 8;  // how many signs of one heap are looked at
    constexpr float kGap = 0.004f, kHighest = 0.25f;
    if (!Panel(box, aspect) && !Neighbour(own, box)) return own.side = 1, 0;
    for (const float side : {own.side, -own.side}) {
        Box tried = box;
        for (int i = 0; i < kMost; i++) {
            const auto panel = Panel(tried, aspect), blocker = panel ? panel : Neighbour(own, tried);
            const float way = tried.y - box.y;
            if ((panel && side > 0) || way < -room || way > kHighest) break;
            if (!blocker) return own.side = side, way;
            tried.y = blocker->y + side * (blocker->halfHeight + tried.halfHeight + kGap);
        }
    }
    return {};
}

}  // namespace

EventSigns::Spot EventSigns::Find(const Sign& sign, float seconds) {
    constexpr float kHurry = 12;  // how much of the way a sign moves each second
    const Camera* const camera = Camera::Main();
    if (!camera) return {};
    const Vec3 at = camera->ToView(sign.place);
    if (at.z < 1) return {.shown = 0};
    if (at.x < 0 || at.x > 1 || at.y < 0) return {};
    // the height of the picture at that distance, in metres
    const float height = 2 * std::tan(camera->FieldOfView() * kRadians / 2) * at.z;

    bool isNew = false;
    Standing& own = Known(sign, isNew);
    Box box{at.x * camera->Aspect(), at.y + sign.middle / height, sign.size.x / height / 2, sign.size.y / height / 2};
    const auto way = WayOut(own, box, camera->Aspect(), std::max(sign.room, 0.f) / height);
    const float step = isNew ? 1 : Clamp01(kHurry * seconds);
    own.moved = Lerp(own.moved, way.value_or(own.moved), own.shown > 0 ? step : 1);
    own.shown = Lerp(own.shown, way ? 1.f : 0.f, step);
    if (own.shown < 0.01f) own.shown = 0;
    box.y += own.moved;
    own.box = box, own.frame = Time::Frame();
    return {-own.moved * height, own.shown};
}

}  // namespace game
