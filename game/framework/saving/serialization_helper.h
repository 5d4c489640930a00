#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>

#include "engine/scene/scene_object.h"
#include "engine/types/value.h"

namespace game {

// A component whose state outlives it: in saved levels, in the history of edits, and on the player's trucks.
class ISaveableComponentData {
public:
    virtual ~ISaveableComponentData() = default;
    virtual std::string DataGuid() const = 0;                // under which its state is kept
    virtual void OnDataLoaded() {}                           // its members were set
    virtual void OnDataLoadCompleted(bool wasDataLoaded) {}  // those of all others too
};

// Marks the fields and properties that belong to this state.
struct Saveable {
    std::string_view key;
};

// Where older files kept such a member.
struct FormerlySaveableAs {
    std::string_view dataGuid;
    std::string_view key = {};  // empty: the present one
};

using PropertyMap = std::map<std::string, engine::Value>;  // by the member's key
using PropertyMaps = std::map<std::string, PropertyMap>;   // by DataGuid

struct MemberModification {
    engine::Ref<engine::Object> target;
    const engine::Member* member;
    engine::Value oldValue, newValue;
};

// Components that objects get while the game runs. A load adds them where it finds their data.
namespace RestorableComponentRegistry {

void Register(std::string dataGuid, const engine::TypeRecord&);
const engine::TypeRecord* TryGet(std::string_view dataGuid);

}  // namespace RestorableComponentRegistry

namespace SerializationHelper {

using Saveables = std::span<ISaveableComponentData* const>;
using LoadedIds = std::unordered_set<int32_t>;  // of the components that were given data

const std::map<std::string, const engine::Member*>& GetSaveableProperties(const engine::TypeRecord&);  // by key
bool ComponentsContainGuid(Saveables, std::string_view dataGuid);
void GetPropertyMap(const ISaveableComponentData&, PropertyMap& into);

PropertyMaps SaveDataToPropertyMaps(Saveables);
PropertyMaps SaveDataToPropertyMaps(const engine::SceneObject&);  // without its children

// Members that the maps don't name stay as they are. A value that does not fit its member is logged and passed over.
void LoadDataFromPropertyMaps(Saveables, const PropertyMaps&);                // then tells them that the load is complete
void LoadDataFromPropertyMaps(engine::SceneObject&, const PropertyMaps&);     // then tells that to the whole scene
void RestoreDataFromPropertyMaps(engine::SceneObject&, const PropertyMaps&);  // the same, and adds restorable components

// For loads of many objects, which end with one CompleteLoad. The second adds restorable components.
void LoadDataFromPropertyMaps(Saveables, const PropertyMaps&, LoadedIds&);
void LoadDataFromPropertyMaps(engine::SceneObject&, const PropertyMaps&, LoadedIds&);
void CompleteLoad(const LoadedIds&);

bool WasMemberLoaded(const engine::Object& target, const engine::Member&);  // in OnDataLoaded: has the load changed it?

// Data is being loaded, or an entity made from its record, for as long as one of these lives.
struct LoadingScope {
    LoadingScope();
    LoadingScope(const LoadingScope&) = delete;
    ~LoadingScope();
};
bool IsLoading();

}  // namespace SerializationHelper
}  // namespace game
