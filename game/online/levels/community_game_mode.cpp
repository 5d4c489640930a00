#include "game/online/levels/community_game_mode.h"

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/account.h"
#include "game/online/levels/kept_uploads.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {
namespace {

const StartupHook hook{Startup::Earliest, [] { Parse::Register<CommunityGameMode>("CommunityGameMode"); }};

template <class T = Parse::Map> Task<Response<T>> Call(std::string function, Parse::Map parameters, Cancel token) {
    return CallWithin<T>(CommunityGameMode::TimeoutSeconds, std::move(function), std::move(parameters), token);
}

}  // namespace

bool CommunityGameMode::IsOwnedByCurrentUser() const { return Owner() && ParseAccountAPI::MatchUserID(Owner()->Id()); }

std::string CommunityGameMode::Edition() const {
    const std::string& edition = (*this)["edition"].Text();
    return edition.empty() ? std::to_string(Version()) : edition;  // as the server lists it
}

std::map<std::string, std::string> CommunityGameMode::Files() const {
    std::map<std::string, std::string> files;
    for (const Parse::Data& file : (*this)["Files"].List())
        if (!file["path"].Text().empty()) files[file["path"].Text()] = file["content"].Text();
    return files;
}

std::vector<std::string> CommunityGameMode::Tags() const { return TextsOf((*this)["Tags"]); }

std::vector<CommunityGameMode::PropertyEntry> CommunityGameMode::PropertySchema() const {
    std::vector<PropertyEntry> schema;
    for (const Parse::Data& entry : (*this)["PropertySchema"].List())
        if (entry.GetKind() == Parse::Data::Kind::Map)
            schema.push_back({entry["key"].Text(), entry["label"].Text(), entry["type"].Text(), entry["required"].Bool()});
    return schema;
}

Task<Response<CommunityGameMode::Page>> CommunityGameMode::SearchAsync(std::string kind, std::string search, Sort sort,
                                                                       std::string filterOwnerId, std::string pageToken,
                                                                       int count, Cancel token) {
    Parse::Map parameters{{"kind", kind},
                          {"search", search},
                          {"sortBy", sort == Sort::Popular ? "popular" : "recent"},
                          {"apiVersion", ScriptApiVersion},
                          {"returnCount", count}};
    if (!filterOwnerId.empty()) parameters.Set("filterOwner", filterOwnerId);
    if (!pageToken.empty()) parameters.Set("pgToken", pageToken);
    const auto answer = co_await Call("GetCommunityGameModes", std::move(parameters), token);
    if (!answer.Success()) co_return answer.Typeless();
    Page page{{}, answer.Value()["next_page"].Text()};
    for (const Parse::Data& entry : answer.Value()["modes"].List())
        if (const auto mode = entry.As<CommunityGameMode>()) page.modes.push_back(mode);
    co_return page;
}

Task<Response<std::shared_ptr<CommunityGameMode>>> CommunityGameMode::FetchAsync(std::string objectId, Cancel token) {
    return Call<std::shared_ptr<CommunityGameMode>>("GetCommunityGameMode", {{"objectId", objectId}}, token);
}

Task<Response<std::shared_ptr<CommunityGameMode>>> CommunityGameMode::FetchOwnAsync(std::optional<std::string> objectId,
                                                                                    std::string ownId, Cancel token) {
    if (objectId) {
        const auto named = co_await FetchAsync(*objectId, token);
        const BackendFault* const fault = ParseUtil::FindParseException(named.Exception());
        const bool isGone = fault && fault->Code() == Parse::Code::ObjectNotFound;
        if (named.Success() ? named.Value()->IsOwnedByCurrentUser() : !isGone) co_return named;
    }
    const auto uploads = co_await CallWithin(TimeoutSeconds, "ListUploads", {}, token, CloudFuncOptions::NoRetry);
    for (const Parse::Data& one : uploads.Value()["SaveCommunityGameMode"].List())
        if (!ownId.empty() && one["ownId"].Text() == ownId) co_return co_await FetchAsync(one["id"].Text(), token);
    co_return std::shared_ptr<CommunityGameMode>();
}

Task<Response<CommunityGameMode::Saved>> CommunityGameMode::SaveAsync(Upload upload, Cancel token) {
    Parse::Map files;
    for (const auto& [path, content] : upload.files) files.Set(path, content);
    Parse::Map parameters{{"kind", upload.kind},
                          {"files", files},
                          {"tags", upload.tags},
                          {"name", upload.name},
                          {"description", upload.description},
                          {"source", upload.source},
                          {"propertySchema", upload.propertySchema},
                          {"apiVersion", ScriptApiVersion},
                          {"aiTrucks", upload.aiTrucks},
                          {"isPublished", upload.isPublished}};
    if (!upload.objectId.empty()) parameters.Set("objectId", upload.objectId);
    else parameters.Set("ownId", upload.ownId);
    if (upload.kind == ModKind) parameters.Set("scope", upload.scope);
    KeptUploads::NameEdition(parameters, upload.objectId, upload.basedOn);
    const auto answer = co_await Call("SaveCommunityGameMode", parameters, token);
    if (!answer.Success()) co_return answer.Typeless();
    const Saved saved{answer.Value()["objectId"].Text(), parameters["edition"].Text(),
                      Conversion::AsNumber(answer.Value()["version"]).Int(), answer.Value()["changedSince"].Bool()};
    if (saved.isChangedSince) co_return saved;
    if (saved.objectId.empty() || !saved.version) co_return Error("Invalid response from server");
    KeptUploads::Keep("SaveCommunityGameMode", std::move(parameters), saved.objectId, saved.edition);
    co_return saved;
}

Task<Response<Parse::Map>> CommunityGameMode::SetPublicAsync(std::string objectId, bool isPublic, Cancel token) {
    return Call("SetCommunityGameModePublic", {{"objectId", objectId}, {"isPublic", isPublic}}, token);
}

Task<Response<std::map<std::string, int>>> CommunityGameMode::LatestVersionsAsync(std::vector<std::string> objectIds,
                                                                                  Cancel token) {
    List<std::string> distinct;
    for (const std::string& id : objectIds)
        if (std::ranges::find(distinct, id) == distinct.end()) distinct.push_back(id);
    Parse::Map parameters{{"objectIds", distinct}};
    const auto answer = co_await Call("GetCommunityGameModeLatestVersions", std::move(parameters), token);
    if (!answer.Success()) co_return answer.Typeless();
    std::map<std::string, int> versions;
    for (const auto& [id, entry] : answer.Value()["versions"].Map())
        if (entry["version"]) versions[id] = Conversion::AsNumber(entry["version"]).Int();
    co_return versions;
}

Task<Response<Parse::Map>> CommunityGameMode::IncrementUsedAsync(std::string objectId, Cancel token) {
    return Call("IncrementGameModeUsed", {{"objectId", objectId}}, token);
}

Task<Response<>> CommunityGameMode::ReportAsync(std::string objectId, Cancel token) {
    return Call<void>("VGCC_ReportContent",
                      {{"contentClassName", "CommunityGameMode"},
                       {"objectId", objectId},
                       {"reportList", List<std::string>{"Inappropriate game mode"}}},
                      token);
}

}  // namespace game
