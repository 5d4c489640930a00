#include "game/replay/director/automatic_edit.h"

#include "game/replay/director/commentary/commentary.h"
#include "game/replay/director/director.h"
#include "game/replay/music/music_catalog.h"

namespace game::directing {

void MakeEdit(FilmSet& set, ReplayEdit& edit, float start, float end) {
    const std::string& id = set.footage.Meta().id;
    if (edit.IsBlank()) edit.commentaryOn = !ReplayCommentary::Muted();
    if (const auto songs = ReplayMusicCatalog::Songs(); edit.audio.empty() && !songs.empty())
        edit.audio.push_back({.start = start,
                              .end = end,
                              .song = songs[ReplayLevelManifest::Hash(id) % songs.size()].address,
                              .automatic = true});
    set.lens.aspect = RatioOf(edit.aspect);  // the shape of the edit, not of the window in which it is directed
    VoiceMemory voices;
    voices.recent = ReplayCommentary::RecentVoices(id);
    Direct(set, voices, edit, start, end);
    if (edit.commentaryOn) ReplayCommentary::RememberVoices(id, voices.heard);
}

}  // namespace game::directing
