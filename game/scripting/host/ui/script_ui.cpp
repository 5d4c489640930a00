#include "game/scripting/host/ui/script_ui.h"

namespace VYRGames::Scripting::Ui {
namespace {

using Modding::ModScriptPtr;
using Modding::ModSession;

constexpr int kMostBuildsASecond = 16;  // of a script: reading its files is work that no budget of the machine counts

std::string FileOfView(std::string_view name) {
    return UiMarkup::NormalizeLocal(name) + (name.ends_with(".uxml") ? "" : ".uxml");
}

void TellLimit(const ModScriptPtr& script, const char* kind, const char* phrase, const ScriptArguments& arguments = {}) {
    if (const auto session = ModSession::Active())
        session->Run(script, [&] { session->ReportLimit(kind, phrase, arguments); });
}

void ShareEffort(const ScriptUiLayer& layer) {
    std::vector<VectorElement*> drawings;
    for (const auto& view : layer.Views)
        for (const auto& drawing : view->Content().Drawings) drawings.push_back(drawing.get());
    layer.Budget.ShareAmong(drawings);
}

}  // namespace

ScriptUiLayer* ScriptUi::LayerOf(const ModScriptPtr& script) const {
    const auto found = std::ranges::find(layers_, script, &ScriptUiLayer::Script);
    return found == layers_.end() ? nullptr : found->get();
}

std::shared_ptr<ScriptUiView> ScriptUi::Find(const ModScriptPtr& script, std::string_view name) const {
    const ScriptUiLayer* layer = LayerOf(script);
    if (!layer) return nullptr;
    const auto found = std::ranges::find(layer->Views, FileOfView(name), &ScriptUiView::Name);
    return found == layer->Views.end() ? nullptr : *found;
}

std::shared_ptr<ScriptUiView> ScriptUi::Show(const ModScriptPtr& script, std::string_view name) {
    if (!script) return nullptr;
    if (auto shown = Find(script, name)) return shown;
    if (!LayerOf(script))
        layers_.push_back(std::make_shared<ScriptUiLayer>(ScriptUiLayer{script, surface_.AddLayer("", true)}));
    ScriptUiLayer& layer = *LayerOf(script);
    if (std::ssize(layer.Views) >= Limits.MaxViews)
        return TellLimit(script, "ui-views", "a script shows at most {0} UI files at once", {Limits.MaxViews}), nullptr;
    if (layer.BuildsLately >= kMostBuildsASecond)
        return TellLimit(script, "ui-builds", "a script opens at most {0} UI files a second", {kMostBuildsASecond}), nullptr;
    layer.BuildsLately++;

    std::shared_ptr<ViewContent> content = Build(layer, FileOfView(name));
    if (!content) return nullptr;
    const auto view = std::make_shared<ScriptUiView>(FileOfView(name), Limits, std::move(content));
    layer.Views.push_back(view);
    layer.Element->Add(view->Root);
    ShareEffort(layer);
    nextRefresh_ = 0;  // or its tokens would show
    return view;
}

std::shared_ptr<ViewContent> ScriptUi::Build(const ScriptUiLayer& layer, const std::string& file) const {
    UiUsage others;
    for (const auto& view : layer.Views) {
        const UiUsage& used = view->Content().Usage;
        if (view->Name != file)
            others = {others.Elements + used.Elements, others.Bindings + used.Bindings, others.Points + used.Points};
    }
    const auto content = ViewContent::Build(*layer.Script, file, Limits, others);
    if (const auto session = ModSession::Active(); session && !content) session->ReportError(content.error().ToString());
    if (content && (*content)->DroppedBindings)
        TellLimit(layer.Script, "ui-bindings", "a script has at most {0} bindings; the others are not bound",
                  {Limits.MaxBindings});
    return content.value_or(nullptr);
}

void ScriptUi::Hide(const ModScriptPtr& script, std::string_view name) {
    const std::shared_ptr<ScriptUiView> view = Find(script, name);
    if (!view) return;
    view->Root->Remove();
    std::erase(LayerOf(script)->Views, view);
    ShareEffort(*LayerOf(script));
}

void ScriptUi::Reload(const ModScriptPtr& script) {
    const ScriptUiLayer* layer = LayerOf(script);
    if (!layer) return;
    for (const auto& view : layer->Views)
        if (std::shared_ptr<ViewContent> content = Build(*layer, view->Name)) view->Replace(std::move(content));
    ShareEffort(*layer);
    nextRefresh_ = 0;
}

void ScriptUi::Tick() {
    surface_.Tick();
    const std::shared_ptr<ModSession> session = ModSession::Active();
    std::erase_if(layers_, [&](const auto& layer) {
        const bool isOver = !session || !session->IsRunning(layer->Script);
        if (isOver) layer->Element->Remove();
        return isOver;
    });

    const double now = clock_.UnscaledTime();
    if (now >= nextSecond_) {
        nextSecond_ = now + 1;
        for (const auto& layer : layers_) layer->BuildsLately = 0;
    }
    const bool refreshes = now >= nextRefresh_;
    if (refreshes) nextRefresh_ = now + Limits.RefreshSeconds;
    for (std::size_t i = 0; i < layers_.size(); i++) Tick(*session, *std::shared_ptr(layers_[i]), refreshes);
}

// The script may show and hide views meanwhile. One that is passed over then has its turn in the next frame.
void ScriptUi::Tick(ModSession& session, const ScriptUiLayer& layer, bool refreshes) {
    layer.Budget.Refill();
    const bool inputAllowed = !InputAllowed || InputAllowed();
    for (std::size_t i = 0; i < layer.Views.size(); i++) {
        const std::shared_ptr<ScriptUiView> view = layer.Views[i];
        if (!view->Guard(surface_.Area, inputAllowed) && refreshes)
            TellLimit(layer.Script, "ui-input-area",
                      "a control covers too much of the screen, or a button of the game; it is disabled");
        view->Deliver(session, layer.Script);
        if (refreshes) view->Refresh(session, layer.Script);
    }
}

void ScriptUi::Clear() {
    for (const auto& layer : std::exchange(layers_, {})) layer->Element->Remove();
}

}  // namespace VYRGames::Scripting::Ui
