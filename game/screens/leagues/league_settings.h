#pragma once

#include "engine/ui/doc/fields.h"
#include "game/online/levels/leagues/level_group.h"
#include "game/screens/levels/level_views.h"

namespace game {

// The settings of a league besides its events: its name, tags and seasons, and who can see it. It tells when a change takes
// effect, and which questions to ask before. A season that is running in a public league can't be changed.
class LeagueSettings {
public:
    LeagueSettings(doc::Ptr<doc::Element> root, std::shared_ptr<LevelGroup>, std::function<void()> changed);

    struct Promise {
        bool holds = false;         // true: changes wait until the season ends
        bool turnsPrivate = false;  // the league becomes private when the season ends
    };
    void Show(Promise);  // shows the league's settings
    void Take();         // writes the settings into the league
    std::string Name() const;
    std::optional<LanguageKey> Question() const;  // what to ask the player before saving; nothing: no question is needed
    bool NeedsLogo() const;                       // true for a public league without a logo
    void ExpectLogo() { expectsLogo_ = true, ShowNote(); }  // call it when the logo's upload has begun

    static LanguageKey LogoRequired() {
        return {"league_logo_required", "Add a logo before publishing — every public league needs its emblem."};
    }

private:
    void ShowNote();
    bool IsPublic() const { return root_->Find<doc::Toggle>("publish-toggle")->Value(); }
    int Days() const;  // length of a season; 0: standings are never reset

    doc::Ptr<doc::Element> root_;
    std::shared_ptr<LevelGroup> league_;
    bool wasPublic_ = false, expectsLogo_ = false;
    Promise promise_;
    std::string knownDescription_;  // the description as the field shows it, which can be shorter than in an older league
};

}  // namespace game
