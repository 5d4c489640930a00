#include "game/framework/localization/localizer.h"

#include <vector>

#include "engine/core/error.h"
#include "engine/scene/scenes.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/right_to_left.h"

using namespace engine;

namespace game {

static std::vector<Localizer*>& Living() {
    static auto& living = *new std::vector<Localizer*>;
    return living;
}

Localizer::Localizer() {
    static const bool follows = [] {
        Language::OnLanguageChanged.Add([](LanguageId) { TranslateAll(); }).Forget();
        Scenes::Unloaded.Add([](Scene) { ForgetDestroyed(); }).Forget();
        return true;
    }();
    (void)follows;
    Living().push_back(this);
}
Localizer::~Localizer() { std::erase(Living(), this); }

void Localizer::Set(Label& field, const LanguageKey& key) {
    const LanguageId language = Language::CurrentLanguage();
    const auto known = storedTranslations_.find(field.InstanceId());
    if (known != storedTranslations_.end() && known->second.key == key && known->second.language == language) {
        if (field.text != known->second.translation) Show(known->second);
        return;
    }

    std::string text;
    if (key.HasKey()) text = Language::GetTranslation(key);
    else if (key.ArgumentCount() > 0) text = key.GetArgument(0).Text();
    else throw InvalidOperation("Unable to translate default LanguageKey with no key and zero arguments.");

    StoredTranslation& stored = storedTranslations_[field.InstanceId()];
    if (stored.field.IsNull()) stored.field = &field, stored.defaultFont = field.style.font;
    stored.key = key;
    stored.language = language;
    // A label that is written from the right takes its text in reading order.
    stored.fromRight = Language::Current().isRightToLeft && HasRightToLeft(text);
    stored.translation = stored.fromRight ? Reversed(text) : std::move(text);
    Show(stored);
}

void Localizer::Show(const StoredTranslation& stored) {
    Label& field = *stored.field;
    field.text = stored.translation;
    field.style.fromRight = stored.fromRight;
    field.style.font = stored.defaultFont;
}

void Localizer::Unbind(Label& field) { storedTranslations_.erase(field.InstanceId()); }
void Localizer::Destroy() { storedTranslations_.clear(); }

void Localizer::TranslateAll() {
    ForgetDestroyed();
    for (Localizer* localizer : std::vector(Living()))
        for (auto& [id, stored] : localizer->storedTranslations_) localizer->Set(*stored.field, stored.key);
}

void Localizer::ForgetDestroyed() {
    for (Localizer* localizer : Living())
        std::erase_if(localizer->storedTranslations_, [](const auto& entry) { return !entry.second.field; });
}

void SetWithFallback(ILocalizer& localizer, ui::canvas::Label& field, const LanguageKey& key, const LanguageKey& fallback) {
    localizer.Set(field, key == LanguageKey::None ? fallback : key);
}

}  // namespace game
