#include "game/framework/ui/user_interface.h"

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/input_module.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/scene/controls.h"
#include "game/framework/ui/main_thread.h"

using namespace engine;

namespace game {

void Farewell::Add(std::function<void()> call) {
    if (!call) return;
    {
        const std::scoped_lock lock(gate_);
        if (!over_) return waiting_.push_back(std::move(call));
    }
    if (Main::Here()) call();
    else Main::Post(std::move(call));
}
void Farewell::Raise() {
    std::vector<std::function<void()>> waiting;
    {
        const std::scoped_lock lock(gate_);
        over_ = true;
        waiting.swap(waiting_);
    }
    for (const auto& call : waiting) call();
}

// ---- Start and end

void UI::OnAwake() { canvas_ = Get<canvas::Canvas>(Where::Above, Inactive::Include); }
void UI::OnEnable() {
    if (logEventScreenViewOnEnable) FirebaseAnalyticsUtility::LogCurrentScreen(GetTransform().Root().Name());
}
void UI::Destroy() {
    OnMainThread(*this, "UI.Destroy", [this] { engine::Destroy(&GetObject()); });
}
void UI::OnDestroy() {
    localizer_.Destroy();
    destroyed_.Raise();
}

// ---- Shown and hidden

canvas::Canvas* UI::Canvas() const { return canvas_.Get(); }
bool UI::IsActive() const { return canvas_ && canvas_->ActiveAndEnabled(); }

void UI::SetActive(bool active) {
    OnMainThread(*this, "UI.SetActive", [this, active] {
        flaggedForDisable_ = !active;
        if (active && canvas_) canvas_->SetEnabled(true);
        SetRaycasterActive(active);
        OnSetActive(active);
    });
}
void UI::OnLateUpdate() {
    if (std::exchange(flaggedForDisable_, false) && canvas_) canvas_->SetEnabled(false);
}

void UI::SetRaycasterActive(bool active) {
    disallowRaycasterInput_ = !active;
    RefreshRaycaster();
}
void UI::RefreshRaycaster() {
    if (auto* raycaster = Get<canvas::Raycaster>())
        raycaster->SetEnabled(!disallowRaycasterInput_ && !flaggedForDisable_ && canvas_ && canvas_->Enabled());
}

// ---- Help for screens

void UI::Bind(canvas::Label* label, const LanguageKey& key, const LanguageKey& fallback) {
    const LanguageKey& shown = key == LanguageKey::None ? fallback : key;
    if (label && shown != LanguageKey::None) localizer_.Set(*label, shown);
}
void UI::LocalizeOnMainThread(Ref<canvas::Label> label, LanguageKey key, LanguageKey fallback) {
    if (label.IsNull()) return;
    OnMainThread(*this, "UI.LocalizeOnMainThread", [=, this] { Bind(label.Get(), key, fallback); });
}
void UI::LocalizeFirstOnMainThread(Ref<Component> above, LanguageKey key, LanguageKey fallback) {
    if (above.IsNull()) return;
    OnMainThread(*this, "UI.LocalizeFirstOnMainThread", [=, this] {
        if (above) Bind(above->Get<canvas::Label>(Where::Below), key, fallback);
    });
}

void UI::AffixToContainer(canvas::RectTransform* container) {
    if (!container) return Log::Error("Failed to affix to container transform because the container is null.", this);
    AffixToAndFill(GetObject().GetOrAdd<canvas::RectTransform>(), container->GetTransform());
}

void UI::Describe(Type<UI>& t) {
    t.Name("VYRFramework.UI").Base<Behaviour>();
    t.Field("_logEventScreenViewOnEnable", &UI::logEventScreenViewOnEnable);
    t.Method("SetActive", &UI::SetActive);
    t.Method("Destroy", &UI::Destroy);
}

}  // namespace game
