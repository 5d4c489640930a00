#pragma once

#include <optional>

#include "engine/core/maths.h"
#include "game/editor/viewport/selection_components.h"
#include "game/framework/core/token_bucket.h"

namespace engine {
class Renderer;
}

namespace VYRGames::RuntimeEditor {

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

    engine::Ref<SelectionSetProxy> m_selectionSet;           // none: the main selection
    engine::Ref<SelectableObjectResolver> m_objectResolver;  // none: the renderer's root
    bool m_disallowAppend = false;

    // While a token is held, clicks select nothing and no box begins. For popups and pickers.
    static SelectionLockToken LockSelection() { return _selectionLockCount.ObtainToken(); }
    static bool IsSelectionLocked() { return _selectionLockCount.AnyTokensActive(); }

    static bool IsSelectionChanging() { return s_invokingSelectionChange; }  // by a click, right now
    static ObjectSelector* CurrentSelector() { return s_currentSelector.Get(); }
    static inline constinit engine::Event<> OnSelectorChanged;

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

    static inline constinit TokenBucket _selectionLockCount;
    static inline engine::Ref<ObjectSelector> s_currentSelector;
    static inline bool s_invokingSelectionChange = false;

    std::optional<Press> m_mousePress, m_touchPress;  // while they can still become a click
};

}  // namespace VYRGames::RuntimeEditor
