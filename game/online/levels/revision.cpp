#include "game/online/levels/revision.h"

#include <algorithm>
#include <iterator>

#include "engine/core/lifecycle.h"
#include "engine/net/parse/user.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game {

static const StartupHook hook{Startup::Earliest, [] { Parse::Register<Revision>("Revision"); }};

std::string Revision::GetAuthorName() const {
    const auto author = (*this)["author"].As<Parse::User>();
    return author ? author->Name() : "Anonymous";
}

std::string Revision::OlderState(int revisionNumber) { return "revision " + std::to_string(revisionNumber); }

Lineage Revision::States() const {
    const std::string& state = (*this)["state"].Text();
    return Lineage::FromTexts(state.empty() ? OlderState(revisionNumber()) : state, (*this)["past"].Text());
}

Task<Response<LevelData>> Revision::ReadData() const {
    const bool binary = (*this)["binaryExists"].Bool();
    const auto file = (*this)[binary ? "binaryFile" : "levelFile"].To<Parse::File>();
    if (!file) co_return Error("Revision " + Id() + " has no level data file");
    Response<IFileReader> read = co_await ParseUtil::ReadFile(*file, true, {}, CloudFuncOptions::UseLocalCache);
    if (!read.Success()) co_return read.Typeless();
    co_return LevelData{std::move(read).Value(), binary ? LevelDataFormat::Binary : LevelDataFormat::Json};
}

Task<Response<Revision::List>> Revision::GetAllByLevel(std::string levelId, bool publishedOnly, int count,
                                                       CloudFuncOptions options, Cancel token) {
    constexpr int kMostAtOnce = 100;  // the server gives no more
    List all;
    while (true) {
        const int wanted = std::min(count - int(all.size()), kMostAtOnce);
        const auto answer = co_await ParseUtil::CallCloudFunc<List>("GetRevisions",
                                                                    {{"level", levelId},
                                                                     {"publishedOnly", publishedOnly},
                                                                     {"skip", int(all.size())},
                                                                     {"limit", wanted},
                                                                     {"levelEditorVersion", kLevelEditorVersion}},
                                                                    token, options);
        if (!answer.Success()) co_return answer;
        const List& page = answer.Value();
        // An older server doesn't skip any
        if (!all.empty() && !page.empty() && page.front()->Id() == all.front()->Id()) co_return all;
        std::ranges::copy(page, std::back_inserter(all));
        if (int(page.size()) < wanted || int(all.size()) >= count) co_return all;
    }
}

Task<Response<Revision::List>> Revision::GetById(std::string levelId, std::string revisionId, Cancel token) {
    return ParseUtil::CallCloudFunc<List>(
        "GetRevisions",
        {{"level", levelId}, {"revision", revisionId}, {"limit", 1}, {"levelEditorVersion", kLevelEditorVersion}}, token);
}

Task<Response<std::shared_ptr<Revision>>> Revision::GetLastPublishedByLevel(std::string levelId, CloudFuncOptions options) {
    return ParseUtil::CallCloudFunc<std::shared_ptr<Revision>>(
        "GetLastPublishedLevelRevision", {{"level", levelId}, {"levelEditorVersion", kLevelEditorVersion}}, {}, options);
}

}  // namespace game
