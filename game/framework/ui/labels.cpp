#include "game/framework/ui/labels.h"

#include <algorithm>
#include <vector>

#include "engine/input/screen.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/value.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/tween.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/legacy_language.h"
#include "game/framework/ui/pad_hints.h"

using namespace engine;

namespace game {

std::string Grouped(int number) { return FormatNumber(number, "#,###"); }

void SetMaterial(ui::sprite::Figure& figure, Material* material) {
    if (!material) return;
    Renderer& renderer = figure.Drawn();
    renderer.SetSharedMaterials(std::vector<Material*>(renderer.SharedMaterials().size(), material));
}

float ScaleToFit(float width) {
    return std::clamp(2 * float(Screen::Width()) / float(std::max(Screen::Height(), 1)) / width, 0.1f, 1.f);
}

void PopUp(Component& shown, float seconds) {
    Transform& place = shown.GetTransform();
    ui::StopTweens(place);
    place.SetLocalScale({});
    ui::ScaleTo(place, Vec3::One(), {.seconds = seconds, .ease = ui::Ease::Spring});
}

void ShakeAt(Transform& place, Vec3 home) {
    ui::FinishTweens(place);
    place.SetPosition(home);
    ui::Shake(place, Vec3::One() * 0.1f, {.seconds = 0.5f});
}

void Translate(ui::sprite::Label& label, std::string_view english) {
    label.Set(english);
    LegacyLanguage::Update(&label, english);
}

std::string_view TapToContinue() { return UsesPad() ? "A: CONTINUE" : "CLICK TO CONTINUE"; }

void Translate(const Component& display, std::initializer_list<Caption> captions) {
    for (const auto& [path, english] : captions)
        if (const Transform* found = display.GetTransform().Find(path))
            if (auto* label = found->Get<ui::sprite::Label>()) Translate(*label, english);
}

EitherLabel EitherLabel::Beside(const Component& component) {
    return {component.Get<ui::sprite::Label>(), component.Get<ui::canvas::Label>()};
}

void EitherLabel::Set(std::string_view text) const {
    if (sprite) sprite->Set(text);
    if (canvas) canvas->text = text;
}

}  // namespace game
