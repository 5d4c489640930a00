#pragma once

#include <vector>

#include "game/framework/ui/lists/scroll_snap.h"

// Effects and scrollbars for snapping lists.
namespace game {

// An effect on an item: 0 far from the place of rest, 1 there.
struct ITransitionable {
    virtual void Transition(float amount) = 0;
};

// Drives the effects on its items by their distance from the viewport's pivot.
class ScrollRectSnapTransition final : public ScrollRectSnap {
public:
    bool affectAll = false;
    bool onlyTransitionOnFocus = false;  // true: items only show the effect while the list is selected or under a pointer
    float transitionRange = 1;           // in items: whatever is nearer than this minus 1 gets the whole effect
    float transitionFalloff = 1;         // the effect fades out over this many more items
    engine::Event<float> onTransitionValueChanged;  // with the largest amount, after a frame in which any changed

    void ForceUpdateTransitions();
    void ForceUpdate() override { ForceUpdateTransitions(); }

    void OnLateUpdate() override;
    static void Describe(engine::Type<ScrollRectSnapTransition>&);

private:
    struct TransitionData {
        std::vector<std::pair<engine::Ref<engine::Component>, ITransitionable*>> transitions;
        float transitionValue = 0;

        void Apply(float amount);
    };
    float AmountFor(const engine::Transform& item) const;

    std::vector<TransitionData> itemTransitions_;
};

// While the player holds this scrollbar, its list doesn't snap.
class ScrollRectSnapScrollbar final : public canvas::Scrollbar {
public:
    engine::Ref<ScrollRectSnap> snap;

    void OnPointerDown(canvas::PointerEvent&) override;
    void OnDrag(canvas::PointerEvent&) override;
    void OnPointerUp(canvas::PointerEvent&) override;
    static void Describe(engine::Type<ScrollRectSnapScrollbar>&);
};

// Makes a plain scroll view follow a list.
class ScrollRectMirror final : public engine::Behaviour {
public:
    engine::Ref<ScrollRectSnap> source;
    engine::Ref<canvas::ScrollView> mirror;

    void OnValueChanged(engine::Vec2 position);

    void OnAwake() override;
    static void Describe(engine::Type<ScrollRectMirror>&);
};

// Moves a rectangle away from where it was anchored.
class DisplacementTransition final : public engine::Behaviour, public ITransitionable {
public:
    engine::Ref<canvas::RectTransform> item;
    engine::Vec2 transitionOffset;

    void SetUp(canvas::RectTransform*, engine::Vec2 offset);
    void Transition(float amount) override;

    void OnAwake() override { SetUp(item.Get(), transitionOffset); }
    static void Describe(engine::Type<DisplacementTransition>&);

private:
    engine::Vec2 anchorOrigin_;
};

class TransformDisplacementTransition : public engine::Behaviour, public ITransitionable {
public:
    engine::Ref<engine::Transform> item;
    engine::Vec3 startLocation, transitionOffset;  // in local coordinates

    void BeginTransition(engine::Transform& item, engine::Vec3 start, engine::Vec3 offset);
    void BeginTransition(engine::Transform& item, engine::Vec3 offset);  // starts at the item's present position
    void Transition(float amount) override;

    static void Describe(engine::Type<TransformDisplacementTransition>&);
};

// Lifts and enlarges an item.
class ItemBarTransition final : public TransformDisplacementTransition {
public:
    bool autoInitialize = true;  // true: takes place and scale at rest from its own object
    // the scale without the effect, and with all of it
    engine::Vec3 initialItemScale = engine::Vec3::One(), scaleOffset = engine::Vec3::One();

    static ItemBarTransition& Create(engine::Transform& holder, engine::Transform& item, engine::Vec3 position = {},
                                     engine::Vec3 offset = {0, 105, 0}, engine::Vec3 scale = engine::Vec3::One(),
                                     float factor = 1.5f);
    void Transition(float amount) override;

    void OnStart() override { Initialize(); }
    static void Describe(engine::Type<ItemBarTransition>&);

private:
    void Initialize();

    bool hasInitialized_ = false;
};

}  // namespace game
