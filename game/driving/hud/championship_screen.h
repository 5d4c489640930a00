#pragma once

#include <span>
#include <vector>

#include "game/data/records/championship.h"
#include "game/framework/ui/canvas_names.h"
#include "game/framework/ui/labels.h"
#include "game/framework/ui/menu.h"

namespace engine::ui::canvas {
class RawImage;
}

namespace game {

class UICash;
class UICashCustom;

// A table of standings.
class UIChampionshipLadder final : public engine::Behaviour {
public:
    std::vector<engine::Ref<canvas::Label>> names, points;  // the labels of each row
    engine::Colour playerColor = kPlayerColour, normalColor = engine::Colour::White();

    void UpdateLadder(std::span<const GameEntities::ChampionshipEntrant>, int maxEntries);  // lists them in the given order
    void ClearLadder();
    void SetVisible(bool);

    static void Describe(engine::Type<UIChampionshipLadder>&);

private:
    void Write(std::size_t row, std::string name, std::string score, engine::Colour);
};

// The place for the trophy of one event: 0 none, 1 third, 2 second, 3 first.
class UITrophy final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::SceneObject>> trophies;  // one object for each value

    void Set(int val);
    void Hide();

    static void Describe(engine::Type<UITrophy>&);
};

// "ui_championship_new": a championship between two events (`ladder`), and at its end (`endChampionship`). The mode fills
// it, and switches on one of the two.
class UIChampionshipProgress final : public Menu {
public:
    template <class T> using Ref = engine::Ref<T>;

    Ref<engine::SceneObject> ladder;
    Ref<UIChampionshipLadder> progressLadder;
    Ref<canvas::Label> eventProgress, eventName, eventType, event1stPlace;  // "3/16", "Level 7", "Freestyle", "$10,000"
    Ref<canvas::RawImage> eventDisplay;                                     // shows a picture of the arena
    Ref<canvas::Toggle> mechanicalFailures;
    Ref<canvas::Button> race, back;

    Ref<engine::SceneObject> endChampionship;
    Ref<UIChampionshipLadder> endLadder;
    std::vector<Ref<canvas::Image>> championshipLogo;  // one for each championship, all switched off
    std::vector<Ref<UITrophy>> trophies;               // the first half is for drag events
    Ref<canvas::Label> position;
    Ref<UICashCustom> winnings;
    Ref<UICash> cash;
    Ref<canvas::Button> endScreen;

    static void Describe(engine::Type<UIChampionshipProgress>&);
};

}  // namespace game
