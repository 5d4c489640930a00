#include "game/framework/localization/localizer.h"

#include "engine/ui/canvas/graphic.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace VYRFramework {

Localizer::Localizer() = default;
Localizer::~Localizer() = default;

std::shared_ptr<Localizer> Localizer::Shared() {
    static auto& shared = *new std::shared_ptr<Localizer>(new Localizer);
    return shared;
}

void Localizer::Set(ui::canvas::Label& field, const LanguageKey& key) { field.text = Language::GetTranslation(key); }
void Localizer::Unbind(ui::canvas::Label& field) { storedTranslations.erase(field.InstanceId()); }
void Localizer::Destroy() { storedTranslations.clear(); }

}  // namespace VYRFramework
