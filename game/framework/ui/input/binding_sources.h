#pragma once

#include <memory>
#include <vector>

#include "engine/core/maths.h"
#include "engine/input/action.h"

// More things that an action can be bound to. Panning with the middle button, unless Alt is held:
//     pan.Bind(std::make_unique<MultiButtonBindingSource>(std::make_unique<KeySource>(Key::MouseMiddle),
//                                                         Inverse(std::make_unique<KeySource>(Key::LeftAlt))));
namespace game {

using SourcePtr = std::unique_ptr<engine::BindingSource>;

// How many pixels the mouse has moved in this direction in this frame; never negative.
class MouseMovementBindingSource : public engine::BindingSource {
public:
    enum class Direction { None, NegativeX, PositiveX, NegativeY, PositiveY };

    explicit MouseMovementBindingSource(Direction control) : control_(control) {}

    float Value(const engine::Pad*) override;
    bool Equals(const BindingSource&) const override;
    engine::SourceKind Kind() const override;

protected:
    const Direction control_;

private:
    engine::Vec2 lastMousePos_;
    float delta_ = 0;
    int64_t lastFrame_ = -1;
};

// Measures movements as shares of the screen: a sweep across all of it is 1.
class ScreenScaledMouseMovementBindingSource final : public MouseMovementBindingSource {
public:
    using MouseMovementBindingSource::MouseMovementBindingSource;

    float Value(const engine::Pad*) override;
};

// A press that only counts where no interface is under the pointer.
class VoidSpacePointerBindingSource : public engine::BindingSource {
public:
    // When it checks that the pointer is over nothing: each frame, at the press, or both
    enum class QueryMode { PerFrame, OnDown, Both };

    bool State(const engine::Pad*) override;
    float Value(const engine::Pad* pad) override { return State(pad) ? 1 : 0; }

protected:
    explicit VoidSpacePointerBindingSource(QueryMode mode) : queryMode_(mode) {}

    virtual bool CheckOverGUI() const = 0;
    virtual bool IsInputActive(const engine::Pad*) = 0;

private:
    const QueryMode queryMode_;
    int64_t updateFrame_ = -1;
    bool currentPressState_ = false, downOnGui_ = false, active_ = false;
};

class VoidSpaceMouseButtonBindingSource final : public VoidSpacePointerBindingSource {
public:
    VoidSpaceMouseButtonBindingSource(engine::MouseControl mouseButton, QueryMode);  // throws for what is no button

    bool Equals(const BindingSource&) const override;

private:
    bool CheckOverGUI() const override;
    bool IsInputActive(const engine::Pad* pad) override { return mouseSource_.Value(pad) > 0; }

    engine::MouseSource mouseSource_;
};

// On while the other source is off. Its value is the negated value of the other source.
class InverseBindingSource final : public engine::BindingSource {
public:
    explicit InverseBindingSource(SourcePtr source);

    float Value(const engine::Pad* pad) override { return -source_->Value(pad); }
    bool State(const engine::Pad* pad) override { return !source_->State(pad); }
    bool Equals(const BindingSource&) const override;
    engine::SourceKind Kind() const override { return source_->Kind(); }

private:
    SourcePtr source_;
};
inline SourcePtr Inverse(SourcePtr source) { return std::make_unique<InverseBindingSource>(std::move(source)); }

// On while all of its sources are.
class MultiButtonBindingSource final : public engine::BindingSource {
public:
    MultiButtonBindingSource(SourcePtr source1, SourcePtr source2);
    explicit MultiButtonBindingSource(std::vector<SourcePtr> sources);

    bool State(const engine::Pad*) override;
    float Value(const engine::Pad* pad) override { return State(pad) ? 1 : 0; }
    bool Equals(const BindingSource&) const override;
    engine::SourceKind Kind() const override { return sources_.front()->Kind(); }

private:
    std::vector<SourcePtr> sources_;
};

bool IsButtonValue(engine::MouseControl);

}  // namespace game
