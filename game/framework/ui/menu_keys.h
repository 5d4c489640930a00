#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/input/key.h"
#include "game/framework/ui/uxml_controller.h"

// What the screens of the front end have in common: up and down go through the buttons, left and right turn the page.
namespace game {

doc::PanelSettings& FrontEndPanel(int sortingOrder);  // at least 1422 units wide and 800 high, on any screen

// Reads arrows, WASD, Tab, and the cross and left stick of a pad. Ask once a frame. These keys also drive, so a menu that has
// just opened takes no direction until all have been let go once.
class MenuKeys {
public:
    struct Step {
        int right = 0, down = 0;  // -1, 0 or 1; never both
        bool operator==(const Step&) const = default;
    };

    Step Read();                        // a held key steps immediately, and after a moment again and again
    void Ignore() { ignores_ = true; }  // for a menu that is shown again: waits once more until all have been let go

private:
    bool RepeatsNow(bool isNew);

    Step held_;
    double untilStep_ = 0;  // seconds
    bool ignores_ = true, hadFocus_ = true;
};

bool ScreenIsFree();  // no dialog lies over it, and no switch of modes is under way
int Swipe();          // a finger or the mouse left the screen in this frame after a stroke to the left: 1; to the right: -1

void ShowKeyHints(doc::Element& root);  // each frame: the root has the class "pad" while the player uses one
// Moves the focus by so many places, in the order of the document, and from the end to the start. While a list is open, the
// list takes the step. With 0, an element gets the focus only if none has it.
void StepFocus(doc::Element& root, int places);
void FocusFollowsMouse(doc::Element& root);  // moves the focus to the button under the mouse, so that only one is lit

// For a board that comes up by itself while a driver still presses keys. Nothing has the focus, least of all the way out, until
// there is a way on, which gets it.
class BoardKeys {
public:
    static constexpr double kResultsWait = 10;  // seconds

    // The board comes up. Players without a way on, such as guests who wait for the host, can step to the other buttons after
    // so many seconds.
    void Begin(std::string_view wayOn, double waits);
    void Update(doc::Element& root);  // call it in each frame

private:
    MenuKeys keys_;
    std::string_view wayOn_;
    double free_ = 0;  // unscaled time
};

// Buttons that lie over a running game have no focus, but keys of their own. The first one counts that can be used now.
struct ButtonKey {
    std::string_view button;
    engine::Key key, pad;
};
void PressByKeys(doc::Element& root, std::span<const ButtonKey>);  // call it each frame

// These find elements by name, and throw if the document has none.
void ShowElement(doc::Element& root, std::string_view name, bool shown);
void WriteText(doc::Element& root, std::string_view name, std::string_view text);

std::string NumberText(int);     // "165,000", as the player's language writes it
std::string CashText(int cash);  // "$165,000"

}  // namespace game
