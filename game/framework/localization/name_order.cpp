#include "game/framework/localization/name_order.h"

#include <unicode/coll.h>

#include <memory>

#include "game/framework/localization/language.h"

namespace game {

static const icu::Collator* RulesOf(std::string_view isoCode) {
    static std::string known;
    static std::unique_ptr<icu::Collator> rules;
    if (!rules || known != isoCode) {
        UErrorCode error = U_ZERO_ERROR;
        known = isoCode;
        rules.reset(icu::Collator::createInstance(icu::Locale(known.c_str()), error));
    }
    return rules.get();
}

std::string NameOrder(std::string_view name) {
    const icu::Collator* const rules = RulesOf(Language::ISOCode());
    if (!rules) return std::string(name);  // ICU's data are missing on this machine
    const auto text = icu::UnicodeString::fromUTF8({name.data(), int32_t(name.size())});
    std::string key(std::size_t(rules->getSortKey(text, nullptr, 0)), '\0');
    rules->getSortKey(text, reinterpret_cast<uint8_t*>(key.data()), int32_t(key.size()));
    return key;
}

}  // namespace game
