#include "game/screens/roam/trick_panel.h"

#include <algorithm>

#include "game/driving/hud/trick_names.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"

using namespace engine;

namespace game {

using Panel = FreeroamTrickPanel;

Panel::FreeroamTrickPanel(doc::Element& panel) : panel_(panel) {}

void Panel::Show(TruckRoot* truck) {
    if (truck_.Get() != truck) Bind(truck);
    panel_.Class("hidden", !truck);
    if (!truck) return;
    const TrickMachine& tricks = *truck->trickController;
    WriteText(panel_, "trick-total", FormatNumber(tricks.total, "N0"));
    WriteText(panel_, "trick-combo", tricks.score < 1 ? "" : "+" + FormatNumber(tricks.score, "N0"));
    WriteText(panel_, "trick-mult",
              tricks.score < 1 || tricks.multiplier < 2 ? "" : "x" + std::to_string(tricks.multiplier));
}

void Panel::Bind(TruckRoot* truck) {
    Clear();
    truck_ = truck;
    phase_.End(), scoring_.End(), stuck_.End(), cancelled_.End();
    if (!truck) return;
    TrickMachine& tricks = *truck->trickController;
    phase_ = tricks.onChangedPhase.Add([this](TruckRoot&, Trick& trick, TrickPhase, TrickPhase to, bool) {
        if (to == TrickPhase::Activated) Add(trick);
    });
    scoring_ = tricks.onTricking.Add([this](TruckRoot&, Trick& trick, float) { ShowStat(trick); });
    stuck_ = tricks.onStuck.Add([this](int, int) { Clear(); });
    cancelled_ = tricks.onCancel.Add([this] { Clear(); });
}

void Panel::Clear() {
    panel_.Find("trick-feed")->Clear();
    stats_.clear();
}

void Panel::Add(const Trick& trick) {
    constexpr std::size_t kMost = 6;
    if (stats_.contains(&trick)) return;
    doc::Element& feed = *panel_.Find("trick-feed");
    const auto row = feed.AddNew();
    row->Class("trick-row");
    row->AddNew<doc::Label>()->Set(Language::GetTranslation(NameOf(trick)));
    const auto stat = row->AddNew<doc::Label>();
    stat->Class("trick-row-stat");
    stats_[&trick] = stat;
    if (feed.Children().size() <= kMost) return;
    const doc::Ptr<doc::Element> oldest = feed.Children().front();
    std::erase_if(stats_, [&](const auto& listed) { return listed.second->Parent() == oldest.get(); });
    oldest->Remove();
}

void Panel::ShowStat(const Trick& trick) {
    if (const auto listed = stats_.find(&trick); listed != stats_.end())
        listed->second->Set(trick.stat + " " + std::string(trick.Unit()));
}

}  // namespace game
