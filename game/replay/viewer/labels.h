#pragma once

#include <string>
#include <string_view>

#include "engine/types/record.h"
#include "game/replay/edit/replay_meta.h"

// What the viewer calls things. Most keys are a prefix and a name in snake case; the texts stand in the language tables.
namespace game::ReplayEditing {

std::string Loc(std::string_view key);
std::string Snake(std::string_view name);  // "StingerLogo" gives "stinger_logo"

std::string MemberName(const engine::TypeRecord& enumeration, int value);
template <class E> std::string SlugOf(E value) { return Snake(MemberName(engine::RecordOf<E>(), int(value))); }
template <class E> std::string NameOf(std::string_view prefix, E value) { return Loc(std::string(prefix) + SlugOf(value)); }

std::string FormatTime(float seconds);   // "1:15.3"
std::string FormatClock(float seconds);  // "1:15"
std::string SpeedText(float speed);      // "0.25x"
inline std::string_view SpeedSlug(float speed) { return speed < 1 ? "slow" : "fast"; }

std::string_view ModeSlug(ReplayCameraMode);
std::string ModeLabel(ReplayCameraMode);
std::string ShotName(ReplayShot);
std::string RegionLabel(const ReplayCameraRegion&);
std::string KindName(const ReplayOverlay&);
std::string OverlayLabel(const ReplayOverlay&, const ReplayMeta&);
std::string AudioName(const ReplayAudio&);
std::string SoundName(std::string_view sound);
std::string CreditsOf(const ReplayEdit&);                         // empty: nobody need be named
std::string CategoryName(std::string_view category);              // of sounds and stickers
bool AreSame(std::string_view category, std::string_view other);  // ignores case

}  // namespace game::ReplayEditing
