#include "game/scripting/ide/workspace.h"

#include <chrono>
#include <condition_variable>
#include <thread>

#include <fmt/format.h>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "game/framework/util/trim.h"
#include "game/scripting/diagnostic.h"

namespace game {
namespace {

constexpr std::size_t kPreview = 200;  // how much of a found line is shown, in UTF-16 units

int64_t Now() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

std::string ParentOf(std::string_view path) {
    const std::size_t slash = path.rfind('/');
    return std::string(path.substr(0, slash == path.npos ? 0 : slash));
}

std::string_view NameOf(std::string_view path) { return path.substr(path.rfind('/') + 1); }

char Upper(char letter) { return letter >= 'a' && letter <= 'z' ? char(letter - 32) : letter; }
bool BeforeInAnyCase(const std::string& a, const std::string& b) {
    const auto order = std::lexicographical_compare_three_way(
        a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) { return uint8_t(Upper(x)) <=> uint8_t(Upper(y)); });
    return order == 0 ? a < b : order < 0;
}

void CheckName(std::string_view path) {
    const std::string_view name = NameOf(path);
    if (Trim(name.substr(0, name.rfind('.'))).empty()) throw WorkspaceError("A name cannot be empty.");
}

const std::string& PathOf(const auto& each) {
    if constexpr (requires { each.first; }) return each.first;
    else return each;
}

// Moves everything in a folder to another one, over what is there.
template <class Tree> void MoveInside(Tree& tree, const std::string& from, const std::string& to) {
    Tree moved;
    for (auto each = tree.lower_bound(from); each != tree.end() && PathOf(*each).starts_with(from);
         each = tree.lower_bound(from)) {
        auto node = tree.extract(each);
        std::string path = to;
        if constexpr (requires { node.mapped(); }) path += node.key().substr(from.size()), node.key() = path;
        else path += node.value().substr(from.size()), node.value() = path;
        moved.insert(std::move(node));
    }
    moved.merge(tree);
    tree = std::move(moved);
}

// The reason in a form that helps a player: "No space left on device (/home/anna/...)".
std::string ReasonOf(const std::exception& error) {
    const auto* const ofDisk = dynamic_cast<const std::filesystem::filesystem_error*>(&error);
    return ofDisk ? fmt::format("{} ({})", ofDisk->code().message(), ofDisk->path1().string()) : error.what();
}

template <class Tree> void EraseInside(Tree& tree, const std::string& folder) {
    std::erase_if(tree, [&](const auto& each) { return PathOf(each).starts_with(folder); });
}

}  // namespace

std::optional<std::string> FileWorkspaceStore::Load() {
    const std::optional<engine::Bytes> bytes = engine::Files::Read(file_);
    return bytes ? std::optional(std::string(engine::AsText(*bytes))) : std::nullopt;
}

void FileWorkspaceStore::Save(const std::string& text) {
    if (text.empty()) std::filesystem::remove(file_);
    else engine::Files::Replace(file_, engine::AsBytes(text));
}

void FileWorkspaceStore::SetAside(std::string_view ending) {
    engine::Path kept = file_;
    kept += fmt::format(".{}.{}", Now(), ending);
    std::filesystem::rename(file_, kept);
    engine::Log::Warning("The script workspace is replaced. What was there is kept as " + kept.string());
}

std::shared_ptr<IWorkspaceStore> FileWorkspaceStore::Spare() const {
    engine::Path spare = file_;
    spare += ".meanwhile";
    return std::make_shared<FileWorkspaceStore>(spare);
}

// Saves texts on its own thread. If several wait, only the newest is saved.
class Workspace::Saver {
public:
    explicit Saver(std::shared_ptr<IWorkspaceStore> store) : store_(std::move(store)) {}
    ~Saver() { Flush(); }

    void Save(std::string text) {
        const std::scoped_lock hold(lock_);
        waiting_ = std::move(text);
        failed_ = false;
        if (!thread_.joinable()) thread_ = std::jthread([this](const std::stop_token& stop) { Run(stop); });
        changed_.notify_all();
    }

    bool Flush() {
        std::unique_lock hold(lock_);
        failed_ = false;
        changed_.notify_all();
        changed_.wait(hold, [&] { return (!waiting_ && !busy_) || failed_; });
        return !failed_;
    }

    std::string Failure() const {
        const std::scoped_lock hold(lock_);
        return failure_;
    }

private:
    void Run(const std::stop_token& stop) {
        std::unique_lock hold(lock_);
        while (changed_.wait(hold, stop, [&] { return waiting_ && !failed_; })) {
            std::string text = *std::exchange(waiting_, std::nullopt);
            busy_ = true;
            hold.unlock();
            std::string failure;
            try {
                store_->Save(text);
            } catch (const std::exception& error) {
                failure = ReasonOf(error);
                engine::Log::Error("The script workspace could not be saved: " + failure);
            }
            hold.lock();
            busy_ = false;
            failure_ = std::move(failure);
            if (!failure_.empty() && !waiting_) waiting_ = std::move(text), failed_ = true;
            changed_.notify_all();
        }
    }

    const std::shared_ptr<IWorkspaceStore> store_;
    mutable std::mutex lock_;
    std::condition_variable_any changed_;
    std::optional<std::string> waiting_;
    bool busy_ = false, failed_ = false;
    std::string failure_;  // why the last attempt failed
    std::jthread thread_;
};

Workspace::Workspace(std::shared_ptr<IWorkspaceStore> store, std::string_view rootLabel, bool readOnly)
    : store_(std::move(store)), root_(Trim(rootLabel).empty() ? "workspace" : rootLabel), readOnly_(readOnly) {
    LoadFromStore();
}

Workspace::~Workspace() = default;

int64_t Workspace::Revision() const {
    const std::scoped_lock hold(lock_);
    return revision_;
}

bool Workspace::Flush() {
    std::shared_ptr<Saver> saver;
    {
        const std::scoped_lock hold(lock_);
        saver = saver_;
    }
    return !saver || saver->Flush();
}

WorkspaceTrouble Workspace::Trouble() const {
    const std::scoped_lock hold(lock_);
    return {unread_, saver_ ? saver_->Failure() : ""};
}

Workspace::Content Workspace::ContentOf(IWorkspaceStore& store) {
    const std::optional<std::string> text = store.Load();
    if (!text || text->empty()) return {};
    try {
        Content content;
        const Json document = Json::Parse(*text);
        if (!document.AsMap()) throw engine::FormatError("It is no object.");
        const Json::Map& map = *document.AsMap();
        const Json::Map none, *files = map["files"].AsMap(), *times = map["mtime"].AsMap();
        for (const auto& [path, file] : files ? *files : none)
            content.files[path] = {file.AsText() ? *file.AsText() : "", times ? times->GetLong(path) : 0};
        if (const Json::List* folders = map["dirs"].AsList())
            for (const Json& each : *folders)
                if (each.AsText() && !each.AsText()->empty()) content.folders.insert(*each.AsText());
        return content;
    } catch (const engine::FormatError& error) {
        store.SetAside("damaged");
        unread_ = std::string("The file is damaged. ") + error.what();
        return {};
    }
}

void Workspace::LoadFromStore() {
    content_ = {};
    unread_.clear();
    saver_.reset();
    if (!store_) return;
    const std::shared_ptr<IWorkspaceStore> spare = store_->Spare();
    bool mustStay = false;
    try {
        content_ = ContentOf(*store_);
    } catch (const std::exception& error) {
        mustStay = true;
        unread_ = ReasonOf(error);
        engine::Log::Error("The script workspace can't be read. What is new is kept beside it. " + unread_);
    }
    try {
        if (Content newer = spare ? ContentOf(*spare) : Content(); mustStay) content_ = std::move(newer);
        else if (!newer.files.empty()) Join(newer, *spare);
    } catch (const std::exception& error) {
        engine::Log::Error(std::string("What was written meanwhile could not join the script workspace: ") + error.what());
    }
    if (!mustStay || spare) saver_ = std::make_shared<Saver>(mustStay ? spare : store_);
}

// Adds what was written while the store could not be read. Of two texts at one path the newer counts; the older is set
// aside.
void Workspace::Join(const Content& meanwhile, IWorkspaceStore& spare) {
    bool replaces = false;
    for (const auto& [path, file] : meanwhile.files) {
        File& known = content_.files.try_emplace(path, file).first->second;
        if (known.content == file.content || known.modified > file.modified) continue;
        known = file;
        replaces = true;
    }
    content_.folders.insert(meanwhile.folders.begin(), meanwhile.folders.end());
    const std::string all = Text();
    spare.Save(all);  // if a later step fails, the next start finds everything there
    if (replaces) store_->SetAside("older");
    store_->Save(all);
    spare.Save("");
}

void Workspace::Reload() {
    Flush();
    const std::scoped_lock hold(lock_);
    LoadFromStore();
    revision_++;
}

std::string Workspace::NormalizePath(std::string_view path) {
    std::string plain(Trim(path)), joined;
    std::ranges::replace(plain, '\\', '/');
    for (const auto part : std::views::split(plain, '/')) {
        const std::string_view segment = Trim(std::string_view(part));
        if (segment == "..") throw WorkspaceAccessError("Path escapes the workspace root.");
        if (segment.empty() || segment == ".") continue;
        if (!joined.empty()) joined += '/';
        joined += segment;
    }
    return joined;
}

std::string Workspace::Read(std::string_view path) const {
    const std::string plain = NormalizePath(path);
    const std::scoped_lock hold(lock_);
    const auto found = content_.files.find(plain);
    if (found == content_.files.end()) throw WorkspaceNotFound("File not found.", std::string(path));
    return found->second.content;
}

std::optional<std::string> Workspace::ReadOrNull(std::string_view path) const try {
    return Read(path);
} catch (const engine::Error&) {
    return std::nullopt;
}

bool Workspace::Exists(std::string_view path) const try {
    const std::string plain = NormalizePath(path);
    const std::scoped_lock hold(lock_);
    return content_.files.contains(plain) || content_.folders.contains(plain);
} catch (const WorkspaceAccessError&) {
    return false;
}

std::vector<std::string> Workspace::FilesUnder(std::string_view folder) const try {
    std::string prefix = NormalizePath(folder);
    if (!prefix.empty()) prefix += '/';
    std::vector<std::string> found;
    const std::scoped_lock hold(lock_);
    for (auto each = content_.files.lower_bound(prefix); each != content_.files.end() && each->first.starts_with(prefix);
         ++each)
        found.push_back(each->first);
    return found;
} catch (const WorkspaceAccessError&) {
    return {};
}

Json::List Workspace::Tree() const {
    const std::scoped_lock hold(lock_);
    std::set<std::string> folders(content_.folders.begin(), content_.folders.end());
    const auto addParents = [&](std::string path) {
        while (!(path = ParentOf(path)).empty() && folders.insert(path).second) {
        }
    };
    for (const auto& [path, file] : content_.files) addParents(path);
    for (const std::string& path : content_.folders) addParents(path);

    std::map<std::string, std::vector<std::string>> foldersIn, filesIn;
    for (const std::string& path : folders) foldersIn[ParentOf(path)].push_back(path);
    for (const auto& [path, file] : content_.files) filesIn[ParentOf(path)].push_back(path);

    const std::function<Json::List(const std::string&)> childrenOf = [&](const std::string& folder) {
        Json::List nodes;
        std::ranges::sort(foldersIn[folder], BeforeInAnyCase);
        std::ranges::sort(filesIn[folder], BeforeInAnyCase);
        for (const std::string& path : foldersIn[folder])
            nodes.push_back(
                Json::Map{{"name", NameOf(path)}, {"path", path}, {"type", "dir"}, {"children", childrenOf(path)}});
        for (const std::string& path : filesIn[folder]) {
            const File& file = content_.files.at(path);
            nodes.push_back(Json::Map{{"name", NameOf(path)},
                                      {"path", path},
                                      {"type", "file"},
                                      {"size", file.content.size()},
                                      {"modified", file.modified}});
        }
        return nodes;
    };
    return childrenOf("");
}

Json::List Workspace::Search(std::string_view query, bool caseSensitive, int maxResults) const {
    Json::List hits;
    if (query.empty()) return hits;
    const std::scoped_lock hold(lock_);
    std::vector<std::string> paths;
    for (const auto& [path, file] : content_.files) paths.push_back(path);
    std::ranges::sort(paths, BeforeInAnyCase);
    const auto same = [&](char a, char b) { return a == b || (!caseSensitive && Upper(a) == Upper(b)); };
    for (const std::string& path : paths) {
        int number = 0;
        for (const auto part : std::views::split(content_.files.at(path).content, '\n')) {
            if (int(hits.size()) >= maxResults) return hits;
            number++;
            std::string_view line(part);
            line = line.substr(0, line.find_last_not_of('\r') + 1);
            const auto found = std::ranges::search(line, query, same);
            if (found.empty()) continue;
            const std::u16string units = ToUtf16(line);
            hits.push_back(Json::Map{{"path", path},
                                     {"line", number},
                                     {"column", ToUtf16(line.substr(0, found.begin() - line.begin())).size() + 1},
                                     {"preview", ToUtf8(std::u16string_view(units).substr(0, kPreview))}});
        }
    }
    return hits;
}

void Workspace::CheckWritable() const {
    if (readOnly_) throw WorkspaceAccessError("Workspace is read-only.");
}

std::string Workspace::Text() const {
    Json::Map files, times;
    for (const auto& [path, file] : content_.files) {
        files.Set(path, file.content);
        times.Set(path, file.modified);
    }
    return Json(Json::Map{{"files", std::move(files)},
                          {"dirs", Json::List(content_.folders.begin(), content_.folders.end())},
                          {"mtime", std::move(times)}})
        .Serialize();
}

// The document is made under the lock, so saves come in the order of the changes.
void Workspace::Change(const std::function<void(Content&)>& change) {
    const std::scoped_lock hold(lock_);
    change(content_);
    revision_++;
    if (saver_) saver_->Save(Text());
}

void Workspace::Write(std::string_view path, std::string content) {
    CheckWritable();
    const std::string plain = NormalizePath(path);
    if (plain.empty()) throw WorkspaceAccessError("Cannot write the workspace root.");
    Change([&](Content& all) { all.files[plain] = {std::move(content), Now()}; });
}

std::string Workspace::CreateFile(std::string_view path) {
    CheckWritable();
    const std::string plain = NormalizePath(path);
    if (plain.empty()) throw WorkspaceError("Invalid file name.");
    CheckName(plain);
    Change([&](Content& all) {
        if (!all.files.try_emplace(plain, File{"", Now()}).second) throw WorkspaceError("File already exists.");
    });
    return plain;
}

std::string Workspace::CreateDirectory(std::string_view path) {
    CheckWritable();
    const std::string plain = NormalizePath(path);
    if (plain.empty()) return plain;
    CheckName(plain);
    Change([&](Content& all) { all.folders.insert(plain); });
    return plain;
}

void Workspace::Delete(std::string_view path) {
    CheckWritable();
    const std::string plain = NormalizePath(path);
    if (plain.empty()) throw WorkspaceAccessError("Cannot delete the workspace root.");
    Change([&](Content& all) {
        all.files.erase(plain);
        all.folders.erase(plain);
        EraseInside(all.files, plain + "/");
        EraseInside(all.folders, plain + "/");
    });
}

std::string Workspace::Rename(std::string_view path, std::string_view newPath) {
    CheckWritable();
    const std::string from = NormalizePath(path), to = NormalizePath(newPath);
    if (from.empty() || to.empty()) throw WorkspaceError("Invalid rename.");
    CheckName(to);
    if (from == to && (Exists(from) || !FilesUnder(from).empty())) return to;
    Change([&](Content& all) {
        if (auto file = all.files.extract(from)) {
            all.files[to] = {std::move(file.mapped().content), Now()};
            return;
        }
        const auto inside = all.files.lower_bound(from + "/");
        const bool implied = inside != all.files.end() && inside->first.starts_with(from + "/");
        if (!implied && !all.folders.contains(from)) throw WorkspaceNotFound("Source not found.", std::string(path));
        if (to == from || to.starts_with(from + "/")) throw WorkspaceError("Invalid rename.");
        MoveInside(all.files, from + "/", to + "/");
        MoveInside(all.folders, from + "/", to + "/");
        all.folders.erase(from);
        all.folders.insert(to);
    });
    return to;
}

}  // namespace game
