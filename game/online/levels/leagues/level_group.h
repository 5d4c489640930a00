#pragma once

#include "game/online/levels/published_level.h"

namespace KRB::OnlineLevelStore {

// A league: published levels in a row, each with its game mode, whose standings begin anew in rotations.
class LevelGroup final : public engine::Parse::Record {
public:
    using Moment = std::optional<engine::DateTime>;

    // What lists show of it.
    struct CardInfo {
        int EventCount = 0, CurrentLevelIndex = 0;
        std::string OwnerName, DisplayName;
        std::optional<engine::Parse::File> Logo;
        std::vector<std::shared_ptr<PublishedLevel>> Thumbs;
    };
    static std::optional<CardInfo> CardFrom(const engine::Parse::Data& payload);

    // Change these with Set and their keys, then SaveLevelGroup.
    const std::string& GroupName() const { return (*this)["groupName"].Text(); }  // shown when it has no DisplayName
    const std::string& DisplayName() const { return (*this)["displayName"].Text(); }
    const std::string& Description() const { return (*this)["description"].Text(); }
    bool Published() const { return (*this)["published"].Bool(); }
    bool IsFeatured() const { return (*this)["IsFeatured"].Bool(); }
    std::optional<engine::Parse::File> Logo() const { return (*this)["logo"].To<engine::Parse::File>(); }
    std::vector<std::string> Collage() const;  // ids of the levels whose thumbnails make its picture
    std::vector<std::string> Tags() const;

    // Not part of the record: queries and screens fill these in.
    std::string LogoUrl, InviteCode;
    bool NeverResets = false, MechanicalFailuresEnabled = false;
    int RotationPeriodDays = 0;
    Moment RotationAnchor;
    bool ResetConfigChanged = false;  // only then the two above are saved
    Moment CompletedRotationEndUtc;   // of the rotation in which the player finished it
    int CompletedRank = 0, CompletedRotationDays = 0;
    std::optional<CardInfo> Card;

    // By what the server has stored. Without an anchor, and before it, a league resets daily.
    Moment StoredRotationAnchor() const;
    Moment NextResetUtc() const;
    int RotationDaysAt(engine::DateTime atUtc) const;  // 0: it never resets
    static Moment NextResetAfter(bool neverResets, int periodDays, Moment anchorUtc,
                                 engine::DateTime now = engine::DateTime::Now());
    static int RotationDaysAt(bool neverResets, int periodDays, Moment anchorUtc, engine::DateTime atUtc);

    // A tag of a game mode for each level. A new league gets its id.
    engine::Task<Response<>> SaveLevelGroup(engine::List<std::string> levelIds, engine::List<std::string> gameModes,
                                            engine::Cancel = {});

private:
    engine::Parse::Map SaveParameters(const engine::List<std::string>& levelIds,
                                      const engine::List<std::string>& gameModes) const;
};

class LevelGroupEntry final : public engine::Parse::Record {};

}  // namespace KRB::OnlineLevelStore
