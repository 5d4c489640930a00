#include "game/screens/designer/dialogs/flag_dialog.h"

#include <algorithm>

#include "engine/types/type.h"
#include "engine/ui/painter.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/trim.h"
#include "game/screens/designer/dialogs/svg_path_outline.h"

using namespace engine;

namespace game {

static constexpr Vec2 kViewBox{200, 100};  // the pole stands at the left edge

// For shapes that the backend names without drawing them.
static constexpr std::pair<std::string_view, std::string_view> BuiltinShapeOutlines[] = {
    {"rectangle", "M0,0 L150,0 L150,100 L0,100 Z"},
    {"square", "M0,0 L100,0 L100,100 L0,100 Z"},
    {"pennant", "M0,0 L200,50 L0,100 Z"},
    {"swallowtail", "M0,0 L150,0 L100,50 L150,100 L0,100 Z"},
    {"burgee", "M0,0 L150,0 L120,50 L150,100 L0,100 Z"},
    {"fishtail", "M0,0 L120,0 Q150,25 120,50 Q150,75 120,100 L0,100 Z"},
    {"streamer", "M0,35 L200,40 L200,60 L0,65 Z"},
    {"double_pointed", "M0,0 L120,0 L150,25 L120,50 L150,75 L120,100 L0,100 Z"},
    {"rounded", "M0,0 L100,0 Q150,50 100,100 L0,100 Z"},
    {"serrated", "M0,0 L120,0 L140,12 L120,25 L140,37 L120,50 L140,62 L120,75 L140,87 L120,100 L0,100 Z"},
    {"chevron", "M0,0 L100,0 L150,50 L100,100 L0,100 Z"},
    {"split_tail", "M0,0 L150,0 L80,50 L150,100 L0,100 Z"},
    {"wavy", "M0,0 L100,0 C160,25 160,75 100,100 L0,100 Z"},
    {"fringed",
     "M0,0 L130,0 L130,100 L0,100 Z M130,8 L143,8 M130,18 L143,18 M130,28 L143,28 M130,38 L143,38 M130,48 L143,48 M130,58 "
     "L143,58 M130,68 L143,68 M130,78 L143,78 M130,88 L143,88"},
};

static bool IsShape(std::string_view group) { return group == "SHAPE" || group == "shape"; }

void AIFlagGenerationDialog::BuildExtras(doc::Element& root) {
    const auto outline = root.Find("shape-outline");
    if (!outline) return;
    outline->Paint([this, at = outline.get()](ui::Painter& painter) {
        const Rect room = at->ContentRect();
        SvgPathOutline::Paint(painter, {room.width, room.height}, path_, viewBox_, Colour::White().WithAlpha(0.7f), 3);
    });
}

void AIFlagGenerationDialog::UpdateShapeOutline() {
    const auto outline = Part("shape-outline");
    if (!outline) return;
    path_.clear();
    viewBox_ = kViewBox;
    if (const OptionPills::Option* const shape = pills_.SelectedOption("SHAPE"); shape && !HasResult()) {
        const auto known =
            std::ranges::find(BuiltinShapeOutlines, shape->Key, &std::pair<std::string_view, std::string_view>::first);
        path_ = !shape->SvgPath.empty()                   ? std::string_view(shape->SvgPath)
                : known != std::end(BuiltinShapeOutlines) ? known->second
                                                          : "";
        if (shape->SvgWidth > 0) viewBox_.x = shape->SvgWidth;
        if (shape->SvgHeight > 0) viewBox_.y = shape->SvgHeight;
    }
    outline->Repaint();
}

// After a change of shape the old result no longer fits.
void AIFlagGenerationDialog::PillPicked(const std::string& group, const OptionPills::Option&, bool isNew) {
    if (!IsShape(group) || !isNew) return;
    DropResult();
    UpdateShapeOutline();
}

bool AIFlagGenerationDialog::AllowsCustom(const OptionPills::Group& group) const { return !IsShape(group.Key); }

bool AIFlagGenerationDialog::ValidateGeneratePrompt(const std::string& prompt) {
    if (!Trim(prompt).empty()) return true;
    ShowInfo(Language::GetTranslation(
        LanguageKey("livery_describe_the_flag_you_want_before", "Describe the flag you want before generating.")));
    return false;
}

void AIFlagGenerationDialog::Describe(Type<AIFlagGenerationDialog>& t) {
    t.Name("AIFlagGenerationDialog").Base<AIGenerationDialog>();
}

}  // namespace game
