#pragma once

#include <vector>

#include "game/framework/ui/menu.h"
#include "game/shell/prizes.h"

namespace engine::ui::sprite {
class Control;
}

namespace game {

class UICashCustom;

// A line of the results. Modes fill and colour the labels.
class UIEndPosition final : public engine::Behaviour {
public:
    using Label = engine::ui::sprite::Label;

    engine::Ref<Label> position;  // "1st"
    engine::Ref<Label> score;     // the truck's name
    engine::Ref<Label> points, cash;

    static void Describe(engine::Type<UIEndPosition>&);
};

class UIEndPositions final : public engine::Behaviour {
public:
    std::vector<engine::Ref<UIEndPosition>> item;  // the five lines around the player's
    engine::Ref<UIEndPosition> first;              // the winner's line, if the winner isn't among these five

    static void Describe(engine::Type<UIEndPositions>&);
};

// The end of an event: who came where, and what the player gets.
//     endScreen->Expect(winnings);  // just before they are paid, which is once the event is decided
//     endScreen->SetVisibility(true);
//     endScreen->ShowWinnings(truck.damageController->Total());  // the amounts count up
//     endScreen->OnCheckRacePosition(place);  // from now on a tap reaches screenButton->input
class UIEndScreen final : public Menu {
public:
    using Label = engine::ui::sprite::Label;

    // Set by the template.
    engine::Ref<engine::SceneObject> tap;                  // tells the player that a tap goes on
    engine::Ref<Label> repairs;                            // "50%"
    engine::Ref<Label> cash;                               // the player's cash
    engine::Ref<Label> sponsorAnimated, winningsAnimated;  // the sums that fly to the player's cash
    engine::Ref<UICashCustom> sponsorCash, winningsCash;
    engine::Ref<engine::ui::sprite::Control> screenButton;  // covers the screen
    engine::Ref<UIEndPositions> positions;

    int pos = 0;  // the place in which the player has finished

    static UIEndScreen* Instance() { return instance_.Get(); }  // the newest; nullptr: there is none

    void Expect(const Winnings&);                // these aren't counted as the player's cash until they have flown there
    void ShowWinnings(float damage);             // `damage`: 0 to 1
    void OnCheckRacePosition(int raceposition);  // 1 is the first
    void Finish();                               // shows the final amounts at once
    int SponsorMoney() const { return winnings_.sponsor.Cash(); }
    int WinningsMoney() const { return winnings_.place.Cash(); }

    void OnAwake() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UIEndScreen>&);

protected:
    void OnUpdateLanguage() override;

private:
    void MoveWinnings();
    void MoveSponsor();
    void Fly(Label*, int amount);

    static inline engine::Ref<UIEndScreen> instance_;

    Winnings winnings_;
};

}  // namespace game
