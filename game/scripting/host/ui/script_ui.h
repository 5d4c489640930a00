#pragma once

#include "game/scripting/host/ui/view.h"

namespace VYRGames::Scripting::Ui {

// All that one script shows.
struct ScriptUiLayer {
    Modding::ModScriptPtr Script;
    doc::Ptr<doc::Element> Element;
    DrawingBudget Budget{};
    std::vector<std::shared_ptr<ScriptUiView>> Views{};

    int BuildsLately = 0;
};

// The documents that the scripts of the active session show. They go when their script stops. Problems are told to the
// session. Main thread; the surface and the clock must outlive it.
class ScriptUi {
public:
    ScriptUi(UiToolkitSurface& surface, const Modding::IModClock& clock, UiLimits limits = {})
        : Limits(limits), surface_(surface), clock_(clock) {}
    ScriptUi(const ScriptUi&) = delete;
    ~ScriptUi() { Clear(); }

    // "hud" is the script's file "hud.uxml". What is shown already stays. Null: it has an error, or meets a limit.
    std::shared_ptr<ScriptUiView> Show(const Modding::ModScriptPtr&, std::string_view name);
    std::shared_ptr<ScriptUiView> Find(const Modding::ModScriptPtr&, std::string_view name) const;
    void Hide(const Modding::ModScriptPtr&, std::string_view name);
    void Reload(const Modding::ModScriptPtr&);  // from its present files. A view whose files have an error stays as it was

    void Tick();  // each frame; it ticks the surface
    void Clear();

    const std::vector<std::shared_ptr<ScriptUiLayer>>& Layers() const { return layers_; }

    const UiLimits Limits;
    std::function<bool()> InputAllowed;  // none: always

private:
    ScriptUiLayer* LayerOf(const Modding::ModScriptPtr&) const;
    std::shared_ptr<ViewContent> Build(const ScriptUiLayer&, const std::string& file) const;
    void Tick(Modding::ModSession&, const ScriptUiLayer&, bool refreshes);

    UiToolkitSurface& surface_;
    const Modding::IModClock& clock_;
    std::vector<std::shared_ptr<ScriptUiLayer>> layers_;
    double nextRefresh_ = 0, nextSecond_ = 0;
};

}  // namespace VYRGames::Scripting::Ui
