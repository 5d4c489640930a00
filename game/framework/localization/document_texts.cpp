#include "game/framework/localization/document_texts.h"

#include "engine/core/lifecycle.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/text_field.h"
#include "engine/ui/doc/tooltips.h"
#include "game/framework/localization/language.h"

using namespace engine::ui::doc;

namespace game {

static std::string Translate(const std::string& key) {
    return key.empty() ? key : Language::GetTranslation(LanguageKey::FromData(key));
}

static const engine::StartupHook hook{engine::Startup::Earliest, [] { tooltipWording = &Translate; }};

struct KeptKey {
    std::string key;
};

// Sheets put badges and the like on the other side then.
static void TellDirection(Element& root) { root.Class("from-right", Language::Current().isRightToLeft); }

void LocalizeTree(Element& root) {
    TellDirection(root);
    for (const Ptr<Element>& element : root.FindAll({}, "loc")) {
        element->Class("loc", false);
        if (auto* text = dynamic_cast<Text*>(element.get())) {
            if (!text->data.has_value()) text->data = KeptKey{text->Get()};
            text->Set(Translate(text->Get()));
        }
        if (auto* field = dynamic_cast<TextField*>(element.get())) field->placeholder = Translate(field->placeholder);
        if (auto* field = dynamic_cast<AnyField*>(element.get()); field && !field->Caption().empty())
            field->SetCaption(Translate(field->Caption()));
    }
}

void RelocalizeTree(Element& root) {
    TellDirection(root);
    for (const Ptr<Text>& text : root.FindAll<Text>())
        if (const auto* kept = std::any_cast<KeptKey>(&text->data)) text->Set(Translate(kept->key));
}

}  // namespace game
