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
    virtual std::string DataGuid() const = 0;                // the id under which its state is saved
    virtual void OnDataLoaded() {}                           // called when its members have been set from saved data
    virtual void OnDataLoadCompleted(bool wasDataLoaded) {}  // after OnDataLoaded has run on all components
};

// Marks fields and properties that are saved.
struct Saveable {
    std::string_view key;
};

// Where older files kept such a member.
struct FormerlySaveableAs {
    std::string_view dataGuid;
    std::string_view key = {};  // empty: the member's present key is used
};

using PropertyMap = std::map<std::string, engine::Value>;  // by the member's key
using PropertyMaps = std::map<std::string, PropertyMap>;   // by DataGuid

struct MemberModification {
    engine::Ref<engine::Object> target;
    const engine::Member* member;
    engine::Value oldValue, newValue;
};

// Components that objects can get while the game runs. Loading adds them if it finds their data.
namespace RestorableComponentRegistry {

void Register(std::string dataGuid, const engine::TypeRecord&);
const engine::TypeRecord* TryGet(std::string_view dataGuid);

}  // namespace RestorableComponentRegistry

namespace SerializationHelper {

using Saveables = std::span<ISaveableComponentData* const>;
using LoadedIds = std::unordered_set<int32_t>;  // ids of the components that have got data

const std::map<std::string, const engine::Member*>& GetSaveableProperties(const engine::TypeRecord&);  // by key
bool ComponentsContainGuid(Saveables, std::string_view dataGuid);
void GetPropertyMap(const ISaveableComponentData&, PropertyMap& into);

PropertyMaps SaveDataToPropertyMaps(Saveables);
PropertyMaps SaveDataToPropertyMaps(const engine::SceneObject&);  // saves the object without its children

// Members that the maps don't name stay as they are. A value that does not fit its member is logged and passed over.
void LoadDataFromPropertyMaps(Saveables, const PropertyMaps&);                // when it is done, it tells the components
void LoadDataFromPropertyMaps(engine::SceneObject&, const PropertyMaps&);     // when it is done, the whole scene is told
void RestoreDataFromPropertyMaps(engine::SceneObject&, const PropertyMaps&);  // the same, and adds restorable components

// For loads of many objects, which end with one CompleteLoad. The second adds restorable components.
void LoadDataFromPropertyMaps(Saveables, const PropertyMaps&, LoadedIds&);
void LoadDataFromPropertyMaps(engine::SceneObject&, const PropertyMaps&, LoadedIds&);
void CompleteLoad(const LoadedIds&);

// For OnDataLoaded: whether this load has changed the member
bool WasMemberLoaded(const engine::Object& target, const engine::Member&);

// Data is being loaded, or an entity made from its record, for as long as one of these lives.
struct LoadingScope {
    LoadingScope();
    LoadingScope(const LoadingScope&) = delete;
    ~LoadingScope();
};
bool IsLoading();

}  // namespace SerializationHelper
}  // namespace game
