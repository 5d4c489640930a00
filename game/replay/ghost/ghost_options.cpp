#include "game/replay/ghost/ghost_options.h"

#include <cctype>

#include "game/framework/localization/language.h"
#include "game/levels/objects/data_component.h"
#include "game/online/levels/published_level.h"
#include "game/replay/ghost/replay_ghost.h"
#include "game/replay/ghost/rivals.h"

namespace game {

std::string GhostModeOptions::BoardMode(std::string tag) {
    if (tag == "DRAGRACE") return "Drag";
    for (char& letter : tag) letter = char((&letter == tag.data() ? toupper : tolower)(uint8_t(letter)));
    return tag;
}

void GhostModeOptions::OnAwake() { ghost = ReplayGhost::Wanted(); }

void GhostModeOptions::Show(const PublishedLevel& level, const std::string& gamemodeTag) {
    search_ = FindRival(level.ContentObjectID(), BoardMode(gamemodeTag));
}

Task<> GhostModeOptions::FindRival(std::string level, std::string mode) {
    Render(false, Language::GetTranslation(LanguageKey("ghost_checking", "Ghost: checking leaderboard...")));
    const Rivals::Course course{.league = {}, .level = std::move(level), .mode = std::move(mode)};
    const auto found = co_await Rivals::FindRivalAsync(course);
    const auto& rival = found.Value();
    Render(bool(rival), Language::GetTranslation(
                            !found.Success() ? LanguageKey("ghost_unavailable", "Ghost unavailable")
                            : !rival         ? LanguageKey("ghost_none", "Ghost: no top replay yet")
                                     : LanguageKey("ghost_rival", "Ghost: {0} ({1})").With(rival->name, rival->score)));
}

void GhostModeOptions::Render(bool available, std::string rival) {
    this->available = available, this->rival = std::move(rival);
    SetEnabled(false), SetEnabled(true);  // rebuilds the rows
    if (onRendered) onRendered();
}

void GhostModeOptions::ApplyPropertyChanges() {
    if (available && ChangeReason() == ApplyChangeReason::Inspector) ReplayGhost::SetWanted(ghost);
}

void GhostModeOptions::CreateControlsUI(SceneObject& parent) {
    if (available) ToggleProperty(*this, "ghost_mode", "m_ghost", parent);
    StringLabelProperty(*this, rival, "m_rival", parent);
}

void GhostModeOptions::Describe(Type<GhostModeOptions>& t) {
    t.Name("GhostModeOptions").Base<ModeOptions>();
    t.Field("m_ghost", &GhostModeOptions::ghost);
    t.Field("m_rival", &GhostModeOptions::rival);
}

}  // namespace game
