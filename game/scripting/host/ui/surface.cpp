#include "game/scripting/host/ui/surface.h"

#include "engine/input/screen.h"
#include "engine/scene/scene_object.h"

namespace game {

using engine::Rect;

doc::Ptr<doc::Element> MakeOverlay(std::string_view name) {
    const auto overlay = std::make_shared<doc::Element>();
    overlay->SetName(name);
    overlay->picks = false;
    overlay->Inline().Position(doc::Position::Absolute).Left(0).Top(0).Right(0).Bottom(0);
    return overlay;
}

UiToolkitSurface::UiToolkitSurface(doc::PanelSettings& settings, const IScriptUiArea* area, engine::Transform* parent)
    : area(area),
      document_(&engine::SceneObject::Create("~ScriptUi", parent).Add<doc::Document>()),
      root_(MakeOverlay("script-ui")),
      safe_(MakeOverlay("safe-area")) {
    document_->settings = &settings;
    root_->Class("script-ui");
    root_->Add(safe_);
}

UiToolkitSurface::~UiToolkitSurface() {
    root_->Remove();
    if (document_) engine::Destroy(&document_->GetObject());
}

void UiToolkitSurface::Tick() {
    const doc::Ptr<doc::Element> top = document_ ? document_->Root() : nullptr;
    if (!top) return;
    if (root_->Parent() != top.get()) top->Add(root_);

    const float width = float(engine::Screen::Width()), height = float(engine::Screen::Height());
    const Rect safe = engine::Screen::SafeArea();
    const auto share = [](float part, float whole) { return doc::Percent(100 * part / whole); };
    safe_->Inline().Left(share(safe.x, width)).Right(share(width - safe.Max().x, width));
    safe_->Inline().Bottom(share(safe.y, height)).Top(share(height - safe.Max().y, height));
    root_->Class(narrowClass, IsNarrow({engine::Screen::Width(), engine::Screen::Height()}));
    notes_.Update(*root_);
}

doc::Ptr<doc::Element> UiToolkitSurface::AddLayer(std::string_view name, bool confined) {
    const doc::Ptr<doc::Element> layer = MakeOverlay(name);
    layer->Inline().Overflow(doc::Overflow::Hidden);
    (confined ? safe_ : root_)->Add(layer);
    return layer;
}

}  // namespace game
