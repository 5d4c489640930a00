#include <algorithm>

#include "game/scripting/host/ui/markup.h"
#include "game/scripting/scene/engine_scripting.h"

namespace game {
namespace {

using Feature = EngineScriptFeature;

const std::string kApi = "VYRGames.Scripting.Engine.ScriptApi";
const std::string kObjectApi = kApi + ".ObjectApi";
const NameList kComponentLookupMembers{
    "GetComponent",          "GetComponents",   "GetComponentInChildren", "GetComponentsInChildren", "GetComponentInParent",
    "GetComponentsInParent", "TryGetComponent", "GetComponentIndex",      "GetComponentCount"};
const NameList kMessageMembers{"SendMessage", "SendMessageUpwards", "BroadcastMessage"};
const NameList kObjectMembers{"Instantiate",           "Destroy",           "DestroyImmediate",
                              "FindObjectOfType",      "FindObjectsOfType", "FindAnyObjectByType",
                              "FindFirstObjectByType", "FindObjectsByType"};

void AddEngineCore(ScriptApiPolicy& policy) {
    for (ScriptMemberRule& rule : policy.members)
        if (rule.type.starts_with("Engine."))
            std::erase_if(rule.pure, [](const std::string& name) {
                return !name.starts_with("op_") && name != "Equals" && name != "GetHashCode";
            });
    for (const char* module : {"Physics", "Engine", "Animation", "Audio"}) policy.allowedAssemblies.push_back(module);
    policy.deniedNamespaces.push_back("Engine.*");
    for (const char* name : {"AssetKeySource", "AssetReference",
                             "DataAsset",      "TextAsset",
                             "Project",        "WiredCall",
                             "Wiring",  // all these hold data of the game
                             "Camera",         "Surroundings",
                             "Projector",      "ReflectionProbe",
                             "VideoPlayer",    "Shader",
                             "ComputeShader",  "RenderTexture",
                             "Mesh",           "Font",
                             "AudioListener",  "AudioGroup",
                             "AudioClip",      "AnimationClip",
                             "EventSystem",    "InputSource",
                             "Ambient",        "Fog",
                             "ClearWith",      "LodGroup",
                             "Cloth",          "ClothSettings",
                             "Flock"})
        policy.deniedTypes.push_back(std::string("Engine.") + name);

    policy.members.insert(
        policy.members.end(),
        {
            {.type = "Engine.Object", .allow = {"name", "GetInstanceID"}, .deny = {"hideFlags"}, .pure = {"GetInstanceID"}},
            {.type = "Engine.SceneObject", .allow = {"SetActive", "tag", "HasTag", "layer"}, .deny = {".ctor"}},
            {.type = "Engine.Transform",
             .allow = {"position",
                       "localPosition",
                       "rotation",
                       "localRotation",
                       "eulerAngles",
                       "localEulerAngles",
                       "localScale",
                       "worldScale",
                       "forward",
                       "right",
                       "up",
                       "parent",
                       "root",
                       "childCount",
                       "GetChild",
                       "Find",
                       "IsUnder",
                       "SetParent",
                       "SetPose",
                       "SetLocalPose",
                       "GetPose",
                       "GetLocalPose",
                       "Translate",
                       "Rotate",
                       "RotateAround",
                       "LookAt",
                       "PointToWorld",
                       "PointToLocal",
                       "DirectionToWorld",
                       "DirectionToLocal",
                       "VectorToWorld",
                       "VectorToLocal",
                       "localToWorld",
                       "worldToLocal",
                       "GetSiblingIndex",
                       "SetSiblingIndex",
                       "SetFirstSibling",
                       "SetLastSibling",
                       "DetachChildren",
                       "hasChanged",
                       "children"}},
            // Scripts can't change what objects share, since it would stay changed after the session, nor the counts and
            // links that decide how much memory a frame takes.
            {.type = "Engine.Texture", .readOnly = {"width", "height"}},
            {.type = "Engine.Animation", .deny = {"clips"}},
            {.type = "Engine.Animator", .deny = {"states", "changes"}},
            {.type = "Engine.Renderer", .deny = {"sharedMaterial", "sharedMaterials"}},
            {.type = "Engine.LineLook", .deny = {"material", "caps", "corners", "lies"}},
            {.type = "Engine.ParticleSettings", .deny = {"mesh", "most", "speed", "children", "bursts", "columns", "rows"}},
            {.type = "Engine.MeshFilter", .deny = {"sharedMesh"}},
            {.type = "Engine.SkinnedMeshRenderer", .deny = {"sharedMesh", "bones", "rootBone"}},
            {.type = "Engine.Material",
             .allow = {"color", "SetColor", "GetColor", "SetFloat", "GetFloat", "SetInt", "GetInt", "SetInteger",
                       "GetInteger", "SetVector", "GetVector", "HasProperty", "HasColor", "HasFloat", "EnableKeyword",
                       "DisableKeyword", "IsKeywordEnabled", "mainTextureOffset", "mainTextureScale"}},
            {.type = "Engine.Debug",
             .allow = {"Log", "LogWarning", "LogError", "LogFormat", "LogWarningFormat", "LogErrorFormat", "DrawLine",
                       "DrawRay"}},
        });
    for (const char* type : {"Engine.SceneObject", "Engine.Component"})
        policy.redirects.push_back({type, kApi + ".ComponentApi", kComponentLookupMembers});
}

void AddMessages(ScriptApiPolicy& policy) {
    for (const char* type : {"Engine.SceneObject", "Engine.Component"})
        policy.redirects.push_back({type, kObjectApi, kMessageMembers});
}

void AddNotes(ScriptApiPolicy& policy, const EngineScriptingOptions& options) {
    const std::string saving =
        options.Has(Feature::PlayerPrefs) ? "save values with PlayerPrefs." : "save values with the game's storage.";
    const std::string waiting = options.Has(Feature::Coroutines)
                                    ? "use a coroutine with yield return new WaitForSeconds(seconds), or Invoke."
                                    : "use the game's timers.";
    const std::string noFiles = "Scripts cannot use files; " + saving;
    const auto note = [&](Feature feature, const std::string& name, const std::string& text) {
        if (options.Has(feature)) policy.notes[name] = text;
    };
    using enum EngineScriptFeature;
    for (const std::string& member : kObjectMembers)
        note(Objects, "System.Object." + member,
             "In scripts Object is System.Object: call " + member + " on its own, or Engine.Object." + member + ".");
    note(Coroutines, "Engine.Behaviour",
         "A script is no Behaviour: write its methods (Update, OnModeStart ...) at the top level, where StartCoroutine, "
         "Invoke and print work.");
    note(Input, "Engine.Input",
         "Scripts can read Held, Pressed and Released of keys, mouse buttons and named buttons, Axis, RawAxis, "
         "mousePosition, scroll, touchCount, GetTouch, touches, anyHeld, anyPressed and tilt. The game's own keys never "
         "show.");
    note(None, "System.IO", noFiles);
    note(None, "System.Threading", "Scripts run on the game's thread only; to wait or repeat, " + waiting);
    note(None, "System.Threading.Tasks",
         options.Has(Coroutines)
             ? "Task cannot be used by name; to wait, await new WaitForSeconds(seconds) in an async method."
             : "Task cannot be used by name; " + waiting);
    for (const char* name : {"System.Net", "Engine.Net"}) note(None, name, "Scripts cannot use the network.");
    note(None, "System.Reflection", "Reflection is not available to scripts.");
    note(None, "Engine.Scenes", "Scripts cannot load scenes.");
    note(None, "Engine.Camera", "Scripts cannot reach the camera.");
    note(Application, "Engine.Application",
         "Scripts can read platform, isMobilePlatform, version, frameRate, language and isFocused.");
    note(Application, "Engine.Application.Quit", "Scripts cannot quit the game.");
    note(Application, "Engine.Application.OpenUrl", "Scripts cannot open web pages.");
    for (const char* name : {"Engine.Application.persistent", "Engine.Application.installed"})
        note(Application, name, noFiles);
    note(PlayerPrefs, "Engine.PlayerPrefs",
         "Scripts have SetInt, GetInt, SetFloat, GetFloat, SetString, GetString, HasKey, DeleteKey, DeleteAll and Save, "
         "kept per mode or mod.");
    note(Resources, "Engine.Resources", "Load and LoadAll work over the game's asset catalog.");
    note(Objects, "Engine.Object.KeepAcrossLoads",
         "Script objects last for the session; there is no scene change to survive.");
    note(Objects, "Engine.Object.InstantiateAsync", "Use Instantiate.");
}

}  // namespace

ScriptApiPolicy EngineScriptPolicy::Build(EngineScriptFeature features) {
    ScriptApiPolicy policy = ScriptApiPolicy::SafeBase();
    Apply(policy, features);
    return policy;
}

void EngineScriptPolicy::Apply(ScriptApiPolicy& policy, EngineScriptFeature features) {
    const EngineScriptingOptions options{features};
    const auto serve = [&](const std::string& type, const std::string& by) {
        policy.allowedTypes.push_back("Engine." + type);
        policy.redirects.push_back({"Engine." + type, kApi + "." + by});
    };
    if (options.Has(Feature::EnginePolicy)) AddEngineCore(policy);
    if (options.Has(Feature::PhysicsQueries))
        policy.allowedTypes.insert(policy.allowedTypes.end(), {"Engine.Physics", "Engine.RaycastHit"});
    if (options.Has(Feature::Objects)) {
        policy.redirects.push_back({"Engine.Object", kObjectApi, kObjectMembers, true});
        policy.redirects.push_back({"Engine.SceneObject",
                                    kObjectApi,
                                    {"AddComponent", "Find", "FindWithTag", "FindObjectWithTag", "FindObjectsWithTag"}});
    }
    if (options.Has(Feature::Messages)) AddMessages(policy);
    if (options.Has(Feature::Coroutines))
        policy.redirects.push_back({"Engine.Behaviour",
                                    kApi + ".CoroutineApi",
                                    {"StartCoroutine", "StopCoroutine", "StopAllCoroutines", "Invoke", "InvokeRepeating",
                                     "CancelInvoke", "IsInvoking", "print"},
                                    true});
    if (options.Has(Feature::PlayerPrefs)) serve("PlayerPrefs", "PlayerPrefsApi");
    if (options.Has(Feature::Application)) serve("Application", "ApplicationApi");
    if (options.Has(Feature::Resources)) serve("Resources", "ResourcesApi");
    if (options.Has(Feature::Input)) {
        serve("Input", "ScriptEngineInput");
        policy.allowedTypes.insert(policy.allowedTypes.end(), {"Engine.Key", "Engine.Touch", "Engine.TouchPhase"});
    }
    if (options.Has(Feature::Storage)) policy.allowedTypes.push_back(kApi + ".Storage");
    if (options.Has(Feature::UiToolkit))
        policy.allowedTypes.insert(policy.allowedTypes.end(), {kApi + ".UI", kApi + ".VisualElement"});
    if (options.Has(Feature::DenyNotes)) AddNotes(policy, options);
}

void EngineScriptPolicy::AddUsings(ScriptCompileOptions& options, EngineScriptFeature features) {
    if ((features & (Feature::UiToolkit | Feature::Storage)) != Feature::None &&
        !std::ranges::count(options.defaultUsings, kApi))
        options.defaultUsings.push_back(kApi);
    // Whoever writes <Label name="score"/> in a document also writes "Label score;" in the script.
    if ((features & Feature::UiToolkit) != Feature::None)
        for (const std::string_view element : UiMarkup::Elements())
            options.typeSynonyms.emplace(element, kApi + ".VisualElement");
}

}  // namespace game
