#include "game/shell/quality.h"

#include <fmt/format.h>
#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/input/screen.h"
#include "engine/render/graphics.h"
#include "engine/render/renderer.h"
#include "engine/render/shader.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void Describe(Type<DetailQuality>& t) {
    using enum DetailQuality;
    t.Name("DetailQuality").Value("Low", Low).Value("Medium", Medium).Value("High", High).Value("Best", Best);
}
void Describe(Type<ShadowQuality>& t) {
    using enum ShadowQuality;
    t.Name("ShadowQuality").Value("Off", Off).Value("Low", Low).Value("Medium", Medium).Value("High", High);
}

}  // namespace game

namespace game::Quality {
namespace {

constexpr const char *kDetail = "QUALITY_DETAIL_v2", *kShadow = "QUALITY_SHADOW_v2", *kTexture = "QUALITY_TEXTURE_v2",
                     *kScale = "QUALITY_SCALE_v2", *kResolutionEnabled = "RESOLUTION_ENABLED",
                     *kResolution = "RESOLUTION_VALUE";

struct ShadowLevel {
    int resolution;
    float distance;
    ProjectedShadowMode mode;
    SunMap sunMap;
};
constexpr ShadowLevel kShadows[] = {
    {16, 7, ProjectedShadowMode::Hard, SunMap::Off},
    {512, 7, ProjectedShadowMode::Simple, SunMap::Still},
    {2048, 25, ProjectedShadowMode::Hard, SunMap::All},
    {4096, 35, ProjectedShadowMode::Aliased, SunMap::All},
};

constexpr float kPinRange = 50;                           // metres up to which pins are drawn
constexpr float kLargeScenery = 50, kMediumScenery = 20;  // half the diagonal, metres

template <class E> E Level(const char* key, E otherwise, E highest) {
    return E(std::clamp(Preferences::Int(key, int(otherwise)), 0, int(highest)));
}

template <class T> void Store(const char* key, T value) {
    Preferences::Set(key, value);
    Preferences::Save();
}

void ApplyDetail(DetailQuality detail) {
    const float high = detail >= DetailQuality::High, best = detail == DetailQuality::Best;
    Graphics::Settings().samples = best ? 2 : 1;
    Graphics::Settings().shading = high ? Shading::High : detail == DetailQuality::Medium ? Shading::Middle : Shading::Low;
    Graphics::Settings().worldSize = detail == DetailQuality::Low ? 0.75f : 1;
    Shader::Globals().Set(Property("_HighDetail"), high);
    Shader::Globals().Set(Property("_BestDetail"), best);
    Shader::Globals().Set(Property("_StochasticDetail"), high);
    OnDetailApplied.Raise();
}

void ApplyShadows(ShadowQuality quality) {
    Graphics::Settings().sunMap = kShadows[int(quality)].sunMap;
    for (ProjectedShadow* shadow : Find::All<ProjectedShadow>()) {
        shadow->settings = ShadowSettings(quality);
        shadow->ApplyChanges();
    }
}

void ApplyResolution(float value) {
    const double fullWidth = DefaultWidth(), fullHeight = DefaultHeight();
    const double lowest = 0.25 * fullHeight, highest = 1.25 * fullHeight;
    const double height = std::ceil(std::min(std::lerp(lowest, highest, double(Clamp01(value))), fullHeight));
    const double width = std::ceil(fullWidth * height / fullHeight);
    Screen::SetResolution(int(width), int(height));
    Log::Info(fmt::format("New Set Resolution -> {}x{} (aspect: {:.3f}) = {} | default = {}x{} | {}x{}", width, height,
                          fullWidth / fullHeight, value, fullWidth, fullHeight, lowest, highest));
}

// Half the diagonal of its box, which is the same however it is turned.
float SizeOf(const Renderer& renderer) {
    const Vec3 half = renderer.LocalBounds().half, scale = renderer.GetTransform().WorldScale();
    return Length(Vec3{half.x * scale.x, half.y * scale.y, half.z * scale.z});
}

}  // namespace

DetailQuality Detail() { return Level(kDetail, DetailQuality::High, DetailQuality::Best); }
ShadowQuality Shadow() { return Level(kShadow, ShadowQuality::Low, ShadowQuality::High); }
TextureQuality Texture() { return Level(kTexture, TextureQuality::Full, TextureQuality::Full); }
ScaleQuality Scale() { return ScaleQuality(Preferences::Int(kScale, int(ScaleQuality::Full))); }
bool ResolutionEnabled() { return Preferences::Int(kResolutionEnabled) == 1; }
float ResolutionValue() { return Preferences::Float(kResolution, 1); }
int MaxScreenHeight() { return Preferences::Int("QUALITY_MAX_SCREEN_HEIGHT_v2", std::numeric_limits<int>::max()); }

void RestoreFullScreen() {
    static constexpr const char* kFullScreen = "FULL_SCREEN";
    static Subscription changed;
    changed = Screen::OnFullScreen.Add([](bool full) { Store(kFullScreen, int(full)); });
    Screen::SetFullScreen(Preferences::Int(kFullScreen) == 1);
}

void SetDetail(DetailQuality quality) { Store(kDetail, int(quality)); }
void SetShadow(ShadowQuality quality) { Store(kShadow, int(quality)); }
void SetTexture(TextureQuality quality) { Store(kTexture, int(quality)); }
void SetScale(ScaleQuality quality) { Store(kScale, int(quality)); }
void SetResolutionEnabled(bool enabled) { Store(kResolutionEnabled, int(enabled)); }
void SetResolutionValue(float value) { Store(kResolution, value); }

DeviceTier Tier() { return Graphics::Facts().software ? DeviceTier::Low : DeviceTier::High; }

float DefaultWidth() { return float(Screen::Full().width); }
float DefaultHeight() { return float(Screen::Full().height); }

void Apply() { Apply(Detail(), Shadow(), Texture(), ResolutionValue()); }

void Apply(DetailQuality detail, ShadowQuality shadow, TextureQuality texture, float resolutionValue) {
    ApplyDetail(detail);
    ApplyShadows(shadow);
    Graphics::Settings().droppedMips = int(TextureQuality::Full) - int(texture);
    if (resolutionValue >= 0) ApplyResolution(resolutionValue);
}

ProjectedShadow::Settings ShadowSettings(ShadowQuality quality) {
    using engine::Layers::Mask;
    const ShadowLevel& level = kShadows[int(quality)];
    ProjectedShadow::Settings settings{
        .resolution = level.resolution, .distance = level.distance, .ignoreMask = ~0u, .mode = level.mode};
    if (quality == ShadowQuality::Off) return settings;
    settings.ignoreMask = ~Mask({"Ground"});
    settings.cullingMask = Mask({"TransparentFX", "Truck", "Shadow", "EventParticipant"});
    if (quality == ShadowQuality::High) settings.cullingMask |= Mask({"Axle"});
    return settings;
}

std::array<float, 32> GetLayerCullDistances() {
    std::array<float, 32> distances{};
    if (const int pins = engine::Layers::Index("DestructableIgnoreAxle"); pins >= 0)
        distances[std::size_t(pins)] = kPinRange;
    return distances;
}

void AssignSceneryLayers() {
    const int large = engine::Layers::Index("Scenery"), medium = engine::Layers::Index("SceneryMedium");
    if (large < 0 || medium < 0) return;
    const uint32_t kept = engine::Layers::Mask(
        {"Ground", "GroundNoShadow", "Wall", "UI", "UIDisabled", "UI KRB", "UI3D", "Hidden", "Scenery", "SceneryMedium"});
    for (Renderer* renderer : Find::All<Renderer>()) {
        SceneObject& object = renderer->GetObject();
        if (kept >> object.Layer() & 1) continue;
        if (const float size = SizeOf(*renderer); size >= kMediumScenery)
            object.SetLayer(size >= kLargeScenery ? large : medium);
    }
}

}  // namespace game::Quality
