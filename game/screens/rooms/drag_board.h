#pragma once

#include <functional>
#include <string>
#include <vector>

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// What all see of a drag race of several: the heats of a round between two races, a line of text while one is driven, and who
// has come where at its end.
class DragBoard final : public UXMLController {
public:
    struct Heat {
        std::string places;  // that it is about
        struct Side {
            std::string name, time;
            bool hasWon = false, isOwn = false;
            std::string badge = {};  // what went wrong, under his time

            bool operator==(const Side&) const = default;
        } sides[2];
        bool isNext = false;

        bool operator==(const Heat&) const = default;
    };
    struct Placing {
        std::string name, time;
        int prize = 0;
        bool isOwn = false;

        bool operator==(const Placing&) const = default;
    };
    struct View {
        std::string title, note;
        std::vector<Heat> heats = {};        // none: the race is to be seen
        std::vector<Placing> placings = {};  // at the end
        std::string button = {};             // empty: there is none
        int earned = 0;

        bool operator==(const View&) const = default;
    };

    std::function<void()> onButton, onLeave;  // the second is offered at the end only

    void Show(View);
    void OnUpdate() override;
    static void Describe(engine::Type<DragBoard>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &FrontEndPanel(90); }
    bool WireUI(doc::Element& root) override;
    void Fill();

    MenuKeys keys_;
    View view_;
    bool changed_ = true;
};

}  // namespace game
