#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/editor/cameras/camera_flight.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/inspector/base_inspectable_data.h"

namespace game {

class PublishedLevel;

// The settings of a level for one of its game modes: whether the level offers it, where trucks start, and where its cameras
// are. Each lies on an object of the editor's scene, beside the runner that plays it.
// Source files: game_mode_data.cpp, game_mode_cameras.cpp.
class GameModeData : public BaseInspectableData {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Markers = std::vector<Ref<engine::Transform>>;
    struct CameraPan {
        std::vector<CameraProperties> points;

        bool operator==(const CameraPan&) const = default;
        static void Describe(engine::Type<CameraPan>&);
    };

    bool available = true;  // whether GameModesData offers the mode
    bool allowDisabling = true;
    Ref<RuntimeEditableEntity> spawnGroup;  // the group of its markers, which is visible while the mode is enabled

    virtual std::string GamemodeTag() const = 0;
    LanguageKey DisplayName() const { return NameOf(GamemodeTag()); }
    virtual LanguageKey ShownName() const { return DisplayName(); }  // the name that the level's maker sees
    static LanguageKey NameOf(std::string_view gamemodeTag);
    // The name that the level's maker gave to this mode
    static LanguageKey NameIn(const PublishedLevel&, std::string_view gamemodeTag);
    virtual int PlayerCount() const { return 1; }
    bool GameModeEnabled() const { return !allowDisabling || gameModeEnabled_; }
    void SetGameModeEnabled(bool enabled) { gameModeEnabled_ = enabled; }
    virtual bool IsEnabledByShowing() const { return true; }
    virtual LanguageKey Lacks() const;  // what its maker must still make or mend; empty: nothing
    virtual bool HasScripts() const { return false; }

    // From now on only the objects of this mode stand: its starts and finish, its lines and zones, and the groups that the
    // level's maker shows in it. Each way to play a level calls it. It lasts until the level is edited, or closed.
    void ShowOnlyItsObjects() const;
    bool MayStand() const;                       // false: another mode is played
    bool Has(const engine::SceneObject&) const;  // whether that object stands while this mode is played

    // For props that would be in the way in other modes. Tells them whether their mode is shown or played.
    virtual void ShowExclusiveProps(bool isSelectedGamemode) {}

    void Edit(const std::function<void()>& change);  // changes saved members as one undo step
    void OnUndoRedo();

    // ---- Cameras

    int tvCameraCount = 4, panCount = 2;  // how many entries of these two lists are in use
    std::vector<CameraProperties> tvCameraPositions;
    std::vector<CameraPan> cameraPans;
    float panSpeed = 3;  // seconds from one point to the next

    void ValidateCameraPositions();  // fills the lists of cameras up to their counts
    std::span<const CameraProperties> TVCameraPositions() const;
    // nullptr: a flight is under way already, and `onCompleted` is never called.
    CameraFlight* PlayStartingCameras(std::function<void()> onCompleted, bool useUnscaledTime = false);

    static void CreateSkipPreview(std::function<void()> tapAction);
    static void ToggleSkipPreview(bool show);  // switches the SkipPreviewListener on or off. Off also clears its action

    std::string GlobalSettingsTag() const override { return GamemodeTag(); }
    void ApplyPropertyChanges() override { ShowSpawnGroup(); }
    void CreateControlsUI(engine::SceneObject& parent) override;
    // Rows below the choice of the game mode
    virtual void CreateSettingsUI(engine::SceneObject& parent) { CreateControlsUI(parent); }
    void OnDataLoadCompleted(bool) override { ValidateCameraPositions(); }
    void OnAwake() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<GameModeData>&);

protected:
    virtual void CreateGameModeControlsUI(engine::SceneObject& parent) {}
    void CreateControlsUI_Cameras(engine::SceneObject& parent);

    // A row of buttons with a picture. The text has its number, from 1, in place of {0}.
    void NumberedButtons(std::string_view label, std::string_view countMember, engine::SceneObject& parent,
                         std::string_view method, const char* text, const char* picture);

private:
    void ShowSpawnGroup() const;
    void OnPlayStateChanged(bool playing);
    engine::Task<> EditTvCameras(int index);
    engine::Task<> EditCameraPans(int index);
    void Preview();

    bool gameModeEnabled_ = false;
    Ref<canvas::CanvasGroup> subContentGroup_;
};

// Where the cameras of every mode stand in a level that says nothing of them.
class DefaultModeCameras final : public engine::Behaviour {
public:
    GameModeData::Markers legacyTvCameras;
    GameModeData::Markers legacyCameraStartPositions, legacyCameraEndPositions;  // for the two pans

    static void Describe(engine::Type<DefaultModeCameras>&);
};

// The list of a level's game modes. In the inspector, the player chooses one and sees its settings.
class GameModesData final : public BaseInspectableData {
public:
    std::vector<engine::Ref<GameModeData>> gamemodes;

    std::vector<GameModeData*> AvailableModes() const;
    GameModeData* ShownMode() const;  // nullptr: none is available
    void Show(GameModeData&);         // enables it too
    void OpenPicker();
    void RebuildControls();

    // Sets the function that opens the screen in which the level's maker chooses. That screen's source file makes one of
    // these when the program starts, since this code doesn't know the screen.
    struct Picks {
        explicit Picks(void (*open)(GameModesData&)) { openPicker_ = open; }
    };

    std::string DataGuid() const override { return "scene_gamemodes_data"; }
    std::string GlobalSettingsTag() const override { return "GAMEMODES"; }
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnDataLoadCompleted(bool) override;
    void OnAwake() override;

    static void Describe(engine::Type<GameModesData>&);

private:
    void ShowExclusiveProps() const;
    void OnUndoRedo();
    void OnPlayStateChanged(bool playing);

    inline static constinit void (*openPicker_)(GameModesData&) = nullptr;

    engine::Ref<GameModeData> shown_;  // null: the first that the level's maker has enabled
    engine::Ref<engine::SceneObject> rows_;
};

// Marks a place where a truck starts.
class SpawnData final : public BaseInspectableData {
public:
    engine::Ref<engine::Transform> legacySpawnTransform;  // sets the spawn point in levels that were saved without this data

    std::string DataGuid() const override { return "spawn_data"; }
    void OnDataLoadCompleted(bool wasDataLoaded) override;

    static void Describe(engine::Type<SpawnData>&);

private:
    bool unused_ = false;  // only there so that every level saves something of this component
    bool dataLoadCompletedRan_ = false;
};

}  // namespace game
