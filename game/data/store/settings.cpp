#include "game/data/store/settings.h"

#include "engine/core/lifecycle.h"
#include "game/data/store/database.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game::Database {

static SystemProperty Default(SystemPropertyEnum property) {
    SystemProperty record;
    record.type = int(property);
    switch (property) {
        case SystemPropertyEnum::MusicVolume:
        case SystemPropertyEnum::SteeringSensitivty: record.valFloat = 0.5f; break;
        case SystemPropertyEnum::SoundVolume: record.valFloat = 1; break;
        case SystemPropertyEnum::LeagueGhostMode: record.valBool = true; break;
        default: break;
    }
    return record;
}

std::optional<SystemProperty> GetSystemProperty(SystemPropertyEnum property) {
    RecordStore* const store = ObjectDb();
    if (!store) return {};
    std::optional<SystemProperty> found;
    for (const SystemProperty& record : store->All<SystemProperty>())
        if (record.type == int(property)) found = record;  // the last one counts
    return found ? found : Default(property);
}

template <class V> static void Set(SystemPropertyEnum property, V SystemProperty::* value, V to) {
    std::optional<SystemProperty> record = GetSystemProperty(property);
    if (!record) return;
    (*record).*value = std::move(to);
    StoreObject(*record);
}

void SetSystemProperty(SystemPropertyEnum property, std::string_view valString) {
    Set(property, &SystemProperty::valString, std::string(valString));
}
void SetSystemProperty(SystemPropertyEnum property, const char* valString) {
    SetSystemProperty(property, std::string_view(valString));
}
void SetSystemProperty(SystemPropertyEnum property, int valInt) { Set(property, &SystemProperty::valInt, valInt); }
void SetSystemProperty(SystemPropertyEnum property, float valFloat) { Set(property, &SystemProperty::valFloat, valFloat); }
void SetSystemProperty(SystemPropertyEnum property, bool valBool) { Set(property, &SystemProperty::valBool, valBool); }

// ---- The language is kept whenever it changes

static Subscription languageChanged;
static const StartupHook initLanguageCallback{Startup::BeforeFirstScene, [] {
                                                  languageChanged = Language::OnLanguageChanged.Add([](LanguageId) {
                                                      SetSystemProperty(SystemPropertyEnum::Language, Language::ISOCode());
                                                  });
                                              }};

}  // namespace game::Database
