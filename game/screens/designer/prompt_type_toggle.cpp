#include "game/screens/designer/prompt_type_toggle.h"

#include <algorithm>

#include "engine/types/type.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/localization/language.h"
#include "game/screens/menus/pills.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {

static constexpr std::string_view kServerKeys[] = {"text", "design", "character"};

PromptTypeToggle::PromptTypeToggle() {
    Class("prompt-type-toggle");
    static const LanguageKey kLabels[] = {{"TEXT", "TEXT"}, {"DESIGN", "DESIGN"}, {"CHARACTER", "CHARACTER"}};
    for (std::size_t i = 0; i < chips_.size(); i++) {
        chips_[i] = AddNew<Button>(Language::GetTranslation(kLabels[i]));
        chips_[i]->Class("prompt-type-chip");
        chips_[i]
            ->clicked
            .Add([this, i] {
                autoFlickedToText_ = false;
                Select(PromptType(i));
            })
            .Forget();
    }
    Mark();
    On<GeometryChanged>([this](GeometryChanged& e) {
        if (!(e.now.width > 1 && referenceWidth > 1)) return;
        ResponsivePillContainer::ApplyChipScale(*this, "prompt-type-chip",
                                                std::clamp(e.now.width / referenceWidth, minScale, 1.f), magnification);
    });
}

void PromptTypeToggle::Mark() {
    for (std::size_t i = 0; i < chips_.size(); i++) chips_[i]->Class("prompt-type-chip-active", PromptType(i) == selected_);
}

void PromptTypeToggle::Select(PromptType type) {
    if (std::exchange(selected_, type) == type) return;
    Mark();
    changed.Raise(type);
}

void PromptTypeToggle::SetCharacterVisible(bool visible) {
    chips_[2]->Class("hidden", !visible);
    if (!visible && selected_ == PromptType::Character) Select(PromptType::Design);
}

std::string_view PromptTypeToggle::ServerKey() const { return kServerKeys[std::size_t(selected_)]; }
PromptTypeToggle::PromptType PromptTypeToggle::FromServerKey(std::string_view key) {
    const auto found = std::ranges::find(kServerKeys, key);
    return found == std::end(kServerKeys) ? PromptType::Design : PromptType(found - std::begin(kServerKeys));
}

// ---- Quotes

static std::size_t FindAny(std::string_view text, std::initializer_list<std::string_view> marks, std::size_t from,
                           std::size_t* length) {
    std::size_t first = text.npos;
    for (const std::string_view mark : marks)
        if (const std::size_t at = text.find(mark, from); at < first) first = at, *length = mark.size();
    return first;
}

static bool HasQuotedPassage(std::string_view text) {
    std::size_t length = 0;
    for (std::size_t at = 0; (at = FindAny(text, {"'", "\"", "‘", "“"}, at, &length)) != text.npos;) {
        at += length;
        const std::size_t end = FindAny(text, {"'", "\"", "’", "”"}, at, &length);
        if (end == text.npos) return false;
        if (end > at) return true;
    }
    return false;
}

void PromptTypeToggle::BindAutoDetect(const Ptr<TextField>& field) {
    if (!field) return;
    field->On<Changed<std::string>>([this](Changed<std::string>& e) {
        if (autoFlickedToText_ || !HasQuotedPassage(e.now)) return;
        autoFlickedToText_ = true;
        Select(PromptType::Text);
    });
}

std::string_view PromptTypeToggle::UnwrapType(std::string_view prompt) {
    constexpr std::string_view kPrefix = "Render this as ";
    const std::size_t colon = prompt.starts_with(kPrefix) ? prompt.find(':', kPrefix.size()) : prompt.npos;
    if (colon == prompt.npos) return prompt;
    const std::string_view type = prompt.substr(kPrefix.size(), colon - kPrefix.size());
    if (type != "text" && type != "a design" && type != "a character") return prompt;
    const std::string_view rest = prompt.substr(colon + 1);
    return rest.starts_with(' ') ? rest.substr(1) : rest;
}

void PromptTypeToggle::Describe(Type<PromptTypeToggle>& t) {
    using T = PromptTypeToggle;
    t.Name("PromptTypeToggle").Base<Element>();
    t.Field("ReferenceWidth", &T::referenceWidth).With(Attribute{"reference-width"});
    t.Field("MinScale", &T::minScale).With(Attribute{"min-scale"});
    t.Field("Magnification", &T::magnification).With(Attribute{"magnification"});
}

}  // namespace game
