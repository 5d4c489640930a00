#pragma once

#include <optional>
#include <vector>

#include "engine/core/object.h"
#include "engine/core/shapes.h"
#include "game/screens/designer/paint/mask_canvas.h"
#include "game/screens/designer/paint/panel_map.h"

namespace engine {
class Camera;
class Collider;
class Material;
class Renderer;
class Texture;
class Transform;
struct Hit;
struct Touch;
}  // namespace engine

namespace game {

// The player marks parts of a model's texture by painting on the model itself. What is marked shows on it at once.
class UVPaintController {
public:
    enum class BrushType { Draw, Erase, Line };
    using BrushShape = MaskCanvas::Tip;
    using Vec2 = engine::Vec2;

    static constexpr float MinBrushRadius = 0.004f, MaxBrushRadius = 0.06f;

    // The material is the one that the renderer shows. Throws for a model without a mesh.
    UVPaintController(engine::Renderer& target, engine::Material& shown, int maskSize);
    UVPaintController(const UVPaintController&) = delete;
    ~UVPaintController();

    engine::Ref<engine::Camera> camera;  // the camera that the player looks through
    void SetPanelLabelSource(const engine::Texture* labels) { panels_ = PanelMap(labels); }
    const PanelMap& Panels() const { return panels_; }

    void SetBrushType(BrushType type) { brush_ = type; }
    void SetBrushShape(BrushShape shape) { shape_ = shape; }
    void SetBrushRadius(float);
    void SetMirrorEnabled(bool mirrored) { mirrored_ = mirrored; }  // paints the other side of the truck too

    bool ProcessInput();                                        // call it each frame. True: something has changed
    bool IsPaintingGesture() const { return startedOnModel_; }  // the camera must keep still while this is true
    bool TryPaintPanelAtScreen(Vec2 screen);                    // a second tap takes the panel out again
    int LastPaintedPanelId() const { return lastPanel_; }

    void Undo();  // removes the last stroke with its fill, and the same on the other side
    bool CanUndo() const { return !strokes_.empty(); }
    void ClearMask();
    void SetOverlayTexture(const engine::Texture*);  // shown in marked places; nullptr: they get a colour
    void HidePreview();                              // makes the model look as it did before

    bool HasPaint() const { return !mask_.Empty(); }
    const MaskCanvas& Mask() const { return mask_; }
    std::vector<engine::Parse::Map> GetStrokesJson() const { return StrokesJson(strokes_); }
    std::vector<engine::Parse::Data> GetPanelSeedsJson() const;

private:
    // The drawing on one side of the truck during a gesture.
    struct Side {
        MaskStroke stroke;             // the stroke that is being drawn
        std::vector<MaskStroke> done;  // strokes of this gesture on other pieces of the texture
        std::optional<Vec2> last, lineStart, lineEnd;
        int panel = 0;  // the panel that the gesture stays on; 0: any
    };

    std::optional<engine::Hit> HitAt(const engine::Ray&, float length) const;
    std::optional<engine::Hit> HitAt(Vec2 screen) const;
    std::optional<engine::Hit> HitAtOrAround(Vec2 screen) const;
    bool IsInside(const engine::Hit&, const engine::Ray&) const;
    std::optional<Vec2> MirroredUv(const engine::Hit&) const;
    bool Paintable(Vec2 uv, const Side&) const;
    MaskCanvas::Brush Brush() const;

    void Begin(const engine::Hit&);
    bool Paint(const engine::Hit&);
    void Extend(Side&, Vec2 uv, float moved);
    bool End();
    void FillPanel(Vec2 seed);
    void Replay();
    void Refresh();

    engine::Ref<engine::Renderer> target_;
    engine::Ref<engine::Collider> collider_;
    engine::Ref<engine::Material> shown_;
    engine::Ref<engine::Texture> texture_, formerMask_;
    const engine::Texture* overlay_ = nullptr;
    bool previewed_ = false;

    MaskCanvas mask_;
    PanelMap panels_;
    std::vector<MaskStroke> strokes_;

    BrushType brush_ = BrushType::Draw;
    BrushShape shape_ = BrushShape::Round;
    float radius_ = 0.02f;
    bool mirrored_ = false;

    bool gesture_ = false, startedOnModel_ = false;
    Side own_, mirror_;
    engine::Vec3 lastPoint_;  // last point of the gesture, in the world
    float uvAMetre_ = 1;      // texture units for each metre on the model
    int lastPanel_ = 0;
};

}  // namespace game
