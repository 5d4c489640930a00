// Edits come with the replays of strangers. Loops and tables are sized by their times, and enumerations lead into tables. What
// no editor could have written is brought into bounds here, so that nobody else has to ask.
#include <algorithm>
#include <cmath>
#include <set>
#include <string_view>

#include "game/replay/edit/replay_edit.h"

using namespace engine;

namespace game {
namespace {

constexpr float kSlowest = 0.01f, kFastest = 100, kLongestFade = 30, kLoudest = 4, kFarthest = 1e5f;
// Each frame asks all items for their time, and each of those questions goes through all speeds.
constexpr std::size_t kMostItems = 1000;  // items of one kind; a directed show has some hundreds in all
constexpr std::size_t kMostSpeeds = 200;
constexpr std::size_t kMostSongs = 64;             // each is cut to fit its place, which takes 5 ms
constexpr std::size_t kMostRepeats = 50;           // graphics and captions are split around each of them
constexpr std::size_t kMostOverlayText = 100'000;  // bytes of all overlays
constexpr std::size_t kMostPictures = 50;          // up to 8 MB each, all loaded from the start
constexpr int kMostInsets = 8;                     // insets at a time. Each draws the whole scene once more

void Bound(float& value, float low, float high) { value = std::isfinite(value) ? std::clamp(value, low, high) : low; }
void Bound(Vec2& place) { Bound(place.x, -4, 5), Bound(place.y, -4, 5); }
void Bound(Vec3& place) {
    for (float* value : {&place.x, &place.y, &place.z}) Bound(*value, -kFarthest, kFarthest);
}

void Bound(Quat& turn) {
    if (const float square = Dot(turn, turn); !std::isfinite(square) || square < 1e-6f) turn = {};
}

template <class E> void Know(E& value, E last) {
    if (int(value) < 0 || int(value) > int(last)) value = E{};
}

// Brings the times and values of any kind of item into bounds.
template <class Item> void Tame(Item& item, float duration) {
    if constexpr (requires { item.start; }) Bound(item.start, 0, duration), Bound(item.end, item.start, duration);
    if constexpr (requires { item.time; }) Bound(item.time, 0, duration);
    if constexpr (requires { item.from; }) Bound(item.from, 0, duration), Bound(item.to, item.from, duration);
    if constexpr (requires { item.at; }) Bound(item.at, -1, duration), Bound(item.slowFrom, -1, duration);
    if constexpr (requires { item.speed; }) Bound(item.speed, kSlowest, kFastest);
    if constexpr (requires { item.ramp; }) Bound(item.ramp, 0, duration);
    if constexpr (requires { item.volume; }) Bound(item.volume, 0, kLoudest);
    if constexpr (requires { item.pitch; }) Bound(item.pitch, 0.1f, 10);
    if constexpr (requires { item.fadeIn; })
        Bound(item.offset, 0, kFarthest), Bound(item.fadeIn, 0, kLongestFade), Bound(item.fadeOut, 0, kLongestFade);
    if constexpr (requires { item.duration; }) Bound(item.duration, 0, kLongestFade);
    if constexpr (requires { item.transitionDuration; }) Bound(item.transitionDuration, 0, kLongestFade);
    if constexpr (requires { item.level; }) Bound(item.level, 0, 1);
    if constexpr (requires { item.shot; }) Know(item.shot, ReplayShot::Crowd);
    if constexpr (requires { item.mode; }) Know(item.mode, ReplayCameraMode::Keyframed);
}

template <class Item> void TameAll(std::vector<Item>& items, float duration, std::size_t most = kMostItems) {
    items.resize(std::min(items.size(), most));
    for (Item& item : items) Tame(item, duration);
}

void TameTexts(std::vector<ReplayOverlay>& overlays) {
    std::size_t length = 0;
    const auto isTooMuch = [&](const ReplayOverlay& overlay) { return (length += overlay.text.size()) > kMostOverlayText; };
    overlays.erase(std::ranges::find_if(overlays, isTooMuch), overlays.end());
}

void TamePictures(std::vector<ReplayOverlay>& overlays) {
    std::set<std::string_view> known;
    for (ReplayOverlay& overlay : overlays) {
        if (known.size() < kMostPictures) known.insert(overlay.media);
        else if (!known.contains(overlay.media)) overlay.media.clear();
    }
}

void TameInsets(std::vector<ReplayOverlay>& overlays) {
    std::vector<const ReplayOverlay*> shown;
    for (ReplayOverlay& overlay : overlays) {
        if (overlay.kind != ReplayOverlayKind::Camera) continue;
        const auto isBeside = [&](const ReplayOverlay* other) {
            return other->start < overlay.end && overlay.start < other->end;
        };
        if (std::ranges::count_if(shown, isBeside) < kMostInsets) shown.push_back(&overlay);
        else overlay.end = overlay.start;
    }
}

void TameLooks(ReplayOverlay& overlay) {
    Bound(overlay.position), Bound(overlay.scale, 0, 100), Bound(overlay.rotation, -kFarthest, kFarthest);
    Bound(overlay.logoScale, 0, 100);
    Know(overlay.kind, ReplayOverlayKind::Camera);
    Know(overlay.in, ReplayOverlayAnim::LetterSlam), Know(overlay.out, ReplayOverlayAnim::LetterSlam);
    Know(overlay.loop, ReplayOverlayLoop::Glow);
}

}  // namespace

void ReplayEdit::Sanitise(float duration) {
    Bound(trimStart, 0, duration), Bound(trimEnd, -1, duration);
    TameAll(speeds, duration, kMostSpeeds), TameAll(cameraRegions, duration), TameAll(cameraKeys, duration);
    TameAll(transitions, duration), TameAll(effects, duration), TameAll(overlays, duration);
    TameAll(audio, duration, kMostSongs), TameAll(sounds, duration);
    TameAll(crowd, duration), TameAll(crowdSounds, duration), TameAll(repeats, duration, kMostRepeats);
    Tame(teaser, duration);

    for (ReplayCameraRegion& region : cameraRegions) Bound(region.anchor), Bound(region.frame, 0, kFarthest);
    for (ReplayCameraKey& key : cameraKeys) Bound(key.position), Bound(key.rotation), Bound(key.fov, 0, 179);
    for (ReplayTransition& transition : transitions)
        Know(transition.type, ReplayTransitionType::StingerChevrons), Bound(transition.centre);
    for (ReplayEffectRegion& effect : effects) Know(effect.type, ReplayEffectType::Freeze), Bound(effect.intensity, 0, 1);
    for (ReplayOverlay& overlay : overlays) TameLooks(overlay);
    TameTexts(overlays), TamePictures(overlays), TameInsets(overlays);
    for (ReplayRepeat& repeat : repeats)
        Know(repeat.in, ReplayTransitionType::StingerChevrons), Know(repeat.out, ReplayTransitionType::StingerChevrons);
    Know(aspect, ReplayAspect::Square);
    for (float* volume : {&commentaryVolume, &crowdVolume, &gameVolume}) Bound(*volume, 0, kLoudest);
}

}  // namespace game
