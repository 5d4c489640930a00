#include "game/screens/scripts/community_library.h"

#include <chrono>
#include <condition_variable>

#include "engine/core/threads.h"
#include "game/framework/core/online_chat.h"
#include "game/online/backend/account.h"

namespace game {
namespace {

constexpr double kLimit = 20;  // seconds
constexpr int kCount = 30;     // entries of each kind

template <class T> struct Answer {
    std::mutex lock;
    std::condition_variable changed;
    std::optional<Response<T>> response;
    bool unwanted = false;
};

// Cancels the calls that are waiting now. Later calls get a new one of these.
struct Wanted {
    std::mutex lock;
    engine::CancelSource source;
} wanted;

engine::Cancel WhileWanted() {
    const std::scoped_lock hold(wanted.lock);
    return wanted.source.Token();
}

template <class T> engine::Task<> Ask(std::shared_ptr<Answer<T>> answer,
                                      std::function<engine::Task<Response<T>>(engine::Cancel)> call,
                                      engine::Cancel unwanted) {
    const engine::CancelSource limit({unwanted}, kLimit);
    std::optional<Response<T>> response;
    try {
        response = co_await call(limit.Token());
    } catch (...) {
        response = Response<T>(std::current_exception());
    }
    const std::scoped_lock hold(answer->lock);
    answer->response = std::move(response);
    answer->changed.notify_all();
}

// Asks on the main thread, and waits for the answer on this one.
template <class T> T Run(std::function<engine::Task<Response<T>>(engine::Cancel)> call) {
    if (engine::Main::Here()) throw engine::InvalidOperation("The library can't be read on the main thread.");
    const auto answer = std::make_shared<Answer<T>>();
    const engine::Cancel unwanted = WhileWanted();
    // the main thread may be waiting for this thread, and then it would never answer
    const engine::OnCancel wake(unwanted, [&answer] {
        const std::scoped_lock hold(answer->lock);
        answer->unwanted = true;
        answer->changed.notify_all();
    });
    engine::Main::Post([answer, call = std::move(call), unwanted] { Ask<T>(answer, call, unwanted).Forget(); });
    std::unique_lock hold(answer->lock);
    answer->changed.wait_for(hold, std::chrono::duration<double>(kLimit + 1),
                             [&] { return answer->response.has_value() || answer->unwanted; });
    if (!answer->response) throw engine::Error("The server did not answer.");
    if (answer->response->Success()) return answer->response->Value();
    if (answer->response->Exception()) std::rethrow_exception(answer->response->Exception());
    throw engine::Error("The server did not answer.");
}

using Page = CommunityGameMode::Page;

engine::Task<Response<Page>> Search(std::string kind, std::string query, bool mine, engine::Cancel cancel) {
    const auto user = ParseAccountAPI::User();
    if (mine && !user) throw engine::InvalidOperation("Log in to see your uploads.");
    co_return co_await CommunityGameMode::SearchAsync(kind, query, CommunityGameMode::Sort::Popular,
                                                      mine ? std::string(user->Id()) : "", "", kCount, cancel);
}

}  // namespace

void CommunityLibrarySource::StopWaiting() {
    engine::CancelSource current;
    {
        const std::scoped_lock hold(wanted.lock);
        std::swap(current, wanted.source);
    }
    current.Request();
}

const IIdeLibrarySource::Card& CommunityLibrarySource::About() const {
    static const Card mine{"mine", "My modes & mods", "user", "Game modes and mods you uploaded, from any of your levels."};
    static const Card all{"community", "Community", "globe", "Public game modes and mods other players shared."};
    return mine_ ? mine : all;
}

IdeLibraryItem CommunityLibrarySource::ToItem(const CommunityGameMode& record, bool withFiles) {
    const std::string owner = record.OwnerUsername();
    IdeLibraryItem item{.id = record.Id(),
                        .title = record.Name(),
                        .kind = record.Kind(),
                        .group = record.IsMod() ? "Mods" : "Game modes",
                        .description = OnlineChat::Passed(record.Description()) + (owner.empty() ? "" : " (" + owner + ")"),
                        .icon = record.IsMod() ? "puzzle" : "trophy"};
    if (!withFiles) return item;
    item.files.push_back({FileStemOf(record.Name(), "Untitled") + ".cs", record.Source()});
    for (const auto& [path, content] : record.Files()) item.files.push_back({path, content});
    return item;
}

std::vector<IdeLibraryItem> CommunityLibrarySource::List(std::string_view query) {
    std::vector<IdeLibraryItem> items;
    for (const char* kind : {CommunityGameMode::ModeKind, CommunityGameMode::ModKind}) {
        const Page page = Run<Page>([kind = std::string(kind), query = std::string(query),
                                     mine = mine_](engine::Cancel cancel) { return Search(kind, query, mine, cancel); });
        for (const auto& record : page.modes) items.push_back(ToItem(*record, false));
    }
    return items;
}

std::shared_ptr<CommunityGameMode> CommunityLibrarySource::Fetch(const std::string& objectId) {
    using Record = std::shared_ptr<CommunityGameMode>;
    return Run<Record>([objectId](engine::Cancel cancel) { return CommunityGameMode::FetchAsync(objectId, cancel); });
}

std::optional<IdeLibraryItem> CommunityLibrarySource::Item(std::string_view id) {
    const auto record = Fetch(std::string(id));
    return record ? std::optional(ToItem(*record, true)) : std::nullopt;
}

}  // namespace game
