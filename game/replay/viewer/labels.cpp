#include "game/replay/viewer/labels.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "engine/types/member.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/small_letters.h"
#include "game/framework/util/words.h"
#include "game/replay/assets/replay_ai.h"
#include "game/replay/assets/replay_assets.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/music/music_catalog.h"
#include "game/replay/music/sfx_catalog.h"
#include "game/replay/overlay/pictures.h"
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
    const auto members = enumeration.Members();  // an edit's numbers have no gaps, so they are indexes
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

std::string KindName(const ReplayOverlay& overlay) {
    return overlays::IsSticker(overlay.media) ? Loc("replay_add_sticker") : NameOf("replay_add_", overlay.kind);
}

static std::string PictureName(const ReplayOverlay& overlay) {
    const std::string own = ImportedMedia::MediaName(overlay.media);
    return own.empty() ? KindName(overlay) : EscapeRichText(own);
}

std::string OverlayLabel(const ReplayOverlay& overlay, const ReplayMeta& meta) {
    switch (overlay.kind) {
        case ReplayOverlayKind::Text: return overlay.text.empty() ? Loc("replay_add_text") : EscapeRichText(overlay.text);
        case ReplayOverlayKind::Stat: return overlays::StatText(meta, overlay.stat);
        case ReplayOverlayKind::Live: return Loc("replay_live_" + Snake(overlay.stat));
        case ReplayOverlayKind::Board: return Loc("replay_board_" + Snake(overlay.stat));
        case ReplayOverlayKind::Camera: return Loc("replay_view_" + overlay.templateName);
        case ReplayOverlayKind::Image: return PictureName(overlay);
        default: return KindName(overlay);
    }
}

std::string AudioName(const ReplayAudio& clip) {
    if (const std::string own = ImportedMedia::MediaName(clip.media); !own.empty()) return EscapeRichText(own);
    const auto* const song = ReplayMusicCatalog::Find(clip.song);
    return song && !song->title.empty() ? song->title : Loc("replay_add_music");
}

std::string SoundName(std::string_view sound) {
    if (const auto* const asset = ReplayAssets::Find(sound)) return EscapeRichText(asset->DisplayName());
    if (const auto made = ReplayAI::Find(sound); made && !made->prompt.empty()) return EscapeRichText(made->prompt);
    if (!ReplayCommentary::VoiceKey(sound).empty()) return CategoryName("Commentator");
    const auto* const known = ReplaySfxCatalog::Find(sound);
    return Loc(known ? known->nameKey : "replay_add_sound");
}

std::string CreditsOf(const ReplayEdit& edit) {
    const std::string names = fmt::to_string(fmt::join(ReplayAssets::Credits(edit), " · "));
    return names.empty() ? ""
                         : Language::GetTranslation(LanguageKey("replay_credits", "With {0}").With(EscapeRichText(names)));
}

bool AreSame(std::string_view category, std::string_view other) { return InSmallLetters(category) == InSmallLetters(other); }

std::string CategoryName(std::string_view category) {
    for (const std::string_view known : ReplaySfxCatalog::Categories)
        if (AreSame(known, category)) return Loc(ReplaySfxCatalog::CategoryKey(known));
    return Loc("replay_asset_cat_" + InSmallLetters(category));
}

}  // namespace game::ReplayEditing
