#pragma once

#include "game/scripting/host/ui/view.h"

namespace game {

// Everything that one script shows on the screen.
struct ScriptUiLayer {
    ModScriptPtr script;
    doc::Ptr<doc::Element> element;
    DrawingBudget budget{};
    std::vector<std::shared_ptr<ScriptUiView>> views{};

    int buildsLately = 0, addsLately = 0;
};

// The documents that the scripts of the active session show. They go when their script stops. Problems are told to the
// session. Main thread; the surface and the clock must outlive it.
class ScriptUi {
public:
    ScriptUi(UiToolkitSurface& surface, const IModClock& clock, UiLimits limits = {})
        : limits(limits), surface_(surface), clock_(clock) {}
    ScriptUi(const ScriptUi&) = delete;
    ~ScriptUi() { Clear(); }

    // "hud" is the script's file "hud.uxml". What is shown already stays. Null: it has an error, or meets a limit.
    // With a player's truck, only that player sees it; the limits are those of each player.
    using Player = engine::SceneObject*;
    std::shared_ptr<ScriptUiView> Show(const ModScriptPtr&, std::string_view name, Player = nullptr);
    // Makes an empty view with this style sheet, instead of one from the script's files.
    std::shared_ptr<ScriptUiView> Create(const ModScriptPtr&, std::string_view name, const std::string& sheet = {},
                                         Player = nullptr);
    std::shared_ptr<ScriptUiView> Find(const ModScriptPtr&, std::string_view name, Player = nullptr) const;
    // Adds the elements of markup like that in files. Null: it has an error, or meets a limit.
    doc::Ptr<doc::Element> Add(const ModScriptPtr&, ScriptUiView&, doc::Element& parent, std::string_view markup);
    bool On(const ModScriptPtr&, ScriptUiView&, doc::Element&, std::string_view event, const ScriptUiView::Handler&);
    void Hide(const ModScriptPtr&, std::string_view name, Player = nullptr);
    // Loads the views from the present files. If a file has an error, its view isn't changed
    void Reload(const ModScriptPtr&);

    void Tick();  // call it each frame. It also ticks the surface
    void Clear();

    const std::vector<std::shared_ptr<ScriptUiLayer>>& Layers() const { return layers_; }

    const UiLimits limits;
    std::function<bool()> inputAllowed;   // none: input is always allowed
    std::function<Player()> localPlayer;  // the player whose documents this screen shows

private:
    ScriptUiLayer* LayerOf(const ModScriptPtr&) const;
    std::shared_ptr<ScriptUiView> Open(const ModScriptPtr&, std::string_view name, const std::string* sheet, Player);
    static UiUsage UsedBeside(const ScriptUiLayer&, std::string_view file, Player);
    std::shared_ptr<ViewContent> Build(const ScriptUiLayer&, const std::string& file, Player) const;
    void Tick(ModSession&, const ScriptUiLayer&, bool refreshes);

    UiToolkitSurface& surface_;
    const IModClock& clock_;
    std::vector<std::shared_ptr<ScriptUiLayer>> layers_;
    double nextRefresh_ = 0, nextSecond_ = 0;
};

}  // namespace game
