#include "game/driving/cameras/settings.h"

#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/input/screen.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

int SettingsUI::Device() { return Screen::Width() == 960 ? 1 : Screen::Width() == 1024 ? 2 : 0; }

Settings& Settings::Instance() {
    static Ref<Settings> known;
    if (!known) known = Find::First<Settings>();
    if (!known) known = &SceneObject::Create("Settings").Add<Settings>();
    return *known;
}

void Settings::InitializeQualitySettings() {
    if (!Preferences::Has("QUALITY_DETAIL_v2")) ApplyPlatformDefaults();
    Quality::Apply();
}

void Settings::ApplyPlatformDefaults() {
    Quality::SetDetail(DetailQuality::High);
    Quality::SetShadow(Quality::HighEndDevice() ? ShadowQuality::High : ShadowQuality::Low);
    Quality::SetTexture(TextureQuality::Full);
    Quality::SetResolutionValue(1);
    Log::Info("Quality defaults: Android");
}

std::vector<std::string> Settings::GetTextList(std::string_view path) {
    const auto file = engine::Assets::Read(std::string(path) + ".txt");
    if (!file) throw ArgumentError("There is no text " + std::string(path), "path");
    std::vector<std::string> lines;
    for (std::string_view rest(reinterpret_cast<const char*>(file->data()), file->size()); !rest.empty();) {
        const std::size_t end = std::min(rest.find_first_of("\r\n"), rest.size());
        lines.emplace_back(rest.substr(0, end));
        rest.remove_prefix(end);
        rest.remove_prefix(rest.starts_with("\r\n") ? 2 : rest.empty() ? 0 : 1);
    }
    return lines;
}

void SettingsCamera::Describe(Type<SettingsCamera>& t) {
    using T = SettingsCamera;
    t.Name("SettingsCamera");
    t.Field("lerpToTarget", &T::lerpToTarget);
    t.Field("lerpTargetDamping", &T::lerpTargetDamping);
    t.Field("distance", &T::distance);
    t.Field("height", &T::height);
    t.Field("heightDamping", &T::heightDamping);
    t.Field("lookAtHeight", &T::lookAtHeight);
    t.Field("freeRotation", &T::freeRotation);
    t.Field("velocityRotationThreshold", &T::velocityRotationThreshold);
}

void Settings::Describe(Type<Settings>& t) {
    t.Name("Settings").Base<Behaviour>();
    t.Field("Cameras", &Settings::cameras);
    t.Field("useKeyboard", &Settings::useKeyboard);
}

}  // namespace game
