#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "engine/core/object.h"
#include "game/framework/localization/language_info.h"
#include "game/framework/localization/language_key.h"

namespace engine::ui {
class Font;
}
namespace engine::ui::canvas {
class Label;
}

namespace VYRFramework {

// Keeps texts on labels in the language of the player.
class ILocalizer {
public:
    virtual ~ILocalizer() = default;
    virtual void Set(engine::ui::canvas::Label& field, const LanguageKey& key) = 0;
    virtual void Destroy() = 0;  // forgets all labels
};

// Call Set as often as you like, also in every frame: a label that shows the text already costs next to nothing.
class Localizer final : public ILocalizer {
public:
    Localizer();
    ~Localizer() override;

    static std::shared_ptr<Localizer> Shared();  // for those who don't want one of their own

    void Set(engine::ui::canvas::Label& field, const LanguageKey& key) override;
    void Unbind(engine::ui::canvas::Label& field);
    void Destroy() override;

private:
    struct StoredTranslation {
        engine::Ref<engine::ui::canvas::Label> field;
        LanguageKey key;
        LanguageId language;
        std::string translation;
        engine::Ref<engine::ui::Font> font;  // that it had at first
    };
    std::unordered_map<int32_t, StoredTranslation> storedTranslations;
};

}  // namespace VYRFramework
