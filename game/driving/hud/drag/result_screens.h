#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "game/framework/ui/menu.h"

namespace engine {
class Material;
}
namespace engine::ui::sprite {
class Control;
class ScrollList;
}  // namespace engine::ui::sprite

// What is shown between the races of a drag event. The mode writes and colours the labels (SetMaterial in labels.h), and
// takes the taps of `screenButton`, which covers the screen.
namespace game {

class PopupDialog;

// "ui_end_drag_race": one race, and after a lost one the offer to try again.
//     screen.retryStage = [this] { RetryStage(true); };
//     screen.OfferRetry(lost);
class UIEndDragRace final : public Menu {
public:
    using Label = engine::Ref<engine::ui::sprite::Label>;

    Label winlose;
    Label player, playerTime, playerReaction, playerSplit1, playerSplit2, playerSplit3;
    Label competitor, competitorTime, competitorReaction, competitorSplit1, competitorSplit2, competitorSplit3;
    engine::Ref<engine::Material> largeRed, largeGreen;  // for the worse time and the better
    engine::Ref<engine::ui::sprite::Control> screenButton;
    engine::Ref<engine::SceneObject> offer;
    engine::Ref<engine::ui::sprite::Control> accept, decline;  // the buttons of the offer
    engine::Ref<engine::SceneObject> tap;                      // tells the player that a tap goes on

    std::function<void()> retryStage;

    void OfferRetry(bool mayRetry);  // without an offer, a tap goes on. With one, the screen waits for the answer
    void TryAgain();
    void NoThanks();  // asks first, since it ends the player's event

    void OnAwake() override;
    static void Describe(engine::Type<UIEndDragRace>&);

protected:
    void OnUpdateLanguage() override;

private:
    engine::Ref<PopupDialog> question_;
};

class UIEndDragListItem final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::sprite::Label> position, displayName, seconds, over;  // over: the gap to the first

    static void Describe(engine::Type<UIEndDragListItem>&);
};

// "ui_end_drag_qualify": eight places of the qualifying, around the player's.
class UIEndDragQualify final : public Menu {
public:
    engine::Ref<engine::ui::sprite::Label> didnotqualify, qualified, position;  // the mode hides what is not true
    engine::Ref<engine::ui::sprite::ScrollList> scrollList;
    engine::Ref<engine::Material> red, green, you, gray;
    std::vector<engine::Ref<UIEndDragListItem>> dragItem;
    engine::Ref<engine::ui::sprite::Control> screenButton;

    static void Describe(engine::Type<UIEndDragQualify>&);

protected:
    void OnUpdateLanguage() override;
};

// "ui_end_round_item": a truck in the bracket.
class UIEndRoundItem final : public engine::Behaviour {
public:
    int oid = 0;
    engine::Ref<engine::ui::sprite::Label> text;

    static void Describe(engine::Type<UIEndRoundItem>&);
};

// "ui_end_drag_round": the bracket. The mode makes the items, and moves them from anchor to anchor.
class UIEndDragRound final : public Menu {
public:
    engine::Ref<engine::ui::sprite::Label> won, lost;
    std::vector<engine::Ref<UIEndRoundItem>> items;
    engine::Ref<engine::Material> knockedout;
    // places for 8, 4 and 2 trucks
    std::vector<engine::Ref<engine::Transform>> qualifyPositions, quarterPositions, semiPositions;
    engine::Ref<engine::Transform> finalPosition;
    engine::Ref<engine::ui::sprite::Control> screenButton;

    static void Describe(engine::Type<UIEndDragRound>&);

protected:
    void OnUpdateLanguage() override;
};

// Shows a prize that pops up with its name.
class UIEndDragFinish final : public Menu {
public:
    engine::Ref<engine::ui::sprite::Label> lostMessage, newCash, newCashName;

    void Add(int cash, std::string_view name);

    void OnStart() override;
    static void Describe(engine::Type<UIEndDragFinish>&);
};

}  // namespace game
