#pragma once

#include "engine/ui/doc/fields.h"
#include "game/online/levels/leagues/level_group.h"
#include "game/screens/levels/level_views.h"

namespace game {

// What a league's owner sets besides its events: its name, tags and seasons, and who sees it. It says when a change goes live,
// and what to ask before: the season that runs in a public league stays as it was promised.
class LeagueSettings {
public:
    LeagueSettings(doc::Ptr<doc::Element> root, std::shared_ptr<LevelGroup>, std::function<void()> changed);

    struct Promise {
        bool holds = false;         // changes wait until the season ends
        bool turnsPrivate = false;  // the league, by then
    };
    void Show(Promise);  // from the league
    void Take();         // into the league
    std::string Name() const;
    std::optional<LanguageKey> Question() const;            // nothing: it can be saved at once
    bool NeedsLogo() const;                                 // every public league does
    void ExpectLogo() { expectsLogo_ = true, ShowNote(); }  // its upload has begun

    static LanguageKey LogoRequired() {
        return {"league_logo_required", "Add a logo before publishing — every public league needs its emblem."};
    }

private:
    void ShowNote();
    bool IsPublic() const { return root_->Find<doc::Toggle>("publish-toggle")->Value(); }
    int Days() const;  // of a season; 0: the standings stay

    doc::Ptr<doc::Element> root_;
    std::shared_ptr<LevelGroup> league_;
    bool wasPublic_ = false, expectsLogo_ = false;
    Promise promise_;
    std::string knownDescription_;  // as its field has it, which may be shorter than an older league's
};

}  // namespace game
