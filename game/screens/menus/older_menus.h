#pragma once

#include "engine/core/task.h"
#include "game/framework/ui/menu.h"

// Small sprite menus from before the documents. No template has them.
namespace game {

// Two pictures that come one after the other when the game starts.
class MenuLoading final : public Menu {
public:
    engine::Ref<engine::SceneObject> vyrgames, screenAustralia;

    engine::Task<> Load();  // ends when both have been seen

    void OnAwake() override;
    static void Describe(engine::Type<MenuLoading>&);
};

// Translates the labels of a championship's ladder.
class MenuChampionship final : public Menu {
public:
    static void Describe(engine::Type<MenuChampionship>&);

protected:
    void OnUpdateLanguage() override;
};

// Numbers an object for the menu that owns it.
class MenuUpgradeIndex final : public engine::Behaviour {
public:
    int index = 0;

    static void Describe(engine::Type<MenuUpgradeIndex>&);
};

}  // namespace game
