#include "game/framework/cache/cache_keys.h"

#include <algorithm>
#include <array>

namespace game::CacheKeys {
namespace {

std::string Key(std::string_view kind, std::string_view id, std::string_view ending) {
    return std::string(kind).append(id).append(ending);
}

}  // namespace

std::string LiveryThumb(std::string_view eventId) { return Key("liveryThumb_", eventId, ".png"); }
std::string LiveryThumbHd(std::string_view eventId) { return Key("liveryThumbHd_", eventId, ".png"); }
std::string LiverySkin(std::string_view eventId) { return Key("liverySkin_", eventId, ".jpg"); }
std::string LiverySkinKtx2(std::string_view eventId) { return Key("liverySkinKtx2_", eventId, ".ktx2"); }
std::string AiTex(std::string_view eventId) { return Key("aiTex_", eventId, ".jpg"); }
std::string AiGeneric(std::string_view eventId) { return Key("aiGeneric_", eventId, ".jpg"); }
std::string AiKtx2(std::string_view eventId) { return Key("aiKtx2_", eventId, ".ktx2"); }
std::string AiThumb(std::string_view eventId) { return Key("aiThumb_", eventId, ".jpg"); }
std::string AiFlagKtx2(std::string_view eventId) { return Key("aiFlagKtx2_", eventId, ".ktx2"); }
std::string AiFlagMeta(std::string_view eventId) { return Key("aiFlagMeta_", eventId, ".json"); }
std::string ParseFile(std::string_view fileName) { return Key("parseFile_", fileName, ""); }
std::string LevelDraft(std::string_view objectId) { return Key("levelDraft_", objectId, "_local.bytes"); }
std::string LevelDraftBase(std::string_view draftKey) { return Key("baseOf_", draftKey, ""); }
std::string LeagueDraft(std::string_view leagueId) { return Key("leagueDraft_", leagueId, ".json"); }
std::string LevelWords(std::string_view levelId) { return Key("levelWords_", levelId, ".json"); }
std::string ScriptWords(std::string_view scriptId) { return Key("scriptWords_", scriptId, ".json"); }
std::string PosterAssign(std::string_view eventId) { return Key("posterAssign_", eventId, ".png"); }
std::string ReplayLevel(std::string_view digest) { return Key(kReplayLevel, digest, ".bytes"); }
std::string ReplayPaint(std::string_view eventId) { return Key("replayPaint_", eventId, ".ktx2"); }
std::string ReplayPicture(std::string_view key) { return Key("replayPicture_", key, ""); }

bool IsObfuscated(std::string_view key) {
    // Without "_", so that they cover the longer kinds too, and those that are no longer made.
    static constexpr std::array kKinds = {"liverySkin", "liveryThumb", "aiTex",        "aiGeneric",   "aiKtx2",
                                          "aiThumb",    "aiFlag",      "posterAssign", "replayPaint", "replayPicture"};
    return std::ranges::any_of(kKinds, [key](std::string_view kind) { return key.starts_with(kind); });
}

}  // namespace game::CacheKeys
