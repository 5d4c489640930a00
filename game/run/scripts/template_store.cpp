#include "game/run/scripts/template_store.h"

#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/net/parse/json.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/localization/language.h"
#include "game/online/backend/cloud_functions.h"
#include "game/scripting/ide/template_cache.h"

using namespace engine;

namespace game {
namespace {

constexpr double kSeconds = 30, kFirstPause = 10, kLongestPause = 300;

bool isAsking = false, hasAnswered = false;
CancelSource pause;

Task<std::optional<std::string>> Fetch() {
    const Response<Parse::Data> answer = co_await ParseUtil::CallWithin<Parse::Data>(
        kSeconds, "GetScriptTemplates", {{"language", std::string(Language::Current().isoCode)}});
    if (!answer.Success()) {
        Log::Warning("[ScriptTemplates] GetScriptTemplates failed: " + ParseUtil::WhyFailed(answer.Typeless()));
        co_return std::nullopt;
    }
    hasAnswered = true;
    Bytes whole;
    Parse::WriteJson(whole, {{"templates", answer.Value()}});
    co_return Json::ParseObject(AsText(whole))["templates"].Serialize();
}

ScriptTemplateCache& Cache() {
    static const std::shared_ptr<ScriptTemplateCache> cache = [] {
        auto made = std::make_shared<ScriptTemplateCache>(Application::Info().persistent / "script_templates.json", &Fetch);
        made->changed.Add([] { ScriptTemplateStore::changed.Raise(); }).Forget();
        return made;
    }();
    return *cache;
}

Task<> Ask() {
    co_await ParseUtil::InitializeParse();
    isAsking = ParseUtil::IsInitialized();  // without a backend, there is nobody to ask
    for (double seconds = kFirstPause; isAsking; seconds = std::min(2 * seconds, kLongestPause)) {
        co_await Cache().DownloadAsync();
        if (hasAnswered) co_return;
        pause = CancelSource();
        co_await Quiet(RealSeconds(seconds, pause.Token()));
    }
}

std::string Read(const std::string& name) { return std::string(AsText(Assets::Read("ScriptTemplates/" + name).value())); }

const ScriptTemplateCatalog& Shipped() {
    static const ScriptTemplateCatalog catalog = [] {
        const Json list = Json::Parse(Read("catalog.json"));
        Json::List whole;
        for (const Json& each : *list.AsList()) {
            Json::Map entry = *each.AsMap();
            const std::string key = entry.GetString("key");
            Json::List files;
            if (const Json::List* names = entry["files"].AsList())
                for (const Json& name : *names)
                    files.push_back(Json::Map{{"path", name}, {"content", Read(key + "/" + *name.AsText() + ".txt")}});
            whole.push_back(entry.Set("source", Read(key + ".txt")).Set("files", std::move(files)));
        }
        return ScriptTemplateCatalog::Build(Json(std::move(whole)).Serialize());
    }();
    return catalog;
}

}  // namespace

const ScriptTemplateCatalog& ScriptTemplateStore::Catalog() {
    const ScriptTemplateCatalog* const delivered = Cache().Catalog();
    return delivered && !delivered->Templates().empty() ? *delivered : Shipped();
}

void ScriptTemplateStore::Refresh() {
    pause.Request();
    if (!std::exchange(isAsking, true)) Ask().Forget();
}

static const StartupHook hook{
    Startup::BeforeFirstScene,
    [] { static const Subscription opened = RuntimeSceneEditor::onRuntimeEditorOpened.Add(&ScriptTemplateStore::Refresh); }};

}  // namespace game
