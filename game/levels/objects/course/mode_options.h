#pragma once

#include <map>
#include <string>

#include "engine/core/task.h"
#include "engine/types/value.h"
#include "game/editor/inspector/base_inspectable_data.h"

// What a player chooses before a level is played. The rows stand in the settings panel "mode_options".
namespace game {

// The player's choices for one game mode, as its rules read them.
struct ModeOptionsData {
    std::string gamemodeTag;
    std::map<std::string, engine::Value, std::less<>> properties = {};

    template <class T> void SetProperty(std::string key, T value) { properties[std::move(key)] = engine::Value(value); }
    // Also returns `otherwise` if the value has another type
    template <class T> T GetProperty(std::string_view key, T otherwise) const {
        const auto found = properties.find(key);
        const T* const value = found == properties.end() ? nullptr : found->second.template As<T>();
        return value ? *value : otherwise;
    }
};

// Lasts until the program ends.
namespace ModeOptionsCache {
void SavePersistentData(std::string gamemodeTag, ModeOptionsData);
const ModeOptionsData* GetPersistentData(std::string_view gamemodeTag);  // nullptr: none was saved
}  // namespace ModeOptionsCache

// Options for one game mode. They are active while that mode is chosen.
class IModeOptions {
public:
    virtual ~IModeOptions() = default;
    virtual std::string GamemodeTag() const = 0;
    virtual void SetActive(bool) = 0;
};

class ModeOptions : public BaseInspectableData {
public:
    std::string DataGuid() const final { return "mode_options_data"; }
    std::string GlobalSettingsTag() const final { return "mode_options"; }
    static void Describe(engine::Type<ModeOptions>&);
};

// The lane that the player drives on. If neither is chosen, the race picks one at random.
class DragraceModeOptions final : public ModeOptions, public IModeOptions {
public:
    bool ModeOptionOne() const { return leftSideOptionsToggle_; }
    bool ModeOptiontwo() const { return rightSideOptionsToggle_; }
    void SetModeOptionOne(bool left) { Choose(leftSideOptionsToggle_, rightSideOptionsToggle_, left); }
    void SetModeOptiontwo(bool right) { Choose(rightSideOptionsToggle_, leftSideOptionsToggle_, right); }

    std::string GamemodeTag() const override { return "DRAGRACE"; }
    void SetActive(bool active) override { SetEnabled(active); }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;
    void OnDestroy() override;  // leaves the choice in the cache
    static void Describe(engine::Type<DragraceModeOptions>&);

private:
    void Choose(bool& lane, bool& other, bool chosen);
    engine::Task<> RefreshUI();

    bool leftSideOptionsToggle_ = false, rightSideOptionsToggle_ = false;
    bool onEnabledProperty_ = false;  // the preferences were read, and may be written
};

class FreeroamModeOptions final : public ModeOptions, public IModeOptions {
public:
    bool wheelOptionsToggle = false;  // wheels take damage

    std::string GamemodeTag() const override { return "FREEROAM"; }
    void SetActive(bool active) override { SetEnabled(active); }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;
    void OnDestroy() override;  // leaves the choice in the cache
    static void Describe(engine::Type<FreeroamModeOptions>&);

private:
    bool onEnabledProperty_ = false;
};

class MechanicalFailuresModeOptions final : public ModeOptions {
public:
    bool mechanicalFailures = false;

    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;
    static void Describe(engine::Type<MechanicalFailuresModeOptions>&);
};

}  // namespace game
