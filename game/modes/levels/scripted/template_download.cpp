#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/net/parse/json.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/localization/language.h"
#include "game/online/backend/cloud_functions.h"
#include "game/scripting/ide/templates.h"

// Templates that the backend has beside those of the game. They are asked for once in a run, when the level editor first opens,
// and kept for the time without a connection.
namespace game {
namespace {

using namespace engine;

constexpr double kSeconds = 30;

Path CacheFile() { return Application::Info().persistent / "script_templates.json"; }

Task<> Download() {
    if (const auto kept = Files::Read(CacheFile())) ScriptTemplateStore::AddDelivered(AsText(*kept));
    co_await ParseUtil::InitializeParse();
    if (!ParseUtil::IsInitialized()) co_return;
    const Response<Parse::Data> answer = co_await ParseUtil::CallWithin<Parse::Data>(
        kSeconds, "GetScriptTemplates", {{"language", std::string(Language::Current().isoCode)}});
    if (!answer.Success())
        co_return Log::Warning("[ScriptTemplates] GetScriptTemplates failed: " + ParseUtil::WhyFailed(answer.Typeless()));
    Bytes whole;
    Parse::WriteJson(whole, {{"templates", answer.Value()}});
    const std::string list = Json::ParseObject(AsText(whole))["templates"].Serialize();
    if (ScriptTemplateStore::AddDelivered(list)) Files::Replace(CacheFile(), AsBytes(list));
}

const StartupHook hook{Startup::BeforeFirstScene, [] {
                           static Subscription opened = RuntimeSceneEditor::onRuntimeEditorOpened.Add([] {
                               static bool asked = false;
                               if (!std::exchange(asked, true)) Download().Forget();
                           });
                       }};

}  // namespace
}  // namespace game
