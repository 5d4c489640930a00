#include "engine/app/application.h"
#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/types/type.h"
#include "game/framework/localization/language.h"
#include "game/scripting/scene/api/api.h"
#include "game/scripting/scene/mod_runtime.h"

// The types without members are what scripts name: the policy sends each use on to the type that serves it.
namespace game {

using namespace engine;

namespace {

using Text = const std::string&;

ScriptStorage& Store() { return *EngineScripting::runtime->storage; }

ScriptStorage::Scope Scope() {
    const ModScriptPtr script = CurrentScript();
    return script ? std::optional(script->entryId) : std::nullopt;
}

template <auto member, class... A> auto InScope(A... arguments) { return (Store().*member)(Scope(), arguments...); }

template <auto get, class V> V OrElse(Text key, V otherwise) {
    return Store().Has(Scope(), key) ? InScope<get>(key) : otherwise;
}

struct PlayerPrefs {
    static void Describe(Type<PlayerPrefs>& t) { t.Name("Engine.PlayerPrefs"); }
};
struct PlayerPrefsApi {
    static void Describe(Type<PlayerPrefsApi>& t) {
        t.Name("VYRGames.Scripting.Engine.ScriptApi.PlayerPrefsApi");
        t.Method("SetInt", &InScope<&ScriptStorage::SetInt, Text, int>);
        t.Method("SetFloat", &InScope<&ScriptStorage::SetFloat, Text, float>);
        t.Method("SetString", &InScope<&ScriptStorage::Set, Text, Text>);
        t.Method("GetInt", &OrElse<&ScriptStorage::GetInt, int>).Takes({"key", {"otherwise", 0}});
        t.Method("GetFloat", &OrElse<&ScriptStorage::GetFloat, float>).Takes({"key", {"otherwise", 0.f}});
        t.Method("GetString", &OrElse<&ScriptStorage::Get, std::string>).Takes({"key", {"otherwise", ""}});
        t.Method("HasKey", &InScope<&ScriptStorage::Has, Text>);
        t.Method("DeleteKey", &InScope<&ScriptStorage::Delete, Text>);
        t.Method("DeleteAll", &InScope<&ScriptStorage::Clear>);
        t.Method("Save", +[] {});  // the runtime saves every few seconds; a script must not decide how often the disk works
    }
};

struct ApplicationFront {
    static void Describe(Type<ApplicationFront>& t) { t.Name("Engine.Application"); }
};
struct ApplicationApi {
    static void Describe(Type<ApplicationApi>& t) {
        t.Name("VYRGames.Scripting.Engine.ScriptApi.ApplicationApi");
        t.Property("platform", +[] { return Application::Info().platform; });
        t.Property("isMobilePlatform", +[] { return false; });
        t.Property("version", +[] { return Application::Info().version; });
        t.Property("frameRate", &Application::FrameRate);
        t.Property("language", +[] { return std::string(Language::Current().isoCode); });
        t.Property("isFocused", &Application::IsFocused);
    }
};

struct Resources {
    static void Describe(Type<Resources>& t) { t.Name("Engine.Resources"); }
};

std::map<std::string, Ref<SceneObject>>& LoadedTemplates() {
    static auto* const templates = new std::map<std::string, Ref<SceneObject>>;
    return *templates;
}

SceneObject* TemplateOf(Text key) {
    const EngineScriptingOptions& options = EngineScripting::Options();
    std::erase_if(LoadedTemplates(), [](const auto& each) { return !each.second; });
    if (const auto kept = LoadedTemplates().find(key); kept != LoadedTemplates().end()) return kept->second.Get();
    if (std::ssize(LoadedTemplates()) >= options.maxAssetTemplates)
        return ReportLimit("asset-count", "Resources.Load: at most {0} assets", {options.maxAssetTemplates}), nullptr;
    SceneObject* const made = options.assets->Instantiate(key, EngineScripting::runtime->TemplateRoot(), key);
    EngineScripting::runtime->AdoptTemplate(made, key);
    LoadedTemplates()[key] = made;
    return made;
}

List<SceneObject*> LoadAssets(Text path, bool folder) {
    const IScriptAssetCatalog* const catalog = EngineScripting::Options().assets;
    List<SceneObject*> found;
    if (!catalog || !catalog->Loaded() || !CurrentScript()) return found;
    for (const std::string& key : catalog->KeysNamed(path, folder))
        if (SceneObject* made = folder || found.empty() ? TemplateOf(key) : nullptr) found.push_back(made);
    return found;
}

}  // namespace

void ResourcesApi::Clear() { LoadedTemplates().clear(); }

void ResourcesApi::Describe(Type<ResourcesApi>& t) {
    t.Name("VYRGames.Scripting.Engine.ScriptApi.ResourcesApi");
    t.Method("LoadAll", +[](Text path) { return LoadAssets(path, true); });
    t.Method(
        "Load", +[](Text path) {
            const List<SceneObject*> found = LoadAssets(path, false);
            return found.empty() ? nullptr : found[0];
        });
}

void Storage::Describe(Type<Storage>& t) {
    t.Name("VYRGames.Scripting.Engine.ScriptApi.Storage");
    t.Method("Set", &InScope<&ScriptStorage::Set, Text, Text>).Takes({"key", "value"});
    t.Method("SetInt", &InScope<&ScriptStorage::SetInt, Text, int>).Takes({"key", "value"});
    t.Method("SetFloat", &InScope<&ScriptStorage::SetFloat, Text, float>).Takes({"key", "value"});
    t.Method("Get", &InScope<&ScriptStorage::Get, Text>).Takes({"key"});
    t.Method("GetInt", &InScope<&ScriptStorage::GetInt, Text>).Takes({"key"});
    t.Method("GetFloat", &InScope<&ScriptStorage::GetFloat, Text>).Takes({"key"});
    t.Method("Has", &InScope<&ScriptStorage::Has, Text>).Takes({"key"});
    t.Method("Delete", &InScope<&ScriptStorage::Delete, Text>).Takes({"key"});
    t.Method("Clear", &InScope<&ScriptStorage::Clear>);
}

}  // namespace game
