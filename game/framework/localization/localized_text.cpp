#include "game/framework/localization/localized_text.h"

#include "engine/types/type.h"
#include "game/framework/localization/localizer.h"

using namespace engine;

namespace VYRFramework {

static Localizer& Shared() {
    static Localizer& localizer = *new Localizer;  // for all of them
    return localizer;
}

void LocalizedText::Set(std::string key) {
    m_localizationKey = std::move(key);
    ApplyLocalization();
}

void LocalizedText::OnAwake() {
    if (!m_text) m_text = Get<ui::canvas::Label>();
    ApplyLocalization();
}
void LocalizedText::OnDestroy() {
    if (m_text) Shared().Unbind(*m_text);
}

void LocalizedText::ApplyLocalization() {
    if (m_text) Shared().Set(*m_text, LanguageKey::FromData(m_localizationKey));
}

void LocalizedText::Describe(Type<LocalizedText>& t) {
    t.Name("VYRFramework.LocalizedText").Base<Behaviour>();
    t.Field("m_text", &LocalizedText::m_text);
    t.Field("m_localizationKey", &LocalizedText::m_localizationKey);
}

}  // namespace VYRFramework
