#pragma once

#include <vector>

#include "engine/core/colour.h"
#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/framework/ui/canvas_names.h"

// What is shown between the races of a drag event in a player's level. The mode writes and colours the labels; the panels only
// hold their parts, and make the offer after a lost race.
namespace game {

class PopupDialog;

class EndDragModeListItemUI final : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> position, displayName, seconds, over;  // `over`: how far behind the first place

    static void Describe(engine::Type<EndDragModeListItemUI>&);
};

// "ui_end_drag_mode_qualify": eight places of the qualifying.
class EndDragModeQualifyUI final : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> didnotqualify, qualified, position;
    std::vector<engine::Ref<EndDragModeListItemUI>> dragItem;
    engine::Ref<canvas::Button> screenButton;  // covers the screen
    engine::Colour you{1, 0.77f, 0.24f, 1};
    engine::Ref<engine::SceneObject> tap;  // tells the player that a tap goes on

    void OnEnable() override;
    static void Describe(engine::Type<EndDragModeQualifyUI>&);
};

// "ui_end_drag_mode_item": a truck in the bracket.
class EndDragModeRoundItemUI final : public engine::Behaviour {
public:
    int oid = 0;
    engine::Ref<canvas::Label> text;

    static void Describe(engine::Type<EndDragModeRoundItemUI>&);
};

// "ui_end_drag_mode_round": the bracket. The mode makes the items, and puts them on the places.
class EndDragModeRoundUI final : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> won, lost;
    std::vector<engine::Ref<EndDragModeRoundItemUI>> items;
    engine::Colour knockedout{0.55f, 0.5f, 0.44f, 1};
    // places for 8, 4 and 2 trucks
    std::vector<engine::Ref<engine::Transform>> qualifyPositions, quarterPositions, semiPositions;
    engine::Ref<engine::Transform> finalPosition;
    engine::Ref<canvas::Button> screenButton;
    engine::Ref<engine::SceneObject> tap;

    void OnEnable() override;
    static void Describe(engine::Type<EndDragModeRoundUI>&);
};

// "ui_end_drag_mode_race": one race.
class EndDragModeRaceUI final : public engine::Behaviour {
public:
    using Label = engine::Ref<canvas::Label>;

    Label winlose;
    Label player, playerTime, playerReaction, playerSplit1, playerSplit2, playerSplit3;
    Label competitor, competitorTime, competitorReaction, competitorSplit1, competitorSplit2, competitorSplit3;
    engine::Ref<canvas::Button> screenButton, accept, decline;
    engine::Ref<engine::SceneObject> offer;  // holds the buttons `accept` and `decline`
    engine::Ref<engine::SceneObject> tap;

    void OfferRetry(bool mayRetry);  // without the offer to try again, a tap goes on
    bool Offers() const;             // the panel waits for the player's answer
    void TryAgain();
    void NoThanks();                               // asks first, since it ends the player's event
    bool Continued() const { return continued_; }  // the lost race is driven again

    void OnAwake() override;
    static void Describe(engine::Type<EndDragModeRaceUI>&);

private:
    bool continued_ = false;
    std::vector<engine::Subscription> taps_;
    engine::Ref<PopupDialog> question_;
};

}  // namespace game
