#pragma once

#include <map>

#include "engine/core/event.h"
#include "engine/core/object.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

class Trick;
class TruckRoot;

// Shows what the player's tricks earn during an event: the total, the present combo, and its tricks.
class FreeroamTrickPanel {
public:
    explicit FreeroamTrickPanel(doc::Element& panel);  // the panel contains all parts, and must outlive this object

    void Show(TruckRoot*);  // nullptr hides the panel

private:
    void Bind(TruckRoot*);
    void Clear();
    void Add(const Trick&);
    void ShowStat(const Trick&);

    doc::Element& panel_;
    engine::Ref<TruckRoot> truck_;
    engine::Subscription phase_, scoring_, stuck_, cancelled_;
    std::map<const Trick*, doc::Ptr<doc::Label>> stats_;  // labels of the tricks that are listed
};

}  // namespace game
