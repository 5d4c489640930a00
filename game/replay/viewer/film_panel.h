#pragma once

#include "engine/core/cancel.h"
#include "engine/core/path.h"
#include "game/framework/core/response.h"
#include "game/replay/effects/owned_texture.h"
#include "game/replay/viewer/desk.h"

namespace game::ReplayEditing {

class Sheet;

// Makes films of what plays: what goes into one is chosen, it is played through, and then it lies in the player's album. An
// unchanged replay is not filmed twice.
class FilmPanel final : public std::enable_shared_from_this<FilmPanel> {
public:
    FilmPanel(Desk&, Sheet&, engine::Cancel life);
    ~FilmPanel();

    // Films at once, into one file, without asking what goes into it. `closed` is called when the player has seen enough.
    void PostVideo(std::function<void()> closed);

    bool Filming() const { return end_.has_value(); }
    bool TakeBack();  // cancels a film under way, or closes the panel. False: there was neither
    void Leave();     // call it when the player leaves the replay

private:
    struct Film {
        std::string key;             // identifies the replay and its edit
        engine::Path video, layers;  // without `layers`, everything is in one file
        std::string credits;         // of its songs
        std::string title;           // the name under which players get it

        engine::Path Archive() const { return layers.string() + ".zip"; }
    };

    void ShowPanel(bool);
    void OpenExportSetup();
    engine::Task<> ExportAsync(bool clip = false);  // `clip`: only the best 30 seconds
    void SetExportProgress(float);
    void KeepStill();
    void ShowFilm();
    void CloseExport();
    engine::Task<> ShareVideoAsync();
    engine::Task<> SaveVideoToGallery();
    static void DeleteStaleVideos();

    Desk& desk_;
    Sheet& sheet_;
    const engine::Cancel life_;
    doc::Element &panel_, &gallery_;
    std::function<void()> closed_;  // if set, it starts to film at once, and calls this at the end

    std::optional<engine::CancelSource> end_;  // ends the film that is being made
    OwnedTexture target_{"ReplayExport"};      // also shown while it is filmed
    OwnedTexture still_{"ReplayExportStill"};  // from the middle of the film, which may end in black
    std::optional<Film> film_;                 // the film that was made last
    bool shown_ = false;
    int shownPercent_ = -1;
};

}  // namespace game::ReplayEditing
