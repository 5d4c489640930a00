#include "game/framework/localization/localized_text.h"

#include "engine/types/type.h"
#include "game/framework/localization/localizer.h"

using namespace engine;

namespace game {

static Localizer& Shared() {
    static Localizer& localizer = *new Localizer;  // one for all labels of this kind
    return localizer;
}

void LocalizedText::Set(std::string key) {
    localizationKey = std::move(key);
    ApplyLocalization();
}

void LocalizedText::OnAwake() {
    if (!text) text = Get<ui::canvas::Label>();
    ApplyLocalization();
}
void LocalizedText::OnDestroy() {
    if (text) Shared().Unbind(*text);
}

void LocalizedText::ApplyLocalization() {
    if (text) Shared().Set(*text, LanguageKey::FromData(localizationKey));
}

void LocalizedText::Describe(Type<LocalizedText>& t) {
    t.Name("VYRFramework.LocalizedText").Base<Behaviour>();
    t.Field("m_text", &LocalizedText::text);
    t.Field("m_localizationKey", &LocalizedText::localizationKey);
}

}  // namespace game
