#pragma once

#include <functional>
#include <string_view>

#include "engine/core/event.h"
#include "engine/ui/sprite/control.h"
#include "game/framework/ui/canvas_names.h"
#include "game/framework/ui/menu.h"

// Older cards with a price and a button, for templates of sprite menus and canvases. They only show: who fills a card sells.
namespace game {

namespace sprite = engine::ui::sprite;

class UIBuy final : public Menu {
public:
    engine::Ref<sprite::Label> cost, costName;
    engine::Ref<sprite::Control> buy;
    engine::Event<> onBuy;

    int Cost() const { return realCost_; }
    void SetCost(int);
    void SetCostName(std::string_view english);
    void Error();  // shakes the card: the player can't pay

    void OnStart() override;
    static void Describe(engine::Type<UIBuy>&);

private:
    int realCost_ = 0;
    engine::Vec3 p_;  // its place at rest
};

class UIBuyMenu final : public Menu {
public:
    engine::Ref<sprite::Control> button;

    static void Describe(engine::Type<UIBuyMenu>&);
};

// An upgrade for a truck, with a model of the part. The model is filed under "upgrade_part", and goes with the card.
class UIGarageBuyButton final : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> part, power, ingame, currentPWR, upgradedPWR;
    engine::Ref<canvas::Button> back, buy;
    engine::Ref<engine::SceneObject> loadedObject, objectPosition, loadedHorsePower;

    void BackDelegate();

    void OnAwake() override;
    static void Describe(engine::Type<UIGarageBuyButton>&);
};

// The same for sprite menus.
class UIGarageBuyButton_old final : public Menu {
public:
    engine::Ref<sprite::Label> part, power, ingame;
    engine::Ref<sprite::Control> back, buy;
    engine::Ref<engine::SceneObject> loadedObject, objectPosition, loadedHorsePower;
    float objectScale = 1;

    void OnAwake() override;
    static void Describe(engine::Type<UIGarageBuyButton_old>&);

protected:
    void OnEscapeKey() override;
};

}  // namespace game
