#pragma once

#include <utility>

#include "engine/physics/query.h"
#include "engine/scene/behaviour.h"

// How an object comes to stand on a surface: when it is dragged from the picker, moved over the ground, or scattered.
namespace game {

// A prop that has one of its own is placed by that.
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

// A prop's component that takes its random look from a seed. The same seed gives the same look.
class ISeedableEntityData {
public:
    virtual ~ISeedableEntityData() = default;
    virtual void RandomizeEntityParameters(int seed) = 0;
};

namespace PlacementUtility {

// Then moves the object so that its custom pivot stands there, if it has one, and tells its IPostObjectPlacement.
void PlaceObject(IObjectPlacementResolver&, engine::SceneObject&, const engine::Hit&, engine::Vec3 offset = {});

IObjectPlacementResolver& ResolverOf(const engine::SceneObject&, IObjectPlacementResolver& otherwise);

}  // namespace PlacementUtility

// At the point that was hit, turned as it is.
class PropPlacer : public engine::Behaviour, public IObjectPlacementResolver {
public:
    void Place(engine::SceneObject&, const engine::Hit&, engine::Vec3 offset) override;

    static void Describe(engine::Type<PropPlacer>&);
};

// At the pose of the object that was hit.
class SnapToPlacement : public engine::Behaviour, public IObjectPlacementResolver {
public:
    void Place(engine::SceneObject&, const engine::Hit&, engine::Vec3 offset) override;

    static void Describe(engine::Type<SnapToPlacement>&);

protected:
    virtual std::pair<engine::Vec3, engine::Quat> GetSnappedPlacement(const engine::SceneObject& hit) const;
};

}  // namespace game
