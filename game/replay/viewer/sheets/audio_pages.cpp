// Music, sound effects, and their volumes.
#include "game/replay/assets/replay_ai.h"
#include "game/replay/assets/replay_assets.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/library/cloud.h"
#include "game/replay/music/music_catalog.h"
#include "game/replay/music/sfx_catalog.h"
#include "game/replay/music/sound_clips.h"
#include "game/replay/viewer/editing/commands.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

using enum Sheet::Format;

void SetSubtitle(doc::Button& tile, const std::string& text) { tile.Find<doc::Label>({}, "replay-pick__sub")->Set(text); }

// ---- Music

// Ends the director's songs where the player's song begins, so that two never play at once.
void EndAutomaticSongs(ReplayEdit& edit, float at) {
    std::erase_if(edit.audio, [&](const ReplayAudio& clip) { return clip.automatic && clip.start + MinRegion > at; });
    for (ReplayAudio& clip : edit.audio)
        if (clip.automatic) clip.end = std::min(clip.end, at);
}

// Puts a song into the edit: one of the catalogue, or the player's own.
void PickSong(Desk& desk, Sheet& sheet, const std::string& song, const std::string& media = "") {
    if (!sheet.replacing || !desk.Selected<ReplayAudio>())
        return sheet.AddItem([&](ReplayEdit& edit) {
            EndAutomaticSongs(edit, Desk::SoundStart());
            return Put(edit, ReplayAudio{Desk::SoundStart(), Desk::Playback().end, song, media});
        });
    sheet.EditSelected<ReplayAudio>(
        [&](ReplayAudio& clip) { clip.song = song, clip.media = media, clip.offset = 0, clip.automatic = false; });
    sheet.Inspect();
}

void WireMusic(Desk& desk, Sheet& sheet) {
    const auto openMusic = [&sheet](bool replace) {
        sheet.replacing = replace;
        sheet.OpenSheet("music", Loc("replay_add_music"));
    };
    for (const char* button : {"tool-music", "lane-add-audio", "add-music-btn"})
        desk.OnClick(button, std::bind(openMusic, false));
    desk.OnClick("audio-replace-btn", std::bind(openMusic, true));
    desk.OnClick("tool-replace",
                 [&desk, &sheet, openMusic] { desk.Selected<ReplaySound>() ? sheet.Inspect() : openMusic(true); });

    desk.OnClick("music-import-btn",
                 [&] { ImportMusic(desk, sheet, [&](const std::string& media) { PickSong(desk, sheet, "", media); }); });

    const auto songs = ReplayMusicCatalog::Songs();
    const Sheet::Buttons tiles =
        sheet.BuildGrid(desk.Get("music-list"), "replay-pick--song",
                        {int(songs.size()), 1, [&](int i) { return songs[i].title; },
                         [&desk, &sheet, songs](int i) { PickSong(desk, sheet, songs[i].address); }});
    for (std::size_t i = 0; i < songs.size(); i++) SetSubtitle(*tiles[i], FormatClock(songs[i].duration));

    sheet.WireSlider("audio-volume", Percent, sheet.OfSelected(&ReplayAudio::volume));
    sheet.WireSlider("audio-fade-in", Seconds, sheet.OfSelected(&ReplayAudio::fadeIn));
    sheet.WireSlider("audio-fade-out", Seconds, sheet.OfSelected(&ReplayAudio::fadeOut));
    sheet.WireToggle("audio-fit", sheet.OfSelected(&ReplayAudio::fitToLength));
    sheet.WireToggle("audio-duck", sheet.OfSelected(&ReplayAudio::duck));
    sheet.WireToggle("audio-beat-sync", Sheet::OfEdit(&ReplayEdit::beatSync));
}

// ---- The mix

// The next replay begins with this choice.
void RememberCommentary() { ReplayCommentary::SetMuted(!Desk::Edit().commentaryOn); }

void WireMix(Desk& desk, Sheet& sheet) {
    desk.OnClick("tool-mix", [&sheet] {
        sheet.replacing = false;
        sheet.OpenSheet("mix", Loc("replay_sound_mix"));
    });
    sheet.WireSlider("mix-game-volume", Percent, Sheet::OfEdit(&ReplayEdit::gameVolume));
    sheet.WireToggle("mix-commentary", Sheet::OfEdit(&ReplayEdit::commentaryOn), RememberCommentary);
    sheet.WireToggle("mix-crowd", Sheet::OfEdit(&ReplayEdit::crowdOn));
    doc::Slider& voices = sheet.WireSlider("mix-commentary-volume", Percent, Sheet::OfEdit(&ReplayEdit::commentaryVolume));
    doc::Slider& crowd = sheet.WireSlider("mix-crowd-volume", Percent, Sheet::OfEdit(&ReplayEdit::crowdVolume));
    sheet.OnRefresh([&] { voices.Enable(Desk::Edit().commentaryOn), crowd.Enable(Desk::Edit().crowdOn); });

    desk.OnClick("commentary-btn", [&] {
        const auto toggle = [] { Desk::Edit().commentaryOn ^= true, RememberCommentary(); };
        desk.Editing() ? sheet.Change(toggle) : toggle();
    });
}

// ---- Sound effects

struct SoundRow {
    std::string id;
    float length;
};

constexpr const char* kOwn = "ai";  // the category of sounds that the player has had made from words

// The game's own sounds, then those of the server.
std::vector<SoundRow> SoundsIn(std::string_view category) {
    std::vector<SoundRow> rows;
    if (category == kOwn)
        for (const ReplayAI::ReplayAIAsset& made : ReplayAI::History(ReplayAI::Kind::Sound))
            rows.push_back({"ai:" + made.eventId, made.duration});
    for (const ReplaySfxCatalog::Sound& sound : ReplaySfxCatalog::Sounds())
        if (sound.category == category) rows.push_back({sound.id, sound.length});
    for (const ReplayAssets::Asset& asset : ReplayAssets::Loaded())
        if (asset.kind == "sound" && AreSame(asset.category, category)) rows.push_back({asset.MediaId(), asset.length});
    return rows;
}

std::vector<std::string> SoundCategories() {
    std::vector<std::string> all(std::begin(ReplaySfxCatalog::Categories), std::end(ReplaySfxCatalog::Categories));
    std::erase_if(all, [](const std::string& category) { return SoundsIn(category).empty(); });
    for (const ReplayAssets::Asset& asset : ReplayAssets::Loaded())
        if (asset.kind == "sound" &&
            std::ranges::none_of(all, [&](const std::string& known) { return AreSame(known, asset.category); }))
            all.push_back(asset.category);
    if (!SoundsIn(kOwn).empty()) all.push_back(kOwn);
    return all;
}

// Makes the lists of sounds. They are made anew when the server's sounds arrive, and when the player has had others made.
void BuildSoundLists(Desk& desk, Sheet& sheet) {
    const auto categories = std::make_shared<const std::vector<std::string>>(SoundCategories());
    const auto lists = std::make_shared<std::vector<doc::Element*>>();
    doc::Element &tabs = desk.Get("sound-tabs"), &all = desk.Get("sound-list");
    tabs.Clear(), all.Clear();
    const int count = int(categories->size());
    const auto chips = std::make_shared<Sheet::Buttons>();
    const auto show = [lists, chips](int tab) {
        Sheet::Activate(*chips, tab);
        for (int i = 0; doc::Element * list : *lists) list->Class("hidden", i++ != tab);
    };
    *chips = sheet.BuildChips(
        tabs,
        {count, std::clamp(count, 1, 4),
         [&](int i) { return (*categories)[i] == kOwn ? Loc("replay_my_ai") : CategoryName((*categories)[i]); }, show});
    for (const std::string& category : *categories) {
        const std::vector<SoundRow> rows = SoundsIn(category);
        doc::Element& list = *lists->emplace_back(all.AddNew().get());
        const Sheet::Buttons tiles = sheet.BuildGrid(list, "replay-pick--song",
                                                     {int(rows.size()), 1, [&](int i) { return SoundName(rows[i].id); },
                                                      [&desk, &sheet, rows](int i) { PickSound(desk, sheet, rows[i].id); }});
        for (std::size_t i = 0; i < rows.size(); i++) {
            tiles[i]->Class("replay-pick--sound");
            tiles[i]->Class("is-voice", SoundClips::IsVoiceSound(rows[i].id));
            if (rows[i].length > 0) SetSubtitle(*tiles[i], Sheet::Formatted(rows[i].length, Seconds));
        }
    }
    show(std::max(0, IndexIn(*categories, "Commentator")));
}

void WireSounds(Desk& desk, Sheet& sheet) {
    const auto complete = std::make_shared<bool>(ReplayAssets::IsLoaded());
    const auto synced = std::make_shared<bool>();
    const auto showOwn = [&desk, &sheet, own = std::make_shared<std::size_t>(SoundsIn(kOwn).size())] {
        if (const std::size_t now = SoundsIn(kOwn).size(); std::exchange(*own, now) != now) BuildSoundLists(desk, sheet);
    };
    for (const char* button : {"tool-sound", "lane-add-sfx"})
        desk.OnClick(button, [&desk, &sheet, complete, synced, showOwn] {
            showOwn();
            // also lists sounds that the player had made on other machines
            if (ReplayLibrary::CanShare() && !std::exchange(*synced, true))
                sheet.Await<void>(ReplayAI::SyncHistory(desk.life), [synced, showOwn](const Response<>& done) {
                    *synced = done.Success();
                    showOwn();
                });
            sheet.replacing = false;
            sheet.OpenSheet("sounds", Loc("replay_add_sound"));
            if (!*complete)
                sheet.Await<void>(ReplayAssets::Catalog(), [&desk, &sheet, complete](const Response<>& loaded) {
                    if (loaded.Success() && !std::exchange(*complete, true)) BuildSoundLists(desk, sheet);
                });
        });
    sheet.WireSlider("sound-volume", Percent, sheet.OfSelected(&ReplaySound::volume));
    sheet.OnRefresh([&] { desk.Get("page-sounds").Class("is-replacing", sheet.replacing); });
    BuildSoundLists(desk, sheet);
}

}  // namespace

void PickSound(Desk& desk, Sheet& sheet, const std::string& id) {
    if (sheet.replacing && desk.Selected<ReplaySound>()) {
        sheet.EditSelected<ReplaySound>(
            [&](ReplaySound& sound) { sound.sound = id, sound.automatic = false, sound.pitch = 1; });
        sheet.Inspect();
    } else {
        sheet.Change([&] { desk.Select(Append(Desk::Edit(), ReplaySound{Desk::SoundStart(), id})); });
    }
    desk.Preview(desk.Selected<ReplaySound>()->time);
}

void WireAudioPages(Desk& desk, Sheet& sheet) {
    WireMusic(desk, sheet);
    WireMix(desk, sheet);
    WireSounds(desk, sheet);
}

}  // namespace game::ReplayEditing
