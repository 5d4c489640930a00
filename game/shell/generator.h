#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/scenes.h"

namespace engine {
class PhysicsMaterial;
class SceneObject;
class Texture;
class Transform;
}  // namespace engine

namespace game {
class TruckRoot;
class UIConfirm;
class UIConfirmInfo;
class UITimerCountUp;
enum class TimerFormat;
struct TruckAsset;
}  // namespace game

// Creates objects for game modes, and remembers them, so that a mode can remove them when it closes.
namespace game::Generator {

struct Global {
    static void ManualUpdate();  // called in each frame of a mode, before the mode's own ManualUpdate
};

// Anything that has a template below "Assets/". Modes file it under a type, and clear that when they close.
struct Objects {
    // At a local position. With a life, in seconds, it goes by itself. nullptr: there is no such template, which is logged.
    static engine::SceneObject* CreateImmediate(std::string name, std::string type, std::string_view path,
                                                engine::Transform* parent = nullptr, engine::Vec3 position = {},
                                                engine::Quat rotation = {}, float life = 0);
    static void ClearAllFromType(std::string_view type);
};

// Stopwatches at the top of the screen.
struct Timers {
    static UITimerCountUp& CreateCountUp(TimerFormat);
    static void ManualUpdate();
    static void ClearAll();
};

// The arenas of the career. All scenes but "Game", which the machine lives in, count as theirs.
struct Levels {
    // The level, and what its kind of event adds: "level_07" with "level_07_freestyle" or "level_07_drag". What was open
    // before is closed first. Gives a scene that is not valid when there is none of this name.
    static engine::Task<engine::Scene> Create(std::string name, std::string modeType);
    static void ClearAll();
};

using CallBackTruckCreated = std::function<void(TruckRoot&, int id)>;

struct TruckOptions {
    CallBackTruckCreated callBack = {};  // called before old damage is put back on the truck
    int id = 0;                          // passed on to the callback
    bool loadDamage = false;
    bool isUIPreview = false;  // only to be looked at: nothing moves or dents it
    bool trackForCleanup = true;
    bool customised = true;  // true: as the player has customised it; false: as it was bought
};

// Trucks from the catalogue. Remove and the Clear functions destroy them at the end of the frame.
struct Trucks {
    template <class T> using Ref = engine::Ref<T>;

    // At a place in the world, not yet initialised. The key names it in errors. Throws without its chassis or its body.
    static TruckRoot& Create(std::string_view key, const TruckAsset&, engine::Vec3 position, engine::Quat rotation,
                             const TruckOptions& = {});
    // Creates a truck that isn't in the catalogue.
    static TruckRoot& Create(std::string_view key, std::string chassisName, std::string bodyName, engine::Vec3 bodyPos,
                             engine::Quat bodyRot, engine::Vec3 position, engine::Quat rotation, const TruckOptions& = {});
    static void Remove(TruckRoot*, bool saveDamage);
    static void ClearAll();  // these two save the damage of the player's truck
    static void ClearAllExcept(std::span<TruckRoot* const>);
    static std::span<const Ref<TruckRoot>> Spawned();  // may hold some that are gone
    static void ReleaseUnusedTruckAssets();            // a moment later, and only once for all calls until then

    static inline Ref<TruckRoot> playerTruck;  // set by the mode

    // Physics materials with which parts of trucks slide.
    static engine::PhysicsMaterial &TruckSlide(), &AxleFrictionless(), &AxleGrind(), &TornRubber(), &RimGrind();
};

// Menus and displays of the sprite kit. Modes file them under a type, and clear that when they close.
struct UI {
    // From the template "UI/<path>", at a local position. Throws when there is none.
    static engine::SceneObject& CreateImmediate(std::string name, std::string type, std::string_view path,
                                                engine::Transform* parent = nullptr, engine::Vec3 position = {},
                                                engine::Quat rotation = {});
    static void ClearAllFromType(std::string_view type);
    static void UpdateRootScale();  // the kit measures in lines of a screen 800 high

    // The dialog that modes share. Texts are English, and their own keys; only the title above a picture is shown as it is.
    static UIConfirm& Confirm(std::function<void()>, std::string_view title, std::string_view body, std::string_view ok);
    static UIConfirm& Confirm(std::function<void()>, std::string_view title, engine::Texture* image,
                              engine::Vec2 imageOffset, std::string_view ok);
    static UIConfirm& Confirm(std::function<void(bool)>, std::string_view title, std::string_view body, std::string_view ok,
                              std::string_view cancel);

    // A notice without buttons. With `then`, that runs as soon as the notice can be seen, which then goes by itself.
    static UIConfirmInfo& Info(std::string_view message, std::string_view tip = {});
    static UIConfirmInfo& Info(std::string_view message, std::function<void()> then, std::string_view tip = {});
    static void CloseInfo(bool locked = false);  // `locked`: closes it unless it tells of the search for a match
};

}  // namespace game::Generator
