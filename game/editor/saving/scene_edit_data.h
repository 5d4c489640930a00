#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/task.h"
#include "game/editor/entities/asset_proxy.h"
#include "game/editor/entities/entity_poses.h"
#include "game/editor/entities/object_identification.h"
#include "game/framework/saving/serialization_helper.h"
#include "game/framework/util/budgets.h"

// A saved level holds what differs from the scene that it was built on. The names of these types and of their m_ fields
// stand in players' files. The records are plain data for any thread; what touches the scene is for the main thread.
namespace game {

class RuntimeEntityBase;

// For components that need to know when their object has got its saved position.
class IRestoreCallback {
public:
    virtual ~IRestoreCallback() = default;
    virtual void OnRestore() = 0;
};

// How to make one entity anew.
class EntityRestoreData : public std::enable_shared_from_this<EntityRestoreData> {
public:
    std::string objectName;
    engine::Vec3 localPosition, localRotation, localScale = engine::Vec3::One();  // degrees

    EntityRestoreData() = default;
    explicit EntityRestoreData(const engine::SceneObject&);
    virtual ~EntityRestoreData() = default;

    engine::SceneObject* RestoreEntity(engine::Transform* parent) const;  // nullptr: it cannot be made
    virtual bool Equals(const EntityRestoreData&) const;                  // poses may differ by 1e-5

    static void Describe(engine::Type<EntityRestoreData>&);

private:
    virtual engine::SceneObject* LoadEntity(engine::Transform* parent) const = 0;
};

struct SavedEntity {
    int parentIndex = -1;  // its parent's index in the collection, where parents come first
    std::string predefinedObjectId;
    CommonEntityData predefinedObjData;
    std::shared_ptr<EntityRestoreData> data;  // a predefined object has it only below one that is deleted
    PropertyMaps propertyMaps;

    bool IsPredefinedObject() const { return !predefinedObjectId.empty(); }
    bool Equals(const SavedEntity& other) const;  // `other` may have further keys. Lists never count as equal

    static void Describe(engine::Type<SavedEntity>&);
};

struct SavedEntityCollection {
    using Filter = std::function<bool(const RuntimeEntityBase&)>;

    std::vector<SavedEntity> entities;
    std::vector<ObjectId> runtimeIdentifiers = {};  // the runtime id of each entity, if these were preserved. Never stored

    int EntityCount() const { return int(entities.size()); }
    bool Equals(const SavedEntityCollection&) const;

    // ---- Writing. What cannot be saved is logged and left out.
    static SavedEntityCollection CreateDataFromSceneObjects(bool preserveRuntimeIds = false, const Filter& = {});
    static std::optional<SavedEntityCollection> CreateRestorationDataForDoomedChildren(const engine::Transform& root,
                                                                                       bool preserveRuntimeIds);

    // ---- Loading. A record that cannot be loaded is logged, and the rest goes on.
    // Adds the level to the scene, and gives up the frame whenever it has worked for so many seconds. Move a
    // collection that nobody needs any more: to copy a large one takes a frame. Throws TooMuch, with all that stands already.
    engine::Task<> LoadEntitiesToScene(this SavedEntityCollection, bool preserveRuntimeIds = false, double timeBudget = 0.01,
                                       Budget parts = Budgets::kParts);
    void RestoreDeletedEntitiesAsChildren(engine::Transform& root, bool preserveRuntimeIds) const;
    // Copies of the props and groups, for a pack. They get no restorable components, which would bring ids twice.
    void ImportAsChildren(engine::Transform& root) const;

    static void Describe(engine::Type<SavedEntityCollection>&);
};

class PropEntityRestorationData final : public EntityRestoreData {
public:
    AssetProxy assetProxy;

    PropEntityRestorationData() = default;
    PropEntityRestorationData(const engine::SceneObject& object, AssetProxy asset)
        : EntityRestoreData(object), assetProxy(std::move(asset)) {}

    bool Equals(const EntityRestoreData&) const override;

    static void Describe(engine::Type<PropEntityRestorationData>&);

private:
    engine::SceneObject* LoadEntity(engine::Transform* parent) const override;
};

class EntityGroupRestorationData final : public EntityRestoreData {
public:
    using EntityRestoreData::EntityRestoreData;

    static void Describe(engine::Type<EntityGroupRestorationData>&);

private:
    engine::SceneObject* LoadEntity(engine::Transform* parent) const override;
};

// A predefined object that was deleted. Name and pose are those of the link.
class DeletionLinkRestorationData final : public EntityRestoreData {
public:
    std::string existingObjectId;
    std::optional<SavedEntityCollection> childEntitiesData;

    // Never stored: a load meets the object itself. An undo does not, and its link needs them to work.
    std::shared_ptr<EntityRestoreData> deletedObject;
    PropertyMaps deletedData;

    using EntityRestoreData::EntityRestoreData;

    bool Equals(const EntityRestoreData&) const override;

    static void Describe(engine::Type<DeletionLinkRestorationData>&);

private:
    engine::SceneObject* LoadEntity(engine::Transform* parent) const override;
};

// The content of a level file, or of a pack of props.
struct SceneEditData {
    SavedEntityCollection sceneEntityData;

    engine::Bytes ToBytes() const;
    static SceneEditData FromBytes(engine::Span);  // binary or JSON, from anybody. Throws FormatError

    float CalculateSimilarityTo(const SceneEditData& baseTemplate) const;  // 0 to 1: nothing was changed or added

    static void Describe(engine::Type<SceneEditData>&);
};

namespace SerializationHelper {

std::vector<RuntimeEntityBase*> FindAllEntities();  // finds all entities that can be saved, active or not; parents first
std::vector<RuntimeEntityBase*> GetChildEntities(const engine::SceneObject&, bool includeParent, engine::Inactive,
                                                 bool sort);

// If something goes wrong, these log it and return nullptr.
std::shared_ptr<EntityRestoreData> TryEncapsulate(const RuntimeEntityBase&);
engine::SceneObject* TryLoadEntity(const EntityRestoreData&, engine::Transform* parent);

}  // namespace SerializationHelper
}  // namespace game
