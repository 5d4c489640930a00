#include "game/screens/levels/screenshot_ui.h"

#include "engine/render/camera.h"
#include "engine/render/render_texture.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/entities/markers.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/play_mode.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/editor/viewport/grid.h"
#include "game/framework/scene/layers.h"
#include "game/levels/objects/tools/editor_only.h"
#include "game/online/levels/preview_pictures.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

constexpr float kShape = float(kScreenshotWidth) / float(kScreenshotHeight);
constexpr int kOversampling = 2, ISOLATION_LAYER = 31;
constexpr float kPackFieldOfView = 30, kTanOfHalfOfIt = 0.2679492f, PROP_FRAMING_MULTIPLIER = 0.8f;
constexpr Vec3 kCorner{-0.6337243f, 0.4436070f, -0.6337243f};
constexpr Colour kGround{0.2f, 0.2f, 0.2f, 1};

// Puts objects onto a layer of their own as long as it lives.
class OnOwnLayer {
public:
    explicit OnOwnLayer(std::span<const Ref<SceneObject>> objects) {
        for (const auto& object : objects)
            if (object)
                for (Renderer* renderer : object->GetAll<Renderer>(Where::Below))
                    m_originalLayers.emplace(&renderer->GetObject(), renderer->GetObject().Layer());
        for (const auto& [object, layer] : m_originalLayers)
            if (object) object->SetLayer(ISOLATION_LAYER);
    }
    ~OnOwnLayer() {
        for (const auto& [object, layer] : m_originalLayers)
            if (object) object->SetLayer(layer);
    }
    OnOwnLayer(const OnOwnLayer&) = delete;

private:
    std::map<Ref<SceneObject>, int> m_originalLayers;
};

void SeeOwnLayerOnly(Camera& camera) {
    camera.SetMask(1u << ISOLATION_LAYER);
    camera.SetClearing(ClearWith::Colour);
    camera.SetBackground(kGround);
}

// The editor's own marks that are visible now, and must not be in the picture.
std::vector<Renderer*> EditorsOwnRenderers() {
    std::vector<Renderer*> all;
    for (const auto* marker : Find::All<EditorOnlyRenderer>()) all.push_back(marker->Get<Renderer>());
    for (const auto* grid : Find::All<SceneEditorGrid>()) all.push_back(grid->renderer.Get());
    for (const auto* excluded : Find::All<ScreenshotExclude>())
        for (Renderer* renderer : excluded->GetObject().GetAll<Renderer>(Where::Below)) all.push_back(renderer);
    std::erase_if(all, [](const Renderer* renderer) { return !renderer || !renderer->Enabled(); });
    return all;
}

// A camera for one picture. It has the settings of the editor's camera, but not its handles.
class Shot {
public:
    Shot() {
        const Camera& view = RuntimeSceneEditor::Instance()->Camera()->ActiveCamera();
        camera.SetEnabled(false);
        camera.GetTransform().SetPose(view.GetTransform().Position(), view.GetTransform().Rotation());
        camera.TakeSettings(view);
        // a narrow screen: the picture must not show more than the player saw
        if (const float seen = view.Aspect() / kShape; seen < 1) {
            camera.SetHalfHeight(view.HalfHeight() * seen);
            camera.SetFieldOfView(2 * std::atan(std::tan(view.FieldOfView() / 2 * kRadians) * seen) / kRadians);
        }
        camera.SetPart({0, 0, 1, 1});
        camera.SetMask(view.Mask() & Layers::Instance().gameCameras);
        camera.SetTarget(&*target_);
    }
    ~Shot() { DestroyNow(&camera.GetObject()); }

    void Frame(const Bounds& box) {
        const float distance = std::max(1.f, Length(box.half) / kTanOfHalfOfIt * PROP_FRAMING_MULTIPLIER);
        camera.SetHalfHeight(0);
        camera.SetFieldOfView(kPackFieldOfView);
        camera.SetNear(0.1f);
        camera.SetFar(distance * 3);
        camera.GetTransform().SetPosition(box.centre + kCorner * distance);
        camera.GetTransform().LookAt(box.centre);
    }

    const Texture& Take() {
        const auto hidden = EditorsOwnRenderers();
        for (Renderer* renderer : hidden) renderer->SetEnabled(false);
        camera.Draw();
        for (Renderer* renderer : hidden) renderer->SetEnabled(true);
        return *target_;
    }

    Camera& camera = SceneObject::Create("ScreenshotCamera").Add<Camera>();

private:
    const Temporary target_{
        {.width = kScreenshotWidth * kOversampling, .height = kScreenshotHeight * kOversampling, .depthBits = 24}};
};

}  // namespace

Image ScreenshotUI::TakeScreenshot() {
    Shot shot;
    return CaptureScreenshot(shot.Take());
}

void ScreenshotUI::TakeScreenshot(PublishedLevel& level) {
    Shot shot;
    const Texture& picture = shot.Take();
    if (auto* const marker = Find::First<LevelScreenshotMarker>()) {
        const Transform& place = shot.camera.GetTransform();
        marker->GetTransform().SetPose(place.Position(), place.Rotation());
    }
    level.SetScreenshot(picture);
    level.SetThumbnail(picture);
}

void ScreenshotUI::TakeScreenshot(CommunityLevelProp& pack, std::span<const Ref<SceneObject>> objects,
                                  bool useActiveCamera) {
    const auto box = SceneEditorCameras::TryGetCombinedBounds(objects);
    if (!box) return;
    Shot shot;
    const Transform& place = shot.camera.GetTransform();
    if (useActiveCamera) pack.SetCameraTransform(place.Position(), place.Rotation(), shot.camera.FieldOfView(), box->centre);
    else shot.Frame(*box);
    SeeOwnLayerOnly(shot.camera);

    std::vector<BaseInspectableData*> styles;  // some props look different in a picture, since glass would be invisible
    for (const auto& object : objects)
        if (object)
            for (BaseInspectableData* style : object->GetAll<BaseInspectableData>(Where::Below)) styles.push_back(style);
    for (BaseInspectableData* style : styles) style->OnBeforeGeneratePreviewTexture();

    {
        const OnOwnLayer alone(objects);
        pack.SetScreenshot(shot.Take());
    }
    for (BaseInspectableData* style : styles) style->ApplyPropertyChanges();
}

// Lets the player fly around some objects, which fill the picture at first.
class ScreenshotUI::Isolation {
public:
    explicit Isolation(std::span<const Ref<SceneObject>> objects)
        : alone_(objects), cameras_(*RuntimeSceneEditor::Instance()->Camera()), wasDrone_(cameras_.IsDroneActive()) {
        const Transform& view = cameras_.ActiveCamera().GetTransform();
        position_ = view.Position(), rotation_ = view.Rotation();
        if (!wasDrone_) cameras_.SetActiveCam(true);
        Camera& camera = *cameras_.droneCam->droneCam;
        mask_ = camera.Mask(), clearing_ = camera.Clearing(), background_ = camera.Background();
        SeeOwnLayerOnly(camera);
        if (const auto box = SceneEditorCameras::TryGetCombinedBounds(objects)) {
            const float halfView = std::tan(camera.FieldOfView() / 2 * kRadians),
                        distance = std::max(1.f, Length(box->half) / halfView);
            cameras_.droneCam->SetRotationPosition(box->centre + kCorner * distance, Quat::Look(-kCorner));
        }
    }
    ~Isolation() {
        if (!RuntimeSceneEditor::IsRunning()) return;
        Camera& camera = *cameras_.droneCam->droneCam;
        camera.SetMask(mask_), camera.SetClearing(clearing_), camera.SetBackground(background_);
        cameras_.droneCam->SetRotationPosition(position_, rotation_);
        if (!wasDrone_) cameras_.SetActiveCam(false);
    }

private:
    const OnOwnLayer alone_;
    SceneEditorCameras& cameras_;
    const bool wasDrone_;
    Vec3 position_;
    Quat rotation_;
    uint32_t mask_;
    ClearWith clearing_;
    Colour background_;
};

// Moves the editor's camera to where the level's last picture was taken.
static void SeeLastPicture() {
    const auto* const marker = Find::First<LevelScreenshotMarker>();
    if (!marker || marker->GetTransform().Position() == Vec3()) return;
    RuntimeSceneEditor::Instance()->Camera()->LookFrom(marker->GetTransform().Position(), marker->GetTransform().Rotation());
}

void ScreenshotUI::Open(StoreDialog& menu, std::function<void()> onConfirm, std::span<const Ref<SceneObject>> objects) {
    auto& bar = Spawn<ScreenshotUI>();
    bar.menu_ = &menu;
    bar.onConfirm_ = std::move(onConfirm);
    if (!objects.empty()) bar.isolation_ = std::make_shared<Isolation>(objects);
    else SeeLastPicture();
    RuntimeSceneEditor::HideMenus();
    menu.StepAsideFor(bar);
}

void ScreenshotUI::OnUnwire() {
    isolation_.reset();
    if (RuntimeSceneEditor::IsRunning()) RuntimeSceneEditor::ShowMenus();
    StoreDialog::OnUnwire();
}

bool ScreenshotUI::IsOpen() { return FindOpen<ScreenshotUI>(); }

void ScreenshotUI::Abandon() {
    ScreenshotUI* const bar = FindOpen<ScreenshotUI>();
    if (!bar) return;
    if (bar->menu_) bar->menu_->Close();
    bar->Close();
}

void ScreenshotUI::Fill() {
    OnClick("take-picture", [this] { onConfirm_(), Close(); });
    OnClick("cancel-picture", [this] {
        if (!isolation_) SeeLastPicture();
        Close();
    });
    Part("take-picture").Focus();  // for keys and controllers; the mouse moves the view
}

// Shows the frame of the picture, as large as fits onto the screen.
void ScreenshotUI::PlaceFrame() {
    const Rect screen = Root()->Layout();
    if (!(screen.width > 0)) return;
    const float width = std::min(screen.width, screen.height * kShape), height = width / kShape;
    Part("picture-frame")
        .Inline()
        .Left((screen.width - width) / 2)
        .Top((screen.height - height) / 2)
        .Width(width)
        .Height(height);
}

void ScreenshotUI::OnUpdate() {
    if (Root()) PlaceFrame();
    if (RuntimeEditorPlayMode::IsPlayModeActive()) Abandon();
    else if (!TopModal()) TakeBackKey();
}

void ScreenshotUI::Describe(Type<ScreenshotUI>& t) { t.Name("KRB.OnlineLevelStore.ScreenshotUI").Base<StoreDialog>(); }

}  // namespace game
