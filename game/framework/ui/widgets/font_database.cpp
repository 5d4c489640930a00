#include "game/framework/ui/widgets/font_database.h"

#include <algorithm>

#include "engine/types/type.h"

using namespace engine;

namespace game {

ui::Font* FontDatabase::GetFont(LanguageId language, ui::Font* font) const {
    const auto group = std::ranges::find(fontReplacements, Ref(font), &FontReplacementGroup::baseFont);
    if (group == fontReplacements.end()) return font;
    const auto found = std::ranges::find(group->replacements, language, &FontReplacement::language);
    return found == group->replacements.end() ? nullptr : found->replacementFont.Get();
}

void FontReplacement::Describe(Type<FontReplacement>& t) {
    t.Name("VYRFramework.FontReplacement");
    t.Field("language", &FontReplacement::language);
    t.Field("replacementFont", &FontReplacement::replacementFont);
}
void FontReplacementGroup::Describe(Type<FontReplacementGroup>& t) {
    t.Name("VYRFramework.FontReplacementGroup");
    t.Field("baseFont", &FontReplacementGroup::baseFont);
    t.Field("replacements", &FontReplacementGroup::replacements);
}
void FontDatabase::Describe(Type<FontDatabase>& t) {
    t.Name("VYRFramework.FontDatabase").Base<DataAsset>();
    t.Field("fontReplacements", &FontDatabase::fontReplacements);
}

}  // namespace game
