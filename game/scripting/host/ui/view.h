#pragma once

#include "engine/scene/scene_object.h"
#include "game/scripting/host/session.h"
#include "game/scripting/host/ui/surface.h"
#include "game/scripting/host/ui/view_content.h"

namespace game {

// A document that a script shows, kept in step with that script. The script runs only within Deliver and Refresh, never
// inside an event of the panel; it may hide the view there, so whoever calls them holds it.
class ScriptUiView {
public:
    ScriptUiView(std::string name, const UiLimits&, std::shared_ptr<ViewContent>, engine::SceneObject* owner = nullptr);

    void Replace(std::shared_ptr<ViewContent>);  // replaces everything below the root
    // See ViewContent. The root itself cannot go.
    std::expected<doc::Ptr<doc::Element>, UiDiagnostic> Add(const ModScript&, doc::Element& parent, std::string_view markup,
                                                            UiUsage others);
    void Remove(doc::Element&);
    const ViewContent& Content() const { return *content_; }

    // Decides what takes the pointer. False: a control lies where it must not, and is disabled.
    bool Guard(const IScriptUiArea*, bool inputAllowed, bool isShownHere = true);
    void Deliver(ModSession&, const ModScriptPtr&);  // calls the script's handlers for what the player has done
    void Refresh(ModSession&, const ModScriptPtr&);  // updates bound texts and values

    struct Handler {
        std::string method{};          // name of the script's method that is called
        std::function<void()> call{};  // a function to call instead of a method
    };
    // Calls the handler for each event of an element. "click" and "change" also come from other players' screens; "press",
    // "release", "enter", "leave", "move" and "layout" only from this one. False: there is no such event, or the script has
    // too many handlers.
    bool On(doc::Element&, std::string_view event, const Handler&, UiUsage others);
    void SetClass(doc::Element&, const std::string& name, bool on);  // does nothing once it has seen too many names

    // In a match others use the documents too: the truck of whoever does something now, while the panel hears of it and again
    // while the script does. Null: the player of this screen.
    static inline engine::Ref<engine::SceneObject> actor;

    bool IsOf(std::string_view file, const engine::SceneObject* player) const {
        return name == file && owner.Get() == player && isForOne == bool(player);
    }

    const std::string name;                        // name of the document's file
    const engine::Ref<engine::SceneObject> owner;  // the truck of the one player who sees it
    const bool isForOne;                           // false: all players see it
    const UiLimits limits;
    const doc::Ptr<doc::Element> root = MakeOverlay("");

private:
    struct Input {
        std::string field;
        Handler handler;
        engine::Value value;
        engine::Ref<engine::SceneObject> actor = ScriptUiView::actor;
    };
    void Listen(const UiBinding&);

    std::shared_ptr<ViewContent> content_;
    std::shared_ptr<std::vector<Input>> inputs_;  // the listeners hold it too: an element may outlive its view
    std::vector<engine::Subscription> clicks_;
    std::set<std::string> classNames_;
};

}  // namespace game
