#pragma once

#include <deque>

#include "game/online/levels/leagues/level_group.h"
#include "game/screens/leagues/league_logo.h"

namespace game {

// A league at a glance: its levels' pictures, name, events, how far the player is, when it ends and what the first wins.
class LevelGroupCardView {
public:
    enum class Kind { ToPlay, ToEdit, Completed };

    LevelGroupCardView(doc::Element& list, std::shared_ptr<LevelGroup>, Kind);
    ~LevelGroupCardView();

    doc::Button& Element() const { return *button_; }
    std::string Id() const { return league_->Id(); }
    void RefreshTimer();

private:
    std::shared_ptr<LevelGroup> league_;
    Kind kind_;
    doc::Ptr<doc::Button> button_;
    doc::Ptr<doc::Label> timer_;
    std::deque<ShownPicture> pictures_;
    std::unique_ptr<ShownLogo> logo_;
};

std::string NameOf(const LevelGroup&);
void AddCollage(doc::Element& parent, const std::vector<std::shared_ptr<PublishedLevel>>& levels,
                std::deque<ShownPicture>&);  // shows the first four levels

}  // namespace game
