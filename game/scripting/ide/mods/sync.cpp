#include "game/scripting/ide/mods/sync.h"

#include "game/scripting/ide/mods/workspace_paths.h"

namespace game {
namespace {

std::optional<std::string> At(const TextMap& files, const std::string& name) {
    const auto found = files.find(name);
    return found == files.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

std::optional<std::string> ModWorkspaceSync::BoundPath(const std::string& id) const {
    const auto found = bound_.find(id);
    return found == bound_.end() ? std::nullopt : std::optional(found->second.path);
}

bool ModWorkspaceSync::IsBoundElsewhere(const std::string& path, const std::string& id) const {
    return std::ranges::any_of(bound_, [&](const auto& each) { return each.first != id && each.second.path == path; });
}

std::optional<std::string> ModWorkspaceSync::BindEntry(const std::string& id) {
    const std::optional<std::string> path = store_.PathOf(id);
    if (!path || !store_.TryGet(id)) return std::nullopt;
    if (const auto known = bound_.find(id); known != bound_.end() && known->second.path != *path) {
        TakeEdits(id, known->second);  // or edits since the last look would be lost with the old files
        if (!IsBoundElsewhere(known->second.path, id)) RemoveScriptFiles(known->second.path);
    }
    bool isLeftBehind = !bound_.contains(id);
    for (auto other = bound_.begin(); other != bound_.end();) {
        const bool isInTheWay = other->first != id && other->second.path == *path;
        if (isInTheWay) TakeEdits(other->first, other->second), isLeftBehind = false;
        other = isInTheWay ? bound_.erase(other) : std::next(other);
    }

    const std::string folder = ModWorkspacePaths::FolderOf(*path);
    Bound& bound = bound_[id] = {*path, store_.TryGet(id), store_.FilesOf(id)};
    if (isLeftBehind) KeepOthers(*path, bound);
    workspace_.Write(*path, *bound.source);
    for (const std::string& file : workspace_.FilesUnder(folder))
        if (!bound.files.contains(file.substr(folder.size()))) workspace_.Delete(file);
    for (const auto& [name, content] : bound.files) workspace_.Write(folder + name, content);
    return path;
}

void ModWorkspaceSync::KeepOthers(const std::string& path, const Bound& fresh) {
    const std::optional<std::string> source = workspace_.ReadOrNull(path);
    if (!source || !replacing) return;
    const std::string folder = ModWorkspacePaths::FolderOf(path);
    TextMap files;
    for (const std::string& file : workspace_.FilesUnder(folder))
        files[file.substr(folder.size())] = workspace_.ReadOrNull(file).value_or("");
    if (source != fresh.source || files != fresh.files) replacing(path, *source, files);
}

void ModWorkspaceSync::RemoveScriptFiles(const std::string& path) {
    for (const std::string& file : workspace_.FilesUnder(ModWorkspacePaths::FolderOf(path))) workspace_.Delete(file);
    if (workspace_.Exists(path)) workspace_.Delete(path);
}

void ModWorkspaceSync::BindMissing(const std::vector<std::string>& ids) {
    for (const std::string& id : ids)
        if (const auto path = BoundPath(id); !path || !workspace_.Exists(*path)) BindEntry(id);
}

void ModWorkspaceSync::Unbind(const std::string& id) {
    const auto found = bound_.find(id);
    if (found == bound_.end()) return;
    const std::string path = found->second.path;
    bound_.erase(found);
    if (!IsBoundElsewhere(path, id)) RemoveScriptFiles(path);
}

std::string ModWorkspaceSync::EntryIdForFile(std::string_view file) const {
    std::string path(file);
    std::ranges::replace(path, '\\', '/');
    path.erase(0, path.find_first_not_of('/'));
    if (path.empty()) return "";
    for (const auto& [id, bound] : bound_) {
        const std::string folder = ModWorkspacePaths::FolderOf(bound.path);
        if (store_.PathOf(id) && (path == bound.path || path.ends_with("/" + bound.path) || path.starts_with(folder) ||
                                  path.contains("/" + folder)))
            return id;
    }
    return "";
}

bool ModWorkspaceSync::Update(double unscaledTime) {
    if (unscaledTime < nextCheck_) return false;
    nextCheck_ = unscaledTime + IntervalSeconds;
    Sync();
    return true;
}

void ModWorkspaceSync::TakeEdits(const std::string& id, Bound& bound) {
    const auto edited = workspace_.ReadOrNull(bound.path);
    if (edited && bound.source && edited != bound.source) store_.Set(id, *edited), bound.source = edited;
    const std::string folder = ModWorkspacePaths::FolderOf(bound.path);
    std::set<std::string> names;
    for (const auto& [name, content] : bound.files) names.insert(name);
    for (const std::string& file : workspace_.FilesUnder(folder)) names.insert(file.substr(folder.size()));
    for (const std::string& name : names)
        if (auto content = workspace_.ReadOrNull(folder + name); content != At(bound.files, name))
            store_.SetFile(id, name, std::move(content));
}

void ModWorkspaceSync::Sync() {
    std::vector<std::string> renamed;
    for (const auto& [id, bound] : bound_)
        if (const auto path = store_.PathOf(id); path && path != bound.path) renamed.push_back(id);
    for (const std::string& id : renamed) BindEntry(id);

    for (auto& [id, bound] : bound_) {
        const auto source = store_.TryGet(id);
        if (!source) continue;  // it has left the level, and its files become a draft
        const auto text = workspace_.ReadOrNull(bound.path);
        if (text && text != bound.source) store_.Set(id, *text);
        else if (source != bound.source) workspace_.Write(bound.path, *source);
        bound.source = store_.TryGet(id);
        SyncFiles(id, bound);
    }
}

void ModWorkspaceSync::SyncFiles(const std::string& id, Bound& bound) {
    const std::string folder = ModWorkspacePaths::FolderOf(bound.path);
    const TextMap inLevel = store_.FilesOf(id);
    std::set<std::string> names;
    for (const TextMap* files : {&std::as_const(bound.files), &inLevel})
        for (const auto& [name, content] : *files) names.insert(name);
    for (const std::string& file : workspace_.FilesUnder(folder)) names.insert(file.substr(folder.size()));
    for (const std::string& name : names) {
        const auto text = workspace_.ReadOrNull(folder + name), before = At(bound.files, name), now = At(inLevel, name);
        if (text != before) store_.SetFile(id, name, text);
        else if (now && now != before) workspace_.Write(folder + name, *now);
        else if (!now && before) workspace_.Delete(folder + name);
    }
    bound.files = store_.FilesOf(id);
}

}  // namespace game
