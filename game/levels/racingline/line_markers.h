#pragma once

#include <array>

#include "engine/scene/behaviour.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/levels/racingline/gates.h"

namespace game {

// The visible gates of a lane. They are child objects, and are only made again when another preset is chosen.
class RacingLineNodePrefabs final : public engine::Behaviour {
public:
    using Preset = const GameObjectPropertyOption*;  // nullptr: there is nothing to see

    void SetStartLine(Preset preset, const GateFrame& frame) { Place(startLine_, preset, frame, 0); }
    void SetEndLine(Preset preset, const GateFrame& frame) { Place(finishLine_, preset, frame, 0); }
    void SetSplitInstance(int index, Preset, const GateFrame&, float halfWidth);  // places the two posts of a split
    void Clear();

    static void Describe(engine::Type<RacingLineNodePrefabs>&);

private:
    struct Marker {
        engine::Ref<engine::SceneObject> object;
        std::string madeOf;
    };
    struct SplitUnit {
        Marker leftSplit, rightSplit;
    };

    void Place(Marker&, Preset, const GateFrame&, float aside);

    Marker startLine_, finishLine_;
    std::array<SplitUnit, 2> splitInstances_;
};

// An object for each point of a line, below this one, so that the points go wherever the lane's spawn goes. All but the first
// and the last two can be selected and moved like any object; the editor's history then knows them, so none is ever destroyed.
class DraggableNodes final : public engine::Behaviour {
public:
    engine::Ref<engine::SceneObject> original;

    void SetLocalPoints(std::span<const Vec3>);
    std::vector<Vec3> WorldPoints() const;
    bool Match(std::span<const Vec3> worldPoints) const;

    bool AnySelected() const;
    void Show(bool);

    static void Describe(engine::Type<DraggableNodes>&);

private:
    std::vector<engine::Ref<engine::Transform>> handles_;
    int used_ = 0;
};

}  // namespace game
