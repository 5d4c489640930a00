#pragma once

#include "engine/render/camera.h"
#include "game/editor/handles/selection_handle.h"
#include "game/editor/transformation/transform_tools_helper.h"

namespace game {

// A handle whose drag moves, turns or scales the selection, through the TransformToolsHelper at or above it. On a tool ring
// it leaves its place while it is dragged.
class TransformHandle : public SelectionDragHandleBase {
public:
    static void Describe(engine::Type<TransformHandle>&);

protected:
    using Item = TransformationItem;
    using Operation = TransformOperation;

    virtual game::TransformationType TransformationType() const = 0;
    virtual void OnDragBegun(engine::Vec2 position, Operation&, const engine::Camera&) {}
    virtual void ProcessDrag(engine::Vec2 position, Operation&, const engine::Camera&) = 0;
    virtual void OnDragEnded() {}

    TransformToolsHelper& Helper() const;
    void PlaceAt(engine::Vec2 screen);
    static std::optional<engine::Vec3> TryRaycastToObjPlane(const engine::Camera&, engine::Vec3 point, engine::Vec3 normal,
                                                            engine::Vec2 screen);

private:
    void BeginDrag(engine::Vec2) final;
    void Drag(engine::Vec2 position, engine::Vec2 delta) final;
    void EndDrag(bool cancelled) final;
};

// Greys out the handle beside it where the selection does not allow the action.
class ProtectionsHandleValidator final : public engine::Behaviour, public IHandleValidator {
public:
    // for the first three, one selected object that allows it is enough; for the others, all must allow it
    enum class Action { Position, Rotation, Scale, Delete, Duplicate };

    Action action = Action::Position;

    void ValidateSelection(ValidationArgs&) const override;

    static void Describe(engine::Type<ProtectionsHandleValidator>&);
};
void Describe(engine::Type<ProtectionsHandleValidator::Action>&);

}  // namespace game
