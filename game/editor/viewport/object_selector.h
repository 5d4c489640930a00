#pragma once

#include <optional>

#include "engine/core/maths.h"
#include "game/editor/viewport/selection_components.h"
#include "game/framework/core/token_bucket.h"

namespace engine {
class Renderer;
}

namespace game {

// Says which object a click on a renderer means.
class SelectableObjectResolver : public engine::Behaviour {
public:
    virtual engine::SceneObject* ResolveSelectedObject(engine::Renderer&) const = 0;  // nullptr: none

    static void Describe(engine::Type<SelectableObjectResolver>&);
};

// The nearest entity at or above the renderer.
class SelectableEntityResolver final : public SelectableObjectResolver {
public:
    engine::SceneObject* ResolveSelectedObject(engine::Renderer&) const override;

    static void Describe(engine::Type<SelectableEntityResolver>&);
};

// Turns clicks and taps on the view into changes of the selection. With Control, or after a long touch, they add and remove.
class ObjectSelector final : public engine::Behaviour {
public:
    using SelectionLockToken = TokenBucket::Token;

    engine::Ref<SelectionSetProxy> selectionSet;           // none: the main selection
    engine::Ref<SelectableObjectResolver> objectResolver;  // none: the root of the renderer's object is selected
    bool disallowAppend = false;

    // While a token is held, clicks select nothing and no box begins. For popups and pickers.
    static SelectionLockToken LockSelection() { return selectionLockCount_.ObtainToken(); }
    static bool IsSelectionLocked() { return selectionLockCount_.AnyTokensActive(); }

    static bool IsSelectionChanging() { return invokingSelectionChange_; }  // true while a click changes the selection
    static ObjectSelector* CurrentSelector() { return currentSelector_.Get(); }
    static inline constinit engine::Event<> onSelectorChanged;

    void Select(engine::SceneObject*, bool append);  // nullptr empties the selection
    void SelectAtScreenPos(int x, int y, bool append);

    void OnAwake() override { BecomeCurrent(); }
    void OnEnable() override { BecomeCurrent(); }
    void OnUpdate() override;
    void OnDisable() override;

    static void Describe(engine::Type<ObjectSelector>&);

private:
    struct Press {
        double time;
        engine::Vec2 viewportPoint;
    };
    struct Click {
        engine::Vec2 at;
        bool append;
    };

    void BecomeCurrent();
    std::optional<Click> ProcessMouse();
    std::optional<Click> ProcessTouch();

    static inline constinit TokenBucket selectionLockCount_;
    static inline engine::Ref<ObjectSelector> currentSelector_;
    static inline bool invokingSelectionChange_ = false;

    std::optional<Press> mousePress_, touchPress_;  // presses that can still turn out to be clicks
};

}  // namespace game
