#include "game/replay/viewer/labels.h"

#include <fmt/format.h>

#include "engine/types/member.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/words.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/music/music_catalog.h"
#include "game/replay/music/sfx_catalog.h"
#include "game/replay/overlay/stat_texts.h"

using namespace engine;

namespace game::ReplayEditing {

std::string Loc(std::string_view key) { return Language::GetTranslation(LanguageKey::FromData(key)); }

std::string Snake(std::string_view name) {
    std::string snake;
    for (char letter : name) {
        const bool upper = letter >= 'A' && letter <= 'Z';
        if (upper && !snake.empty()) snake += '_';
        snake += upper ? char(letter - 'A' + 'a') : letter;
    }
    return snake;
}

std::string MemberName(const TypeRecord& enumeration, int value) {
    const auto members = enumeration.Members();  // those of an edit are numbered without gaps
    return std::size_t(value) < members.size() ? std::string(members[value].Name()) : "";
}

std::string FormatTime(float seconds) { return overlays::TenthsText(std::max(0, TruncateToInt(seconds * 10))); }

std::string FormatClock(float seconds) { return ReplayLibrary::FormatDuration(std::nearbyint(seconds)); }

std::string SpeedText(float speed) { return fmt::format("{:g}x", std::round(speed * 100) / 100.0); }

std::string_view ModeSlug(ReplayCameraMode mode) {
    static constexpr std::string_view kSlugs[] = {"chase", "orbit", "free", "tv", "auto", "path"};
    return std::size_t(mode) < std::size(kSlugs) ? kSlugs[std::size_t(mode)] : "auto";
}

std::string ModeLabel(ReplayCameraMode mode) { return Loc(fmt::format("replay_cam_{}", ModeSlug(mode))); }

std::string ShotName(ReplayShot shot) {
    if (shot == ReplayShot::None) return Loc("replay_repeat_original");
    std::string slug = SlugOf(shot);
    std::erase(slug, '_');
    return Loc("replay_shot_" + slug);
}

std::string RegionLabel(const ReplayCameraRegion& region) {
    return region.shot == ReplayShot::None ? ModeLabel(region.mode) : ShotName(region.shot);
}

std::string OverlayLabel(const ReplayOverlay& overlay, const ReplayMeta& meta) {
    switch (overlay.kind) {
        case ReplayOverlayKind::Text: return overlay.text.empty() ? Loc("replay_add_text") : EscapeRichText(overlay.text);
        case ReplayOverlayKind::Stat: return overlays::StatText(meta, overlay.stat);
        case ReplayOverlayKind::Live: return Loc("replay_live_" + Snake(overlay.stat));
        case ReplayOverlayKind::Board: return Loc("replay_board_" + Snake(overlay.stat));
        case ReplayOverlayKind::Camera: return Loc("replay_view_" + overlay.templateName);
        default: return NameOf("replay_add_", overlay.kind);
    }
}

std::string AudioName(const ReplayAudio& clip) {
    const auto* const song = ReplayMusicCatalog::Find(clip.song);
    return song && !song->title.empty() ? song->title : Loc("replay_add_music");
}

std::string SoundName(std::string_view sound) {
    const auto* const known = ReplaySfxCatalog::Find(sound);
    return Loc(known ? known->nameKey : "replay_add_sound");
}

}  // namespace game::ReplayEditing
