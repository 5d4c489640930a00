#pragma once

#include "game/framework/util/random_id.h"
#include "game/online/levels/published_level.h"

namespace game {

// A league: published levels in a row, each with its game mode, whose standings begin anew in rotations.
class LevelGroup final : public engine::Parse::Record {
public:
    using Moment = std::optional<engine::DateTime>;

    // Facts that lists show about the league.
    struct CardInfo {
        int eventCount = 0, currentLevelIndex = 0;
        std::string ownerName, displayName;
        std::optional<engine::Parse::File> logo;
        std::vector<std::shared_ptr<PublishedLevel>> thumbs;
    };
    static std::optional<CardInfo> CardFrom(const engine::Parse::Data& payload);

    // To change these, call Set with their keys, then SaveLevelGroup.
    const std::string& GroupName() const { return (*this)["groupName"].Text(); }  // shown when it has no DisplayName
    const std::string& DisplayName() const { return (*this)["displayName"].Text(); }
    const std::string& Description() const { return (*this)["description"].Text(); }
    bool Published() const { return (*this)["published"].Bool(); }
    bool IsFeatured() const { return (*this)["IsFeatured"].Bool(); }
    std::optional<engine::Parse::File> Logo() const { return (*this)["logo"].To<engine::Parse::File>(); }
    std::vector<std::string> Collage() const;  // ids of the levels whose thumbnails make its picture
    std::vector<std::string> Tags() const;

    // Not part of the record: queries and screens fill these in.
    std::string logoUrl, inviteCode;
    bool neverResets = false, mechanicalFailuresEnabled = false;
    int rotationPeriodDays = 0;
    Moment rotationAnchor;
    std::optional<int64_t> rotationStartMs;  // by which the server knows the running season
    bool resetConfigChanged = false;         // rotationPeriodDays and rotationAnchor are only saved if this is true
    Moment completedRotationEndUtc;          // of the rotation in which the player finished it
    int completedRank = 0, completedRotationDays = 0;
    bool completedAlone = false;  // the player has won without a rival, so there is no prize
    std::optional<CardInfo> card;

    // When the league resets, as the server has stored it. Without an anchor, and before that date, a league resets daily.
    Moment StoredRotationAnchor() const;
    Moment NextResetUtc() const;
    int RotationDaysAt(engine::DateTime atUtc) const;  // 0: it never resets
    static Moment NextResetAfter(bool neverResets, int periodDays, Moment anchorUtc,
                                 engine::DateTime now = engine::DateTime::Now());
    static int RotationDaysAt(bool neverResets, int periodDays, Moment anchorUtc, engine::DateTime atUtc);

    // The saved state from which this one began. Without it, saving doesn't check whether somebody else has changed the
    // league.
    std::optional<std::string> edition;
    // ChangedSince: another machine has changed the league, so nothing was saved
    enum class SaveResult { Saved, ChangedSince };

    // A tag of a game mode for each level. A new league gets its id.
    engine::Task<Response<SaveResult>> SaveLevelGroup(engine::List<std::string> levelIds,
                                                      engine::List<std::string> gameModes, engine::Cancel = {});

    // The id that a new league gives itself. If the answer to its first upload is lost, the server recognises it by this
    std::string ownId = RandomId();
    // A logo that was made since the last save, as PNG. It stays until then, since the server deletes pictures that nothing
    // uses.
    std::optional<engine::Bytes> newLogo;

    void BecomeNew();  // the next save makes another league of it

private:
    engine::Parse::Map SaveParameters(const engine::List<std::string>& levelIds,
                                      const engine::List<std::string>& gameModes) const;
};

class LevelGroupEntry final : public engine::Parse::Record {};

}  // namespace game
