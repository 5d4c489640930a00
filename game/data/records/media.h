#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/data/records/info.h"

// Pictures and replays. Several players may share a machine, so each record says whose it is.
namespace game::GameEntities {

struct PosterSlotAssignment : Info {
    std::string userId;
    std::string key;  // names the slot that the poster hangs in
    // The generated event with the picture. Empty: the player has taken the poster down, but the account doesn't know yet
    std::string eventId;
    std::string url;
    std::string updatedAt;  // ISO 8601
    bool isInAccount = false;

    std::string UniqueKey() const { return userId + "_" + key; }
    static void Describe(engine::Type<PosterSlotAssignment>&);
};

struct StoredReplay : Info {
    std::string userId, replayId;
    std::string file;  // name of its file in the folder of replays
    std::string levelName, gameMode;
    std::string modeName;  // for modes that a player wrote: their name
    std::string createdUtc;
    float duration = 0;  // seconds
    float highlightScore = 0;
    int score = 0, bestCombo = 0;
    float highestJump = 0, biggestDamage = 0;
    int placement = 0, racers = 0;
    float finishTime = 0;
    bool dnf = false, exported = false, shared = false;
    std::string truckName;
    bool multiplayer = false;
    std::optional<std::string> name;  // none: the default name
    bool saved = false;               // the player has saved it. Others are deleted to make room for newer ones
    std::string by;                   // the driver, if it is another player's run
    std::string cloudId, code, url;
    std::string editHash, cloudEditHash;
    bool cloudPinned = false;           // `saved` of the cloud's copy
    bool toldOnlyHere = false;          // the player knows that their account has no room for it
    std::string cloudName, cloudLevel;  // `name` and `keptLevel` of the cloud's copy
    // names the cloud's copy. If that has another name by now, the replay was cut on another machine
    std::string cloudFile;
    // Its name and its cut when it was last compared with the copies of others on this machine, and the states of both since then,
    // see Lineage
    std::string compared;
    std::vector<std::string> states;
    bool cut = false;                       // whether the player has cut the replay by hand
    std::string keptLevel;                  // the digest of the players' level that ReplaySurroundings keeps for it
    std::vector<std::string> keptPaint;     // ids of its trucks' paint, kept for the same reason
    std::vector<std::string> keptPictures;  // keys in the file cache, the same for all that is seen in that level

    std::string UniqueKey() const { return userId + "_" + replayId; }
    static void Describe(engine::Type<StoredReplay>&);
};

// A generated sticker or sound for replays.
struct ReplayAIAsset : Info {
    std::string userId, eventId;
    std::string kind;  // "replay_sticker" or "replay_sfx"
    std::string prompt, lang;
    std::string status;  // "generating", then "complete"
    std::string fileUrl, thumbUrl;
    float duration = 0;  // of sounds, seconds
    std::string createdUtc;
    bool deleted = false, deletePending = false;

    std::string UniqueKey() const { return userId + "_" + eventId; }
    static void Describe(engine::Type<ReplayAIAsset>&);
};

}  // namespace game::GameEntities
