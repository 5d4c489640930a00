#include "game/replay/director/filming/camera_moves.h"

#include "game/replay/director/chance.h"
#include "game/replay/director/easing.h"

using namespace engine;

namespace game::directing {
namespace {

constexpr float kKeyCutGap = 0.25f;

Vec3 CatmullRom(Vec3 p0, Vec3 p1, Vec3 p2, Vec3 p3, float e) {
    return 0.5f *
           (2 * p1 + (p2 - p0) * e + (2 * p0 - 5 * p1 + 4 * p2 - p3) * (e * e) + (3 * p1 - p0 - 3 * p2 + p3) * Cube(e));
}

void FovPunch(View& view, float elapsed, float intensity) {
    constexpr float kDepth = 6, kDamping = 8, kRate = 14, kAttack = 0.05f;
    const float swing = std::cos(kRate * elapsed) * std::exp(-kDamping * elapsed) * Clamp01(elapsed / kAttack);
    view.fov = std::max(view.fov - swing * intensity * kDepth, 4.f);
}

// The subject keeps its size while the world behind it falls away.
void DollyZoom(View& view, Vec3 focus, float elapsed, float remaining, float intensity) {
    constexpr float kWiden = 0.6f, kRelease = 0.3f;
    const float in = SmoothStep(elapsed / std::max(elapsed + remaining - kRelease, 0.01f)),
                out = Clamp01(remaining / kRelease);
    const float wider = std::clamp(view.fov * (1 + std::min(in, out) * intensity * kWiden), 1.f, kMaxLensFov);
    view.position = focus + (view.position - focus) * (HalfTan(view.fov) / HalfTan(wider));
    view.fov = wider;
}

void DutchTilt(View& view, float fromAnEnd, float intensity) {
    constexpr float kAngle = 6, kEase = 0.4f;
    view.rotation = view.rotation * Quat::AngleAxis(SmoothStep(fromAnEnd / kEase) * intensity * kAngle, Vec3::Forward());
}

}  // namespace

std::optional<View> Keyframed(const Footage& footage, std::span<const ReplayCameraKey> keys, float t) {
    if (keys.empty()) return {};
    const int last = int(keys.size()) - 1;
    int i = 0;
    while (i < last && keys[i + 1].time <= t) i++;
    const int next = std::min(i + 1, last);
    const auto glides = [&](int from) {
        return from >= 0 && from < last && keys[from + 1].time - keys[from].time >= kKeyCutGap;
    };
    const ReplayCameraKey &a = keys[i], &b = keys[next];
    const float e = glides(i) ? SmoothStep((t - a.time) / (b.time - a.time)) : 0;
    const Vec3 place =
        CatmullRom(keys[i - glides(i - 1)].position, a.position, b.position, keys[next + glides(next)].position, e);
    const auto turnOf = [&](const ReplayCameraKey& key) {
        return key.lookAtTruck < 0 ? key.rotation : Quat::Look(footage.SmoothedFocus(key.lookAtTruck, t) - place);
    };
    return View{place, Slerp(turnOf(a), turnOf(b), e), Lerp(a.fov, b.fov, e)};
}

void ApplyLensEffects(const Footage& footage, const ReplayEdit& edit, float t, int truck, View& view) {
    for (const ReplayEffectRegion& effect : edit.effects) {
        if (t < effect.start || t >= effect.end) continue;
        const float elapsed = edit.PlaybackTime(effect.start, t), remaining = edit.PlaybackTime(t, effect.end);
        if (effect.type == ReplayEffectType::FovPunch) FovPunch(view, elapsed, effect.intensity);
        if (effect.type == ReplayEffectType::DollyZoom)
            DollyZoom(view, footage.SmoothedFocus(truck, t), elapsed, remaining, effect.intensity);
        if (effect.type == ReplayEffectType::DutchTilt)
            DutchTilt(view, std::min(elapsed, remaining), Hash(effect.start) < 0.5f ? -effect.intensity : effect.intensity);
    }
}

}  // namespace game::directing
