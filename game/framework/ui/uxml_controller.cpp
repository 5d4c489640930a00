#include "game/framework/ui/uxml_controller.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "game/framework/localization/document_texts.h"

using namespace engine;

namespace game {

static constexpr int kMaxWireAttempts = 30;  // frames

doc::PanelSettings& UIPanelSettingsFactory::Create(int sortingOrder) {
    auto* common = Assets::Load<doc::PanelSettings>("UI/RuntimePanelSettings");
    if (!common) throw Error("UI/RuntimePanelSettings is missing");
    auto& settings = common->Copy();
    settings.order = float(sortingOrder);
    return settings;
}
doc::PanelSettings& UIPanelSettingsFactory::CreateHud(int sortingOrder) {
    auto& settings = Create(sortingOrder);
    settings.scale.reference = {float(HudReferenceResolution.width), float(HudReferenceResolution.height)};
    settings.scale.match = 1;
    return settings;
}

// ---- From the document to its hooks

doc::Document* UXMLController::ResolveDocument() { return &GetObject().GetOrAdd<doc::Document>(); }
doc::Document* UXMLController::Doc() const { return document.Get(); }
doc::Ptr<doc::Element> UXMLController::Root() const { return document ? document->Root() : nullptr; }

void UXMLController::OnStart() { StartRoutine(WireRoutine()); }
void UXMLController::OnEnable() {
    if (document && !wired) StartRoutine(WireRoutine());
}

Task<> UXMLController::WireRoutine() {
    if (!document) {
        document = ResolveDocument();
        if (!document) co_return GiveUp("ResolveDocument returned null; destroying.");
        if (auto* settings = CreatePanelSettings()) document->settings = ownedPanelSettings = settings;
        ConfigureDocument(*document);
    }
    for (int attempt = 0; attempt < kMaxWireAttempts; attempt++) {
        co_await NextFrame();
        if (!document) co_return;
        if (const auto root = Root(); root && TryWire(*root)) co_return;
    }
    GiveUp(fmt::format("Failed to wire UI after {} frames; destroying.", kMaxWireAttempts));
}

bool UXMLController::TryWire(doc::Element& root) {
    try {
        LocalizeTree(root);
        if (!WireUI(root)) return false;
    } catch (const std::exception& error) {
        GiveUp(fmt::format("WireUI threw — destroying: {}", error.what()));
        return true;
    }
    wired = true;
    try {
        OnWired();
    } catch (const std::exception& error) {
        Log::Error(fmt::format("[{}] OnWired threw: {}", RecordOf(*this).Name(), error.what()), this);
    }
    return true;
}

void UXMLController::GiveUp(std::string_view why) {
    Log::Error(fmt::format("[{}] {}", RecordOf(*this).Name(), why), this);
    Destroy(&GetObject());
}

// ---- The way back

void UXMLController::WireClickable(const doc::Ptr<doc::Element>& element, std::function<void()> call) {
    if (element && call) TrackUnwire([element, listener = element->Tap(std::move(call))] { element->Off(listener); });
}
void UXMLController::TrackUnwire(std::function<void()> action) {
    if (action) unwireActions.push_back(std::move(action));
}
void UXMLController::TrackDispose(Object& object) {
    disposeActions.push_back([known = Ref<Object>(&object)] { Destroy(known.Get()); });
}

void UXMLController::RunAll(Actions& actions, std::string_view what) {
    for (std::size_t i = actions.size(); i-- > 0;) try {
            actions[i]();
        } catch (const std::exception& error) {
            Log::Warning(fmt::format("[{}] {} {} threw: {}", RecordOf(*this).Name(), what, i, error.what()), this);
        }
    actions.clear();
}

void UXMLController::OnDisable() {
    if (std::exchange(wired, false)) RunAll(unwireActions, "unwire");
}
void UXMLController::OnDestroy() {
    try {
        OnUnwire();
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[{}] OnUnwire threw: {}", RecordOf(*this).Name(), error.what()), this);
    }
    RunAll(unwireActions, "unwire");
    RunAll(disposeActions, "dispose");
    Destroy(ownedPanelSettings.Get());
}

void UXMLController::Describe(Type<UXMLController>& t) { t.Name("UXMLController").Base<Behaviour>(); }

}  // namespace game
