#pragma once

#include <vector>

#include "engine/assets/data_asset.h"
#include "engine/ui/font.h"
#include "game/framework/localization/language_info.h"

namespace game {

struct FontReplacement {
    LanguageId language{};
    engine::Ref<engine::ui::Font> replacementFont;

    static void Describe(engine::Type<FontReplacement>&);
};
struct FontReplacementGroup {
    engine::Ref<engine::ui::Font> baseFont;
    std::vector<FontReplacement> replacements;

    static void Describe(engine::Type<FontReplacementGroup>&);
};

// Which font stands in for another in a language.
class FontDatabase final : public engine::DataAsset {
public:
    std::vector<FontReplacementGroup> fontReplacements;

    // The font itself if it has no group; nullptr if its group does not know the language.
    engine::ui::Font* GetFont(LanguageId, engine::ui::Font*) const;

    static void Describe(engine::Type<FontDatabase>&);
};

}  // namespace game
