#include "game/online/levels/published_level.h"

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/levels/file_images.h"
#include "game/online/levels/user_level_rating.h"

using namespace engine;

namespace game {
namespace {

constexpr double kOwnerTimeoutSeconds = 15;
constexpr int kMostPlaysToDelete = 99;  // a published level that was played more can only be hidden

const StartupHook hook{Startup::Earliest, [] { Parse::Register<PublishedLevel>("PublishedLevel"); }};

Revision::List OldestFirst(Revision::List revisions) {
    std::reverse(revisions.begin(), revisions.end());
    return revisions;
}

Comments AsComments(const UserLevelRating::List& ratings) { return Comments(ratings.begin(), ratings.end()); }

Task<Response<IPreviewImageSource::Image>> LoadPreview(const PublishedLevel& level, bool thumbnail, bool unpublished,
                                                       Cancel token) {
    const std::string field = thumbnail ? "Thumbnail" : "Screenshot";
    auto file = level[field + "Published"].To<Parse::File>();
    if (unpublished || !file) file = level[field].To<Parse::File>();
    return ParseFileImageSourceUtil::GetImageAsync(file, CloudFuncOptions::UseLocalCache, token);
}

struct ImageSource final : IPreviewImageSource {
    std::shared_ptr<PublishedLevel> level;
    bool thumbnail = false, useUnpublishedImage = false;

    Task<Response<Image>> GetImageAsync(Cancel token) override {
        return LoadPreview(*level, thumbnail, useUnpublishedImage, token);
    }
};

}  // namespace

Task<Response<std::shared_ptr<PublishedLevel>>> PublishedLevel::GetById(std::string id, Cancel token) {
    return ParseUtil::CallCloudFunc<std::shared_ptr<PublishedLevel>>("GetLevel_v3", {{"level", id}}, token);
}

Task<std::shared_ptr<PublishedLevel>> PublishedLevel::GetByName(std::string name) {
    Parse::Map parameters{{"name", name}};
    co_return (co_await ParseUtil::CallCloudFunc<std::shared_ptr<PublishedLevel>>("GetLevelFromName_v3", parameters))
        .Value();
}

std::shared_ptr<PublishedLevel> PublishedLevel::CreateFromTemplate(const std::shared_ptr<PublishedLevel>& base) {
    auto level = std::make_shared<PublishedLevel>();
    level->Set("BaseLevel", base);
    level->Set("BaseRevision", base->activeRevision);
    level->Set("BaseLevelCredits", base->Name());
    return level;
}

std::shared_ptr<PublishedLevel> PublishedLevel::Clone() const {
    auto copy = std::make_shared<PublishedLevel>();
    copy->SetId(Id());
    for (const char* field :
         {"Name", "Description", "VersionHistory", "Version", "Owner", "GameModes", "GameModeData", "INTERNAL_USE",
          "IsTemplate", "TemplateSetting", "BaseLevel", "BaseRevision", "BaseLevelCredits"})
        copy->Set(field, (*this)[field]);
    for (const std::string picture : {"Thumbnail", "Screenshot"})
        copy->Set(picture, (*this)[picture] ? (*this)[picture] : (*this)[picture + "Published"]);
    copy->revisionHistory_ = revisionHistory_;
    copy->revisionsAskedFor_ = revisionsAskedFor_;
    copy->activeRevision = activeRevision;
    return copy;
}

RolloverCadence PublishedLevel::LeaderboardRollover() const {
    return ParseCadence((*this)["LeaderboardRollover"].Text()).value_or(RolloverCadence::Quarterly);
}

std::optional<DateTime> PublishedLevel::LeaderboardSeasonAnchorUtc() const {
    return (*this)["LeaderboardPeriodStart"].To<DateTime>();
}

void PublishedLevel::ApplySavedSeason(const RolloverSettings& season) {
    SetAsServer("SeasonalLeaderboard", season.seasonal);
    SetAsServer("LeaderboardRollover", WireTextOf(season.cadence));
    SetAsServer("LeaderboardPeriodStart", season.periodStartUtc);
}

Task<Response<>> PublishedLevel::FetchOwnerAsync() {
    const auto owner = Owner();
    try {
        if (owner && !owner->HasData())
            co_await ParseUtil::HandleCancellation(owner->Fetch(CancelSource({}, kOwnerTimeoutSeconds).Token()));
    } catch (const Parse::Fault&) {
        co_return std::current_exception();
    }
    co_return Response<>::Successful();
}

std::vector<std::string> PublishedLevel::Names(const char* field) const {
    std::vector<std::string> names;
    for (const Parse::Data& name : (*this)[field].List()) names.push_back(name.Text());
    return names;
}

std::vector<PublishedLevel::ScriptCredit> PublishedLevel::ScriptCredits() const {
    std::vector<ScriptCredit> credits;
    for (const Parse::Data& entry : (*this)["ScriptCredits"].List())
        if (entry.GetKind() == Parse::Data::Kind::Map)
            credits.push_back({entry["id"].Text(), entry["kind"].Text(), entry["name"].Text(), entry["ownerName"].Text()});
    return credits;
}

Task<Response<Revision::List>> PublishedLevel::GetRevisions(int count, CloudFuncOptions options) {
    if (revisionHistory_) {
        const bool isWhole = int(revisionHistory_->size()) < revisionsAskedFor_;
        if (isWhole || count <= revisionsAskedFor_) co_return *revisionHistory_;
    }
    const auto alive = shared_from_this();
    const auto answer = co_await Revision::GetAllByLevel(Id(), false, count, options);
    if (!answer.Success()) co_return answer;
    revisionHistory_ = OldestFirst(answer.Value());
    revisionsAskedFor_ = count;
    co_return *revisionHistory_;
}

Task<Response<Revision::List>> PublishedLevel::GetPublishedRevisions(int count) {
    co_return (co_await Revision::GetAllByLevel(Id(), true, count, CloudFuncOptions::ErrorPopupLocalCache))
        .Cast(OldestFirst);
}

Task<Response<std::shared_ptr<Revision>>> PublishedLevel::GetLatestRevision() {
    revisionHistory_.reset();  // another machine may have saved one since
    const auto history = co_await GetRevisions(1, CloudFuncOptions::ErrorPopup);
    co_return history.Cast([](const Revision::List& all) { return all.empty() ? nullptr : all.back(); });
}

Task<Response<std::shared_ptr<Revision>>> PublishedLevel::GetLatestPublishedRevision() {
    return Revision::GetLastPublishedByLevel(Id(), CloudFuncOptions::ErrorPopupLocalCache);
}

Task<std::shared_ptr<Revision>> PublishedLevel::ChooseRevision(bool publishedOnly) {
    const bool isEditing = !publishedOnly && IsOwnedByUser() && !useForTemplateOrPlay;
    auto asking = isEditing ? GetLatestRevision() : GetLatestPublishedRevision();
    auto revision = (co_await std::move(asking)).Value();
    if (!revision && ParseAccountAPI::UserHasAdminPrivileges()) revision = (co_await GetLatestRevision()).Value();
    co_return revision;
}

Task<Response<LevelData>> PublishedLevel::FetchLevelDataFromServerOrCache(bool publishedOnly) {
    const auto alive = shared_from_this();
    if (!activeRevision) activeRevision = co_await ChooseRevision(publishedOnly);
    if (!activeRevision) Log::Warning("No revisions found.");
    co_return co_await FetchLevelDataFromRevision(activeRevision);
}

Task<Response<LevelData>> PublishedLevel::FetchLevelDataFromRevision(std::string revisionId) {
    const auto alive = shared_from_this();
    const auto history = co_await GetRevisions(1);
    if (!history.Success()) co_return history.Typeless();
    const auto found = std::ranges::find(history.Value(), revisionId, &Revision::Id);
    const std::shared_ptr<Revision> revision = found == history.Value().end() ? nullptr : *found;
    co_return co_await FetchLevelDataFromRevision(revision);
}

Task<Response<LevelData>> PublishedLevel::FetchLevelDataFromRevision(std::shared_ptr<Revision> revision) {
    activeRevision = revision;
    if (!revision) co_return Response<LevelData>::Failure();
    co_return co_await revision->ReadData();
}

template <class T> Task<Response<T>> PublishedLevel::Moderate(const char* function, const char* key, bool value,
                                                              const char* field, CloudFuncOptions options, Cancel token) {
    const auto alive = shared_from_this();
    Parse::Map parameters{{"level", Id()}, {key, value}};
    const auto answer = co_await ParseUtil::CallCloudFunc<T>(function, parameters, token, options);
    if (answer.Success()) SetAsServer(field, answer.Value());
    co_return answer;
}

Task<Response<bool>> PublishedLevel::SetHidden(bool hidden, CloudFuncOptions options, Cancel token) {
    return Moderate<bool>("SetLevelHidden_v3", "isHidden", hidden, "IsHidden", options, token);
}

Task<Response<bool>> PublishedLevel::ToggleFeaturedLevel(bool featured, CloudFuncOptions options) {
    return Moderate<bool>("SetFeaturedLevel_v3", "isFeatured", featured, "IsFeatured", options, {});
}

Task<Response<int>> PublishedLevel::SetFeaturedTemplate(bool featured, CloudFuncOptions options) {
    return Moderate<int>("SetFeaturedTemplate", "isFeaturedTemplate", featured, "TemplateSetting", options, {});
}

PublishedContentStateFlags PublishedLevel::PublishState() const {
    using enum PublishedContentStateFlags;
    const auto removal = IsPublished() && HighestPlayCount() > kMostPlaysToDelete ? CanBeHidden : CanBeDeleted;
    return removal | (IsPublished() ? Published : None) | (IsHidden() ? Hidden : None);
}

// Preference: this level was deleted from here
static std::string DeletedKeyOf(const std::string& id) { return "LEVEL_DELETED " + id; }
bool PublishedLevel::WasDeletedHere(const std::string& id) { return Preferences::Has(DeletedKeyOf(id)); }

Task<Response<>> PublishedLevel::Delete(Cancel token) {
    const auto alive = shared_from_this();
    const Response<> deleted = co_await CommunityContentBase::Delete(CloudFuncOptions::ErrorPopup, token);
    if (deleted.Success()) Preferences::Set(DeletedKeyOf(Id()), 1);
    co_return deleted;
}

Task<Response<>> PublishedLevel::SetHidden(bool hidden, Cancel token) {
    return ToResponse(SetHidden(hidden, CloudFuncOptions::ErrorPopup, token));
}

Task<Response<int>> PublishedLevel::GetCommentCount(CloudFuncOptions options, Cancel token) {
    return UserLevelRating::CountByLevel(Id(), options, token);
}

Task<Response<Comments>> PublishedLevel::GetComments(int count, int page, CloudFuncOptions options, Cancel token) {
    co_return (co_await UserLevelRating::GetAllByLevel(Id(), count, page, options, token)).Cast(AsComments);
}

Task<Response<ICommentQueryResult>> PublishedLevel::GetCommentsWithCount(int count, int page, CloudFuncOptions options,
                                                                         Cancel token) {
    const auto answer = co_await UserLevelRating::GetAndCountByLevel(Id(), count, page, options, token);
    if (!answer.Success()) co_return answer.Typeless();
    if (token.Requested()) co_return Cancelled();
    const auto ratings = answer.Value()["results"].To<UserLevelRating::List>();
    if (!ratings) co_return Error("Invalid response from server");
    co_return ICommentQueryResult{AsComments(*ratings), Conversion::AsNumber(answer.Value()["count"]).Int()};
}

std::shared_ptr<IPreviewImageSource> PublishedLevel::GetImageSource(bool thumbnail, bool useUnpublishedImage) {
    auto source = std::make_shared<ImageSource>();
    source->level = std::static_pointer_cast<PublishedLevel>(shared_from_this());
    source->thumbnail = thumbnail;
    source->useUnpublishedImage = useUnpublishedImage;
    return source;
}

Task<Response<IPreviewImageSource::Image>> PublishedLevel::GetImageAsync(Cancel token) {
    return LoadPreview(*this, false, wantsToUseUnpublishedData, token);
}

void PublishedLevel::Describe(Type<PublishedLevel>& t) {
    t.Name("KRB.OnlineLevelStore.PublishedLevel")
        .Base<CommunityLevelBase>()
        .Base<IOwnerManageableContent>()
        .Base<ICommentsSource>()
        .Base<IPreviewImageSource>();
}

}  // namespace game
