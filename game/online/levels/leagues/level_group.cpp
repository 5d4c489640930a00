#include "game/online/levels/leagues/level_group.h"

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "game/online/levels/kept_uploads.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {
namespace {

constexpr int64_t kTicksPerDay = DateTime::kTicksPerSecond * 24 * 60 * 60;
constexpr int kLongestPeriod = 3'652'059;  // days of the whole calendar; more would overflow

const StartupHook hook{Startup::Earliest, [] {
                           Parse::Register<LevelGroup>("LevelGroup");
                           Parse::Register<LevelGroupEntry>("LevelGroupEntry");
                       }};

Parse::Data WithoutEmptyTexts(const Parse::Data& list) {
    std::vector<Parse::Data> kept = list.List();
    std::erase_if(kept, [](const Parse::Data& item) { return item.Text().empty(); });
    return kept;
}

}  // namespace

std::optional<LevelGroup::CardInfo> LevelGroup::CardFrom(const Parse::Data& payload) {
    if (!IsMap(payload)) return {};
    CardInfo card{GetInt(payload["eventCount"]), GetInt(payload["currentLevelIndex"]), payload["ownerName"].Text(),
                  payload["displayName"].Text(), payload["logo"].To<Parse::File>(),    {}};
    for (const Parse::Data& thumb : payload["thumbs"].List())
        if (const auto level = thumb.As<PublishedLevel>()) card.thumbs.push_back(level);
    return card;
}

std::vector<std::string> LevelGroup::Collage() const { return TextsOf((*this)["collage"]); }
std::vector<std::string> LevelGroup::Tags() const { return TextsOf((*this)["tags"]); }

// ---- Rotations

LevelGroup::Moment LevelGroup::StoredRotationAnchor() const { return (*this)["rotationAnchor"].To<DateTime>(); }

LevelGroup::Moment LevelGroup::NextResetUtc() const {
    return NextResetAfter((*this)["excludeFromRotation"].Bool(), (*this)["rotationPeriodDays"].Int(),
                          StoredRotationAnchor());
}

int LevelGroup::RotationDaysAt(DateTime at) const {
    return RotationDaysAt((*this)["excludeFromRotation"].Bool(), (*this)["rotationPeriodDays"].Int(), StoredRotationAnchor(),
                          at);
}

LevelGroup::Moment LevelGroup::NextResetAfter(bool neverResets, int periodDays, Moment anchorUtc, DateTime now) {
    if (neverResets) return {};
    if (anchorUtc) {
        const DateTime anchor = anchorUtc->Utc();
        if (periodDays < 1) return now < anchor ? Moment(anchor) : std::nullopt;  // once, and never again
        const int64_t period = std::min(periodDays, kLongestPeriod) * kTicksPerDay;
        if (now >= anchor) return DateTime{anchor.ticks + ((now.ticks - anchor.ticks) / period + 1) * period, true};
    }
    return DateTime{(now.ticks / kTicksPerDay + 1) * kTicksPerDay, true};
}

int LevelGroup::RotationDaysAt(bool neverResets, int periodDays, Moment anchorUtc, DateTime at) {
    if (neverResets) return 0;
    if (!anchorUtc) return 1;
    if (periodDays <= 0) return 0;
    return at < anchorUtc->Utc() ? 1 : periodDays;
}

// ---- Saving

Parse::Map LevelGroup::SaveParameters(const List<std::string>& levelIds, const List<std::string>& gameModes) const {
    Parse::Map parameters{{"levelGroupId", IdOf(this)}, {"levelIds", levelIds}, {"gameModes", gameModes}};
    if (!GroupName().empty()) parameters.Set("groupName", GroupName());
    if (!DisplayName().empty()) parameters.Set("displayName", DisplayName());
    if ((*this)["description"]) parameters.Set("description", Description());
    parameters.Set("published", Published());
    parameters.Set("mechanicalFailures", mechanicalFailuresEnabled);
    if (!logoUrl.empty()) parameters.Set("logoUrl", logoUrl);
    for (const char* key : {"collage", "tags", "revisionIds"})
        if ((*this)[key]) parameters.Set(key, WithoutEmptyTexts((*this)[key]));
    if (resetConfigChanged) parameters.Set("resetPeriodDays", rotationPeriodDays);
    if (resetConfigChanged && rotationAnchor) parameters.Set("rotationAnchorMs", MsOf(*rotationAnchor));
    return parameters;
}

void LevelGroup::BecomeNew() {
    SetId("");
    ownId = RandomId();
    resetConfigChanged = true;  // or the new league would not get this one's seasons
    if (const auto logo = Logo(); logo && logoUrl.empty()) logoUrl = logo->url;
}

Task<Response<LevelGroup::SaveResult>> LevelGroup::SaveLevelGroup(List<std::string> levelIds, List<std::string> gameModes,
                                                                  Cancel token) {
    const auto alive = shared_from_this();
    const CancelSource limit({token}, kSlowCallSeconds);
    Parse::Map parameters = SaveParameters(levelIds, gameModes);
    if (Id().empty()) parameters.Set("ownId", ownId);
    KeptUploads::NameEdition(parameters, Id(), edition.value_or(""));
    if (!edition) parameters.Remove("basedOn");
    const std::string next = parameters["edition"].Text();
    const auto answer = co_await ParseUtil::CallCloudFunc<Parse::Map>("SaveLevelGroup", parameters, limit.Token(),
                                                                      {.shouldSendOnce = Id().empty()});
    if (!answer.Success()) co_return answer.Typeless();
    if (answer.Value()["changedSince"].Bool()) co_return SaveResult::ChangedSince;
    edition = next;
    if (Id().empty()) SetId(answer.Value()["levelGroupId"].Text());
    if (const auto logo = Logo(); logo && !parameters["logoUrl"]) parameters.Set("logoUrl", logo->url);
    Parse::Map logo;
    if (newLogo) logo = {{"logo", *newLogo}, {"logoFrom", parameters["logoUrl"]}};
    KeptUploads::Keep("SaveLevelGroup", std::move(parameters), Id(), next, logo);
    if (answer.Value().Has("inviteCode")) inviteCode = answer.Value()["inviteCode"].Text();
    co_return SaveResult::Saved;
}

}  // namespace game
