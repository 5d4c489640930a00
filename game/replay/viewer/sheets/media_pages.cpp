// Pictures and songs of the player's own, and logos.
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/file_picker.h"
#include "game/framework/util/words.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/effects/compositor.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/overlay/overlay_layer.h"
#include "game/replay/overlay/pictures.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

const std::vector<std::string> kPictures{"png", "jpg", "jpeg", "webp", "gif"},
    kMusic{"ogg", "mp3", "wav", "flac", "aif", "aiff", "m4a", "aac", "opus", "wma", "mp4", "mov", "mkv", "webm", "avi"};

Task<Response<Path>> Pick(std::string title, std::vector<std::string> extensions) {
    co_return co_await PickFile(std::move(title), std::move(extensions),
                                {"replay_picker_failed", "Couldn't open the file picker."});
}

void Take(const Response<std::string>& media, const Imported& imported) {
    if (media.Success()) return imported(media.Value());
    DialogUtil::ShowReportableError({"replay_import_failed", "Couldn't import that file."}, media.Typeless(),
                                    "ReplayLibrary.Import");
}

doc::Element& ArtOf(doc::Element& tile) { return *tile.Find({}, "replay-pick__art"); }

}  // namespace

// ---- Files of the player

void ImportPicture(Sheet& sheet, Imported imported) {
    sheet.Await<Path>(Pick(Loc("replay_add_image"), kPictures), [&sheet, imported](const Response<Path>& file) {
        if (!file.Value().empty())
            sheet.Await<std::string>(ImportedMedia::ImportImageAsync(file.Value()),
                                     [imported](const auto& media) { Take(media, imported); });
    });
}

void ImportMusic(Desk& desk, Sheet& sheet, Imported imported) {
    sheet.Await<Path>(Pick(Loc("replay_add_music"), kMusic), [&desk, &sheet, imported](const Response<Path>& file) {
        if (file.Value().empty()) return;
        const auto end = std::make_shared<CancelSource>(std::initializer_list<Cancel>{desk.life});
        doc::Element& panel = desk.Get("sheet");
        panel.Class("has-progress");
        const auto progress = [&bar = desk.Get<doc::ProgressBar>("import-progress"), life = desk.life](float done) {
            if (!life.Requested()) bar.SetQuietly(100 * Clamp01(done));
        };
        const auto stop = std::make_shared<Subscription>(
            desk.Get<doc::Button>("import-cancel-btn").clicked.Add([end] { end->Request(); }));
        sheet.Await<std::string>(ImportedMedia::ImportAudioAsync(file.Value(), progress, end->Token()),
                                 [&panel, end, stop, imported](const auto& media) {
                                     panel.Class("has-progress", false);
                                     if (!end->Token().Requested()) Take(media, imported);
                                 });
    });
}

// ---- Logos

namespace {

constexpr const char* kAnother = "upload";  // the tile that adds a picture to the player's own

std::string LogoName(const std::string& id) {
    if (id.empty()) return Loc("replay_inherit");
    if (id == kAnother) return Loc("replay_logo_import");
    if (!overlays::IsMediaLogo(id)) return Loc("replay_logo_" + id);
    const std::string own = ImportedMedia::MediaName(id);
    return own.empty() ? Loc("replay_add_logo") : EscapeRichText(own);
}

// The league's own logo, which was loaded for the replay's graphics.
Texture* LeagueLogo() {
    const ReplayCompositor* const compositor = Desk::Camera().Compositor();
    const ReplayOverlayLayer* const layer = compositor ? compositor->OverlayLayer() : nullptr;
    return layer ? layer->LogoFor("league") : nullptr;
}

}  // namespace

void ShowLogo(Sheet& sheet, doc::Element& art, const std::string& id) {
    if (overlays::IsOneOf(overlays::BuiltInLogos, id)) art.Inline().BackgroundImage(doc::Picture(overlays::BuiltInLogo(id)));
    else if (id != kAnother && overlays::IsMediaLogo(id))
        sheet.ShowArt(art, id, [id] { return ImportedMedia::LoadThumb(id); });
    else if (Texture* const league = id == "league" ? LeagueLogo() : nullptr)
        art.Inline().BackgroundImage(doc::Picture(league));
    else art.Inline().BackgroundImage(doc::Unset);
}

namespace {

// The logo of the branding. Without one, the league's, or else the first that comes with the game.
std::string BrandLogo() {
    const std::string& own = Desk::Edit().branding.logo;
    if (!own.empty()) return own;
    return Desk::Player().Recording().meta.leagueLogoUrl.empty() ? std::string(overlays::BuiltInLogos[0]) : "league";
}

// The director's graphics show the league's logo, until the player chooses another for the whole replay.
void FollowBranding(ReplayEdit& edit) {
    for (ReplayOverlay& overlay : edit.overlays)
        if (overlay.automatic && overlay.logo == "league") overlay.logo.clear();
}

void OpenLogos(Desk& desk, Sheet& sheet, bool inherits, const Sheet::Place<std::string>& place) {
    doc::Element& grid = desk.Get("logo-grid");
    grid.Clear();
    const std::string current = !inherits ? BrandLogo() : place() ? *place() : "";
    // Sets the logo, and goes back to the page that asked for it.
    const auto choose = [&sheet, inherits, place](const std::string& id) {
        if (place())
            sheet.Change([&] {
                *place() = id;
                if (!inherits) FollowBranding(Desk::Edit());
            });
        inherits ? sheet.Inspect() : sheet.OpenSheet("look", Loc("replay_look"));
    };
    const auto pick = [&sheet, choose](const std::string& id) {
        if (id != kAnother) return choose(id);
        ImportPicture(sheet, [&sheet, choose](const std::string& media) { sheet.IsOpen("logo") ? choose(media) : void(); });
    };
    const auto section = [&](const char* title, const std::vector<std::string>& ids) {
        grid.AddNew<doc::Label>(Loc(title))->Class("replay-section");
        const auto tiles = sheet.BuildGrid(
            grid, "replay-pick--logo",
            {int(ids.size()), 3, [&](int i) { return LogoName(ids[i]); }, [pick, ids](int i) { pick(ids[i]); }});
        for (std::size_t i = 0; i < tiles.size(); i++) {
            ShowLogo(sheet, ArtOf(*tiles[i]), ids[i]);
            tiles[i]->Class("is-active", ids[i] == current);
            if (ids[i].empty() || ids[i] == "none" || ids[i] == kAnother)  // they have no picture, but a sign
                tiles[i]->Class("replay-pick--logo-" + (ids[i].empty() ? "inherit" : ids[i]));
        }
    };
    std::vector<std::string> own(std::begin(overlays::LogoChoices), std::end(overlays::LogoChoices));
    if (Desk::Player().Recording().meta.leagueLogoUrl.empty()) std::erase(own, "league");
    if (inherits) own.insert(own.begin(), "");
    section("replay_logo_builtin", own);
    std::vector<std::string> pictures = ImportedMedia::ImageMedia();
    pictures.insert(pictures.begin(), kAnother);
    section("replay_logo_yours", pictures);
    sheet.OpenSheet("logo", Loc("replay_add_logo"));
}

}  // namespace

void WireLogoPick(Desk& desk, Sheet& sheet, std::string_view name, bool inherits, Sheet::Place<std::string> place) {
    doc::Button& button = desk.Get<doc::Button>(name);
    desk.OnClick(button, [&desk, &sheet, inherits, place] { OpenLogos(desk, sheet, inherits, place); });
    sheet.OnRefresh([&sheet, &button, inherits, place] {
        if (!place()) return;
        const std::string shown = place()->empty() ? BrandLogo() : *place();
        ShowLogo(sheet, *button.Find({}, "replay-logo-pick__art"), shown);
        button.Find<doc::Label>({}, "replay-logo-pick__name")->Set(LogoName(inherits ? *place() : shown));
    });
}

}  // namespace game::ReplayEditing
