#pragma once

#include <utility>

#include "engine/physics/query.h"
#include "engine/scene/behaviour.h"

// How an object comes to stand on a surface: when it is dragged from the picker, moved over the ground, or scattered.
namespace game {

// Decides where a dragged prop stands. A prop can bring its own.
class IObjectPlacementResolver {
public:
    virtual ~IObjectPlacementResolver() = default;
    virtual void Place(engine::SceneObject&, const engine::Hit&, engine::Vec3 offset) = 0;
};

class IPostObjectPlacement {
public:
    virtual ~IPostObjectPlacement() = default;
    virtual void OnAfterObjectPlaced(const engine::Hit&) = 0;
};

// A component of a prop that gets its random look from a seed. The same seed gives the same look.
class ISeedableEntityData {
public:
    virtual ~ISeedableEntityData() = default;
    virtual void RandomizeEntityParameters(int seed) = 0;
};

namespace PlacementUtility {

// Places the object. If it has a custom pivot, that is moved to the place, and its IPostObjectPlacement is told.
void PlaceObject(IObjectPlacementResolver&, engine::SceneObject&, const engine::Hit&, engine::Vec3 offset = {});

IObjectPlacementResolver& ResolverOf(const engine::SceneObject&, IObjectPlacementResolver& otherwise);

}  // namespace PlacementUtility

// Puts the prop at the point that was hit, and doesn't turn it.
class PropPlacer : public engine::Behaviour, public IObjectPlacementResolver {
public:
    void Place(engine::SceneObject&, const engine::Hit&, engine::Vec3 offset) override;

    static void Describe(engine::Type<PropPlacer>&);
};

// Puts the prop at the pose of the object that was hit.
class SnapToPlacement : public engine::Behaviour, public IObjectPlacementResolver {
public:
    void Place(engine::SceneObject&, const engine::Hit&, engine::Vec3 offset) override;

    static void Describe(engine::Type<SnapToPlacement>&);

protected:
    virtual std::pair<engine::Vec3, engine::Quat> GetSnappedPlacement(const engine::SceneObject& hit) const;
};

}  // namespace game
