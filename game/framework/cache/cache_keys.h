#pragma once

#include <string>
#include <string_view>

// The keys under which FileCache keeps things, each made from the id of the thing.
namespace game::CacheKeys {

std::string LiveryThumb(std::string_view eventId);
std::string LiveryThumbHd(std::string_view eventId);
std::string LiverySkin(std::string_view eventId);
std::string LiverySkinKtx2(std::string_view eventId);
std::string AiTex(std::string_view eventId);
std::string AiGeneric(std::string_view eventId);
std::string AiKtx2(std::string_view eventId);
std::string AiThumb(std::string_view eventId);
std::string AiFlagKtx2(std::string_view eventId);
std::string AiFlagMeta(std::string_view eventId);
std::string ParseFile(std::string_view fileName);
std::string LevelDraft(std::string_view objectId);
std::string LevelDraftBase(std::string_view draftKey);
std::string LeagueDraft(std::string_view leagueId);
std::string LevelWords(std::string_view levelId);  // what its maker has written for publishing it
std::string ScriptWords(std::string_view scriptId);
std::string PosterAssign(std::string_view eventId);
inline constexpr std::string_view kReplayLevel = "replayLevel_";  // with which the next one's begin
std::string ReplayLevel(std::string_view digest);                 // for replays: levels and paint that may be gone elsewhere
std::string ReplayPaint(std::string_view eventId);
std::string ReplayPicture(std::string_view key);  // for any other picture of a replay

// Whether this key belongs to a picture that a player has made or bought. Such files are stored scrambled, under names that
// say nothing.
bool IsObfuscated(std::string_view key);

}  // namespace game::CacheKeys
