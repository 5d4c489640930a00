#pragma once

#include <memory>
#include <string>
#include <string_view>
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

namespace game {

// Keeps texts on labels in the language of the player.
class ILocalizer {
public:
    using Label = engine::ui::canvas::Label;

    virtual ~ILocalizer() = default;
    virtual void Set(Label& field, const LanguageKey& key) = 0;
    virtual void Destroy() = 0;  // forgets all labels
};

// Sets the first key, or the second one if the first is None.
void SetWithFallback(ILocalizer&, engine::ui::canvas::Label& field, const LanguageKey& key, const LanguageKey& fallback);

// Screens have one of their own, or share one: Context::Current().Get<ILocalizer>(). Call Set as often as you like, also
// in every frame: nothing happens while the label shows the right text.
class Localizer final : public ILocalizer {
public:
    Localizer();
    Localizer(const Localizer&) = delete;
    ~Localizer() override;

    void Set(Label& field, const LanguageKey& key) override;  // throws for None
    void Unbind(Label& field);
    void Destroy() override;

private:
    // The text that this localizer has last written to a label.
    struct StoredTranslation {
        engine::Ref<Label> field;
        engine::Ref<engine::ui::Font> defaultFont;  // the label's own font, which it gets back with every new text
        LanguageKey key;
        LanguageId language = LanguageId::Unknown;
        std::string translation;  // the text that the label shows
        bool fromRight = false;
    };
    static void Show(const StoredTranslation&);
    static void TranslateAll();
    static void ForgetDestroyed();

    std::unordered_map<int32_t, StoredTranslation> storedTranslations_;  // by the label's id
};

}  // namespace game
