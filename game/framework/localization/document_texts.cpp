#include "game/framework/localization/document_texts.h"

#include "engine/core/lifecycle.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/text_field.h"
#include "engine/ui/doc/tooltips.h"
#include "game/framework/localization/language.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {
namespace {

std::string Translate(const std::string& key) {
    return key.empty() ? key : Language::GetTranslation(LanguageKey::FromData(key));
}

// What an element shows, and the key that the markup gave for it.
struct KeptText {
    std::string key, shown;

    void Renew(const std::string& now, auto write) {
        if (key.empty() || now != shown) return;  // code has written another text into the element
        shown = Translate(key);
        write(shown);
    }
};
struct KeptTexts {
    KeptText text, placeholder, caption;
};

void Renew(Element& element, KeptTexts& kept) {
    if (auto* text = dynamic_cast<Text*>(&element))
        kept.text.Renew(text->Get(), [&](const std::string& shown) { text->Set(shown); });
    if (auto* field = dynamic_cast<TextField*>(&element))
        kept.placeholder.Renew(field->placeholder, [&](const std::string& shown) { field->placeholder = shown; });
    if (auto* field = dynamic_cast<AnyField*>(&element))
        kept.caption.Renew(field->Caption(), [&](const std::string& shown) { field->SetCaption(shown); });
}

KeptTexts KeysOf(const Element& element) {
    const auto key = [](const std::string& text) { return KeptText{text, text}; };
    KeptTexts keys;
    if (const auto* text = dynamic_cast<const Text*>(&element)) keys.text = key(text->Get());
    if (const auto* field = dynamic_cast<const TextField*>(&element)) keys.placeholder = key(field->placeholder);
    if (const auto* field = dynamic_cast<const AnyField*>(&element)) keys.caption = key(field->Caption());
    return keys;
}

// Sets a class by which style sheets put badges and the like on the other side.
void TellDirection(Element& root) { root.Class("from-right", Language::Current().isRightToLeft); }

void FollowLanguage(LanguageId) {
    for (const Document* document : Document::All()) {
        const Ptr<Element> root = document->Root();
        if (!root) continue;
        for (const auto& part : root->FindAll({}, "from-right")) part->Class("from-right", false);
        TellDirection(*root);
        for (const auto& element : root->FindAll())
            if (auto* kept = std::any_cast<KeptTexts>(&element->data)) Renew(*element, *kept);
    }
}

Subscription languageChanged;
const StartupHook hook{Startup::Earliest, [] {
                           tooltipWording = &Translate;
                           languageChanged = Language::OnLanguageChanged.Add(&FollowLanguage);
                       }};

}  // namespace

void LocalizeTree(Element& root) {
    TellDirection(root);
    for (const Ptr<Element>& element : root.FindAll({}, "loc")) {
        element->Class("loc", false);
        KeptTexts texts = KeysOf(*element);
        Renew(*element, texts);
        if (!element->data.has_value() || std::any_cast<KeptTexts>(&element->data)) element->data = std::move(texts);
    }
}

}  // namespace game
