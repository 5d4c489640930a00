#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/shapes.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/scenes.h"
#include "game/data/records/championship.h"
#include "game/levels/objects/drag_strip.h"

namespace engine {
class Material;
class MeshRenderer;
}  // namespace engine

namespace game {

class TruckRoot;
struct TruckAsset;

// The root object of what one kind of event, such as a drag race, adds to an arena.
class LevelRoot : public engine::Behaviour {
public:
    static inline constinit engine::Event<> onLevelLoaded;  // raised when any LevelRoot wakes up, except a Level

    void OnAwake() override { onLevelLoaded.Raise(); }
    static void Describe(engine::Type<LevelRoot>&);
};

// The root of an arena of the career: the places that modes need. All are set by the arena's template.
class Level final : public LevelRoot {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Places = std::vector<Ref<engine::Transform>>;

    Ref<DragLine> player, competitor;                                 // the lanes of this event
    std::vector<Ref<DragLine>> playerRaceLines, competitorRaceLines;  // for drag races, and for races side by side
    Ref<engine::SceneObject> checker;
    Ref<engine::Transform> cameraTransform, freestyleStartPosition;
    Places startingCamerasStartPoint, startingCamerasEndPoint, levelCameras, spawnPoints;
    float startingCameraSpeed = 3;  // seconds for each look at the arena
    Ref<engine::Transform> lineup;  // its children mark the places of the event's other trucks
    float powerMultiplier = 3.4f;   // factor for the power of opponents
    bool disableAudioSourceOnLoad = true;

    Ref<engine::MeshRenderer> raceTrack;
    int raceTrackMaterialIndex = 0;
    // none: the track keeps its own material
    Ref<engine::Material> dragTrackMaterial, freestyleTrackMaterial, sideBySideTrackMaterial;

    static inline Ref<Level> current;  // the level that was initialised last
    static Level* In(engine::Scene);   // nullptr: that scene has no active one

    void MoveOutOfSight();  // moves the arena's whole scene away, for arenas that are only shown while others play elsewhere

    void Initialise(EventInfoType, bool ignoreShadow, bool overrideLines);
    void ShowLineup(std::span<TruckAsset* const>);  // parks as many trucks as there are places
    void HideFromLineup(int truckOID);              // hides this truck, and shows all others
    engine::Bounds WorldBounds() const;             // the bounds of the race track; without one, 150 m around the middle
    bool SupportsFreestyle() const { return bool(freestyleStartPosition); }
    static constexpr bool SupportsDrag() { return false; }
    bool SetPlayerRaceLines(std::span<const Ref<DragLine>>);

    void OnAwake() override;
    static void Describe(engine::Type<Level>&);

private:
    void ShowTrackFor(EventInfoType);
    bool IsInTheWay(const engine::Transform& place) const;  // whether a truck parked there would block this event's race
    void Park(TruckAsset&, engine::Transform& place);

    struct Parked {
        int oid;
        Ref<TruckRoot> truck;
    };
    std::vector<Parked> lineupTrucks_;
    bool isRace_ = false;
};

// Names the camera that shows a level as a whole.
class LevelDisplay final : public engine::Behaviour {
public:
    engine::Ref<engine::Camera> displayCamera;

    static void Describe(engine::Type<LevelDisplay>&);
};

// Which level a maker is working on.
struct LevelEditFile {
    enum class EventType { None, Freestyle, Drag };

    std::string fileName;
    int levelID = 0;
    EventType eventType = EventType::None;
    std::string id;
};

}  // namespace game
