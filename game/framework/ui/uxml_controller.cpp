#include "game/framework/ui/uxml_controller.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/sheet.h"
#include "game/framework/localization/document_texts.h"

using namespace engine;

namespace game {

static constexpr int MaxWireAttempts = 30;  // frames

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

doc::PanelSettings& UIPanelSettingsFactory::CreateDialog(int sortingOrder) {
    auto& settings = Create(sortingOrder);
    settings.scale = {.by = ui::ScreenScale::By::Fit, .reference = {1100, 800}};
    return settings;
}
doc::PanelSettings& UIPanelSettingsFactory::CreateWorkbench(int sortingOrder) {
    auto& settings = Create(sortingOrder);
    settings.scale = {.by = ui::ScreenScale::By::Fit, .reference = {1200, 800}};
    return settings;
}

// ---- From the document to its hooks

doc::Document* UXMLController::ResolveDocument() { return &GetObject().GetOrAdd<doc::Document>(); }
doc::Document* UXMLController::Doc() const { return doc_.Get(); }
doc::Ptr<doc::Element> UXMLController::Root() const { return doc_ ? doc_->Root() : nullptr; }

void UXMLController::OnStart() { StartRoutine(WireRoutine()); }
void UXMLController::OnEnable() {
    if (doc_ && !wired_) StartRoutine(WireRoutine());
}

Task<> UXMLController::WireRoutine() {
    if (!doc_) {
        doc_ = ResolveDocument();
        if (!doc_) co_return GiveUp("ResolveDocument returned null; destroying.");
        if (auto* settings = CreatePanelSettings()) doc_->settings = ownedPanelSettings_ = settings;
        ConfigureDocument(*doc_);
    }
    doc_->Veil();  // hidden until it is wired, since its elements still look as in the markup
    for (int attempt = 0; attempt < MaxWireAttempts; attempt++) {
        co_await NextFrame();
        if (!doc_) co_return;
        if (const auto root = Root(); !root || !TryWire(*root)) continue;
        if (doc_) doc_->Unveil();
        co_return;
    }
    GiveUp(fmt::format("Failed to wire UI after {} frames; destroying.", MaxWireAttempts));
}

bool UXMLController::TryWire(doc::Element& root) {
    try {
        LocalizeTree(root);
        if (!WireUI(root)) return false;
    } catch (const std::exception& error) {
        GiveUp(fmt::format("WireUI threw — destroying: {}", error.what()));
        return true;
    }
    wired_ = true;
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

// ---- Removing the hooks

void UXMLController::WireClick(const doc::Ptr<doc::Button>& button, std::function<void()> call) {
    if (!button) return WarnNullTarget("WireClick");
    if (!call) return;
    TrackUnwire(
        [button, listening = std::make_shared<Subscription>(button->clicked.Add(std::move(call)))] { listening->End(); });
}
void UXMLController::WireClickable(const doc::Ptr<doc::Element>& element, std::function<void()> call) {
    if (!element) return WarnNullTarget("WireClickable");
    if (call) TrackUnwire([element, listener = element->Tap(std::move(call))] { element->Off(listener); });
}
void UXMLController::TrackUnwire(std::function<void()> action) {
    if (action) unwireActions_.push_back(std::move(action));
}
void UXMLController::TrackDispose(Object& object) {
    disposeActions_.push_back([known = Ref<Object>(&object)] { Destroy(known.Get()); });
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
    if (std::exchange(wired_, false)) RunAll(unwireActions_, "unwire");
}
void UXMLController::OnDestroy() {
    try {
        OnUnwire();
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[{}] OnUnwire threw: {}", RecordOf(*this).Name(), error.what()), this);
    }
    RunAll(unwireActions_, "unwire");
    RunAll(disposeActions_, "dispose");
    Destroy(ownedPanelSettings_.Get());
}

// ---- Help for screens

void UXMLController::AddStyleSheet(doc::Element* target, std::string_view resourcePath) {
    if (!target || resourcePath.empty()) return;
    if (auto* sheet = Assets::Load<doc::StyleSheet>(resourcePath)) target->AddSheet(*sheet);
}
doc::Ptr<doc::Element> UXMLController::FindElement(std::string_view name) const {
    const auto root = wired_ ? Root() : nullptr;
    return root ? root->Find(name) : nullptr;
}

void UXMLController::WireShape(const doc::Ptr<doc::Element>& element, doc::Word cls, float width) {
    WireCallback<doc::GeometryChanged>(element, [element = element.get(), cls, width](doc::GeometryChanged& e) {
        element->Class(cls, e.now.width < width);
    });
}

void UXMLController::WarnNullTarget(std::string_view operation) const {
    Log::Warning(fmt::format("[{}] {}: target was null. Likely a misnamed Q<>() lookup or a control that doesn't exist in "
                             "the UXML.",
                             RecordOf(*this).Name(), operation),
                 this);
}
void UXMLController::Trace(std::string_view what) const {
    Log::Info(fmt::format("[UXML] {0} {1} (frame={2})", RecordOf(*this).Name(), what, Time::Frame()), this);
}

void UXMLController::Describe(Type<UXMLController>& t) { t.Name("UXMLController").Base<Behaviour>(); }

}  // namespace game
