#include "game/online/levels/leagues/kept_league.h"

#include "game/online/generation/downloads.h"
#include "game/online/generation/livery_client.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game::KeptLeague {
namespace {

using Ids = std::map<std::string, std::string>;

Ids OwnLevels() { return levelsByAnyId ? levelsByAnyId() : Ids(); }

// Ids at the server, by the levels' own ids. Nothing: it doesn't answer.
Task<std::optional<Ids>> LevelsInAccount() {
    const auto answer = co_await CallWithin(kSlowCallSeconds, "ListLevelCopies", {}, {}, CloudFuncOptions::NoRetry);
    if (!answer.Success()) co_return std::nullopt;
    Ids ids;
    for (const Parse::Data& one : answer.Value()["levels"].List()) ids[one["ownId"].Text()] = one["level"].Text();
    co_return ids;
}

}  // namespace

Task<std::optional<Parse::Map>> Completed(Parse::Map upload) {
    const Parse::Map before = upload;
    Parse::Map levels = upload["levels"].Map();
    const Ids own = OwnLevels();
    for (const std::string& level : TextsOf(upload["parameters"]["levelIds"]))
        if (const auto known = own.find(level); known != own.end()) levels.Set(level, known->second);
    if (!levels.empty()) upload.Set("levels", levels);
    const std::string logoUrl = upload["parameters"]["logoUrl"].Text();
    if (!logoUrl.empty() && upload["logoFrom"].Text() != logoUrl)
        if (const auto logo = co_await Downloads::Get(logoUrl, {}); logo.Success())
            upload.Set("logo", logo.Value()), upload.Set("logoFrom", logoUrl);
    co_return upload == before ? std::nullopt : std::optional(upload);
}

Task<std::optional<Parse::Map>> ForThisServer(Parse::Map upload, Parse::Map parameters) {
    const std::optional<Ids> inAccount = co_await LevelsInAccount();
    if (!inAccount) co_return std::nullopt;
    const Ids own = OwnLevels();
    const auto now = [&](const std::string& id) -> std::string {
        const std::string& noted = upload["levels"][id].Text();
        auto level = own.find(noted);
        if (level == own.end()) level = own.find(id);
        if (level == own.end()) return id;  // another player's, or deleted here
        const auto there = inAccount->find(level->second);
        return there == inAccount->end() ? "" : there->second;
    };
    for (const char* field : {"levelIds", "collage"}) {
        std::vector<Parse::Data> ids;
        for (const std::string& id : TextsOf(parameters[field]))
            if (ids.emplace_back(now(id)).Text().empty()) co_return std::nullopt;
        parameters.Set(field, std::move(ids));
    }
    parameters.Remove("logoUrl");
    if (const auto logo = upload["logo"].To<Bytes>()) {
        const auto file = co_await ZOZizizaClient::SaveFileResilientAsync("league_logo.png", *logo, "image/png");
        if (!file) co_return std::nullopt;
        parameters.Set("logoUrl", file->url);
    }
    parameters.Set("isReturned", true);
    co_return parameters;
}

}  // namespace game::KeptLeague
