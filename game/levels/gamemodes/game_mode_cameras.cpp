#include <algorithm>

#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/cameras/camera_positions_editing_ui.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/viewport/selection.h"
#include "game/levels/gamemodes/game_mode_data.h"

using namespace engine;

namespace game {
namespace {

constexpr int kFewestTvCameras = 4, kMostTvCameras = 12, kMostPans = 4;
constexpr float kQuickestPan = 0.5f, kSlowestPan = 10, kFieldOfView = 60;

CameraProperties At(const GameModeData::Markers& markers, std::size_t index, std::string label) {
    if (index >= markers.size() || !markers[index]) return {std::move(label), {}, {}, kFieldOfView};
    return {std::move(label), markers[index]->Position(), markers[index]->Rotation(), kFieldOfView};
}

std::string TvLabel(std::size_t index) { return "Camera " + std::to_string(index + 1); }

}  // namespace

void DefaultModeCameras::Describe(Type<DefaultModeCameras>& t) {
    using T = DefaultModeCameras;
    t.Name("KRB.RuntimeEditor.DefaultModeCameras").Base<Behaviour>();
    t.Field("legacyTvCameras", &T::legacyTvCameras);
    t.Field("legacyCameraStartPositions", &T::legacyCameraStartPositions);
    t.Field("legacyCameraEndPositions", &T::legacyCameraEndPositions);
}

void GameModeData::CameraPan::Describe(Type<CameraPan>& t) {
    t.Name("KRB.RuntimeEditor.GameModeData+CameraPan").Storable();
    t.Field("points", &CameraPan::points);
}

void GameModeData::ValidateCameraPositions() {
    tvCameraCount = std::clamp(tvCameraCount, kFewestTvCameras, kMostTvCameras);  // a file may hold any number
    panCount = std::clamp(panCount, 1, kMostPans);
    panSpeed = std::clamp(panSpeed, kQuickestPan, kSlowestPan);

    const auto* const defaults = Find::First<DefaultModeCameras>();
    const Markers none;
    const Markers& legacyTvCameras = defaults ? defaults->legacyTvCameras : none;
    const Markers& starts = defaults ? defaults->legacyCameraStartPositions : none;
    const Markers& ends = defaults ? defaults->legacyCameraEndPositions : none;

    auto& tv = tvCameraPositions;
    if (tv.empty())
        while (tv.size() < legacyTvCameras.size()) tv.push_back(At(legacyTvCameras, tv.size(), TvLabel(tv.size())));
    while (std::ssize(tv) < tvCameraCount) tv.push_back(At(legacyTvCameras, 0, TvLabel(tv.size())));

    if (cameraPans.empty())
        for (const std::size_t pan : {0, 1}) cameraPans.push_back({{At(starts, pan, "Start"), At(ends, pan, "End")}});
    cameraPans.resize(std::max(cameraPans.size(), std::size_t(panCount)));
    for (CameraPan& pan : cameraPans)
        if (pan.points.empty())
            pan.points = {{"Start", {-10, 0, 0}, {}, kFieldOfView}, {"End", {10, 0, 0}, {}, kFieldOfView}};
}

std::span<const CameraProperties> GameModeData::TVCameraPositions() const {
    return std::span(tvCameraPositions).first(std::min(tvCameraPositions.size(), std::size_t(tvCameraCount)));
}

void GameModeData::CreateControlsUI_Cameras(SceneObject& parent) {
    using namespace InspectorControlFactory;
    constexpr const char* kPicture = "RuntimeEditor/Modes/camera";
    RangeProperty(*this, "TV Camera Count", "m_tvCameraCount", kFewestTvCameras, kMostTvCameras, parent);
    NumberedButtons("TV Cameras", "m_tvCameraCount", parent, "EditTvCameras", "TV Camera {0}", kPicture);
    RangeProperty(*this, "Starting Camera Time", "m_panSpeed", kQuickestPan, kSlowestPan, parent);
    RangeProperty(*this, "Starting Camera Count", "m_panCount", 1, kMostPans, parent);
    NumberedButtons("Starting Cameras", "m_panCount", parent, "EditCameraPans", "Camera {0}", kPicture);
    Button(*this, "Preview", {"Preview", "Preview"}, parent);
}

Task<> GameModeData::EditTvCameras(int index) {
    ValidateCameraPositions();
    CameraPositionsEditingUI::Cameras inUse(TVCameraPositions().begin(), TVCameraPositions().end());
    const auto edited =
        co_await CameraPositionsEditingUI::EditCameras({"TV Cameras", "TV Cameras"}, false, index, std::move(inUse));
    if (!IsDestroyed()) Edit([&] { std::ranges::copy(edited, tvCameraPositions.begin()); });
}

Task<> GameModeData::EditCameraPans(int index) {
    ValidateCameraPositions();
    const LanguageKey title = LanguageKey("Starting Cameras {0}", "Starting Cameras {0}").With(index + 1);
    const auto edited = co_await CameraPositionsEditingUI::EditCameras(title, true, 0, cameraPans.at(index).points);
    if (!IsDestroyed()) Edit([&] { cameraPans.at(index).points = edited; });
}

CameraFlight* GameModeData::PlayStartingCameras(std::function<void()> onCompleted, bool useUnscaledTime) {
    if (Find::First<CameraFlight>()) return nullptr;
    ValidateCameraPositions();
    Selection::ClearSelection();
    std::vector<CameraFlight::Path> paths;
    for (int pan = 0; pan < panCount; pan++) paths.push_back(cameraPans[pan].points);
    return &CameraFlight::Start(paths, {panSpeed, 1, 0.5f, useUnscaledTime}, std::move(onCompleted));
}

void GameModeData::Preview() {
    const Ref flight = PlayStartingCameras([] { ToggleSkipPreview(false); }, true);
    if (!flight) return;
    CreateSkipPreview([flight] {
        if (flight) flight->Complete();
    });
}

void GameModeData::CreateSkipPreview(std::function<void()> tapAction) {
    auto* listener = Find::First<SkipPreviewListener>(Inactive::Include);
    if (!listener) listener = &SceneObject::Create("PreviewCameraCanvas").Add<SkipPreviewListener>();
    listener->tapped = std::move(tapAction);
    ToggleSkipPreview(true);
}

void GameModeData::ToggleSkipPreview(bool show) {
    auto* const listener = Find::First<SkipPreviewListener>(Inactive::Include);
    if (!listener) return;
    listener->GetObject().SetActive(show);
    if (!show) listener->tapped = nullptr;
}

}  // namespace game
