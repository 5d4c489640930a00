#include "game/scripting/host/ui/script_ui.h"

namespace game {
namespace {

constexpr int kMostAddsASecond = 100;
// the limit for one script, since reading its files is work that no budget of the machine counts
constexpr int kMostBuildsASecond = 16;

std::string FileOfView(std::string_view name) {
    return UiMarkup::NormalizeLocal(name) + (name.ends_with(".uxml") ? "" : ".uxml");
}

void TellLimit(const ModScriptPtr& script, const char* kind, const char* phrase, const ScriptArguments& arguments = {}) {
    if (const auto session = ModSession::Active())
        session->Run(script, [&] { session->ReportLimit(kind, phrase, arguments); });
}

void ShareEffort(const ScriptUiLayer& layer) {
    std::vector<VectorElement*> drawings;
    for (const auto& view : layer.views)
        for (const auto& drawing : view->Content().drawings) drawings.push_back(drawing.get());
    layer.budget.ShareAmong(drawings);
}

}  // namespace

ScriptUiLayer* ScriptUi::LayerOf(const ModScriptPtr& script) const {
    const auto found = std::ranges::find(layers_, script, &ScriptUiLayer::script);
    return found == layers_.end() ? nullptr : found->get();
}

std::shared_ptr<ScriptUiView> ScriptUi::Find(const ModScriptPtr& script, std::string_view name, Player player) const {
    const ScriptUiLayer* layer = LayerOf(script);
    if (!layer) return nullptr;
    const auto found =
        std::ranges::find_if(layer->views, [&](const auto& view) { return view->IsOf(FileOfView(name), player); });
    return found == layer->views.end() ? nullptr : *found;
}

std::shared_ptr<ScriptUiView> ScriptUi::Show(const ModScriptPtr& script, std::string_view name, Player player) {
    return Open(script, name, nullptr, player);
}
std::shared_ptr<ScriptUiView> ScriptUi::Create(const ModScriptPtr& script, std::string_view name, const std::string& sheet,
                                               Player player) {
    return Open(script, name, &sheet, player);
}

std::shared_ptr<ScriptUiView> ScriptUi::Open(const ModScriptPtr& script, std::string_view name, const std::string* sheet,
                                             Player player) {
    if (!script) return nullptr;
    if (auto shown = Find(script, name, player)) return shown;
    if (!LayerOf(script))
        layers_.push_back(std::make_shared<ScriptUiLayer>(ScriptUiLayer{script, surface_.AddLayer("", true)}));
    ScriptUiLayer& layer = *LayerOf(script);
    if (std::ranges::count(layer.views, player, [](const auto& view) { return view->owner.Get(); }) >= limits.maxViews)
        return TellLimit(script, "ui-views", "a script shows at most {0} UI files at once", {limits.maxViews}), nullptr;
    if (layer.buildsLately >= kMostBuildsASecond)
        return TellLimit(script, "ui-builds", "a script opens at most {0} UI files a second", {kMostBuildsASecond}), nullptr;
    layer.buildsLately++;

    std::shared_ptr<ViewContent> content;
    if (!sheet) content = Build(layer, FileOfView(name), player);
    else if (auto made = ViewContent::Make(*script, *sheet)) content = std::move(*made);
    else if (const auto session = ModSession::Active()) session->ReportError(made.error().ToString());
    if (!content) return nullptr;
    const auto view = std::make_shared<ScriptUiView>(FileOfView(name), limits, std::move(content), player);
    layer.views.push_back(view);
    layer.element->Add(view->root);
    ShareEffort(layer);
    nextRefresh_ = 0;  // refresh at once, or the view would show its tokens in place of values
    return view;
}

doc::Ptr<doc::Element> ScriptUi::Add(const ModScriptPtr& script, ScriptUiView& view, doc::Element& parent,
                                     std::string_view markup) {
    ScriptUiLayer* const layer = script ? LayerOf(script) : nullptr;
    if (!layer) return nullptr;
    if (layer->addsLately >= kMostAddsASecond)
        return TellLimit(script, "ui-adds", "a script adds elements at most {0} times a second", {kMostAddsASecond}),
               nullptr;
    layer->addsLately++;
    const auto added = view.Add(*script, parent, markup, UsedBeside(*layer, view.name, view.owner.Get()));
    if (const auto session = ModSession::Active(); session && !added) session->ReportError(added.error().ToString());
    ShareEffort(*layer);
    nextRefresh_ = 0;
    return added.value_or(nullptr);
}

bool ScriptUi::On(const ModScriptPtr& script, ScriptUiView& view, doc::Element& element, std::string_view event,
                  const ScriptUiView::Handler& handler) {
    ScriptUiLayer* const layer = script ? LayerOf(script) : nullptr;
    return layer && view.On(element, event, handler, UsedBeside(*layer, view.name, view.owner.Get()));
}

UiUsage ScriptUi::UsedBeside(const ScriptUiLayer& layer, std::string_view file, Player player) {
    UiUsage others;
    for (const auto& view : layer.views) {
        const UiUsage& used = view->Content().usage;
        if (view->name != file && view->owner == player)
            others = {others.elements + used.elements, others.bindings + used.bindings, others.points + used.points};
    }
    return others;
}

std::shared_ptr<ViewContent> ScriptUi::Build(const ScriptUiLayer& layer, const std::string& file, Player player) const {
    const auto content = ViewContent::Build(*layer.script, file, limits, UsedBeside(layer, file, player));
    if (const auto session = ModSession::Active(); session && !content) session->ReportError(content.error().ToString());
    if (content && (*content)->droppedBindings)
        TellLimit(layer.script, "ui-bindings", "a script has at most {0} bindings; the others are not bound",
                  {limits.maxBindings});
    return content.value_or(nullptr);
}

void ScriptUi::Hide(const ModScriptPtr& script, std::string_view name, Player player) {
    const std::shared_ptr<ScriptUiView> view = Find(script, name, player);
    if (!view) return;
    view->root->Remove();
    std::erase(LayerOf(script)->views, view);
    ShareEffort(*LayerOf(script));
}

void ScriptUi::Reload(const ModScriptPtr& script) {
    const ScriptUiLayer* layer = LayerOf(script);
    if (!layer) return;
    for (const auto& view : layer->views)
        if (!view->Content().hasFile) continue;
        else if (std::shared_ptr<ViewContent> content = Build(*layer, view->name, view->owner.Get()))
            view->Replace(std::move(content));
    ShareEffort(*layer);
    nextRefresh_ = 0;
}

void ScriptUi::Tick() {
    surface_.Tick();
    const std::shared_ptr<ModSession> session = ModSession::Active();
    std::erase_if(layers_, [&](const auto& layer) {
        const bool isOver = !session || !session->IsRunning(layer->script);
        if (isOver) layer->element->Remove();
        return isOver;
    });

    const double now = clock_.UnscaledTime();
    if (now >= nextSecond_) {
        nextSecond_ = now + 1;
        for (const auto& layer : layers_) layer->buildsLately = layer->addsLately = 0;
    }
    const bool refreshes = now >= nextRefresh_;
    if (refreshes) nextRefresh_ = now + limits.refreshSeconds;
    for (const auto& layer : layers_)
        std::erase_if(layer->views, [](const auto& view) {  // the player whom the view is for has gone
            const bool isOver = view->isForOne && !view->owner;
            if (isOver) view->root->Remove();
            return isOver;
        });
    for (std::size_t i = 0; i < layers_.size(); i++) Tick(*session, *std::shared_ptr(layers_[i]), refreshes);
}

// The script may show and hide views meanwhile. One that is passed over then has its turn in the next frame.
void ScriptUi::Tick(ModSession& session, const ScriptUiLayer& layer, bool refreshes) {
    layer.budget.Refill();
    const bool inputAllowed = !this->inputAllowed || this->inputAllowed();
    for (std::size_t i = 0; i < layer.views.size(); i++) {
        const std::shared_ptr<ScriptUiView> view = layer.views[i];
        const bool isShownHere = !view->isForOne || (localPlayer && localPlayer() == view->owner.Get());
        if (!view->Guard(surface_.area, inputAllowed, isShownHere) && refreshes)
            TellLimit(layer.script, "ui-input-area",
                      "a control covers too much of the screen, or a button of the game; it is disabled");
        view->Deliver(session, layer.script);
        if (refreshes) view->Refresh(session, layer.script);
    }
}

void ScriptUi::Clear() {
    for (const auto& layer : std::exchange(layers_, {})) layer->element->Remove();
}

}  // namespace game
