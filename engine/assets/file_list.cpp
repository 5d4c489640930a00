#include "engine/assets/file_list.h"

#include <algorithm>
#include <mutex>

#include "engine/core/log.h"

namespace engine {
namespace {

bool SameButCase(std::string_view a, std::string_view b) {
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; };
    return std::ranges::equal(a, b, {}, lower, lower);
}

}  // namespace

std::string_view PathPart(std::string_view name) {
    const std::size_t file = name.rfind('/') + 1, dot = name.rfind('.');  // without a folder, `file` is 0
    return name.substr(0, dot == name.npos || dot < file ? name.size() : dot);
}

void FileList::Mount(const Path& folder) {
    std::vector<std::pair<std::string, Path>> found;
    for (auto entry = std::filesystem::recursive_directory_iterator(folder); entry != end(entry); ++entry) {
        if (entry->path().filename().string().starts_with('.')) {
            if (entry->is_directory()) entry.disable_recursion_pending();
            continue;
        }
        if (entry->is_regular_file()) found.emplace_back(entry->path().lexically_relative(folder).generic_string(), *entry);
    }
    const std::lock_guard lock(mutex_);
    for (auto& [name, place] : found) places_.insert_or_assign(std::move(name), Place{std::move(place), false});
    warned_.clear();
}

void FileList::AddMade(std::string name, Path place) {
    const std::lock_guard lock(mutex_);
    Place& known = places_[std::move(name)];
    // Files that were written by hand take precedence
    if (known.path.empty() || known.isMade) known = {std::move(place), true};
}

void FileList::Clear() {
    const std::lock_guard lock(mutex_);
    places_.clear();
    warned_.clear();
}

Path FileList::Find(std::string_view name) const {
    const std::shared_lock lock(mutex_);
    const auto found = places_.find(name);
    return found == places_.end() ? Path() : found->second.path;
}

std::vector<std::string> FileList::At(std::string_view path) const {
    std::vector<std::string> names = Below(std::string(path) + ".");
    std::erase_if(names, [&](const std::string& name) { return PathPart(name) != path; });
    return names;
}

std::vector<std::string> FileList::Below(std::string_view beginning, Which which) const {
    std::vector<std::string> names;
    const std::shared_lock lock(mutex_);
    for (auto i = places_.lower_bound(beginning); i != places_.end() && i->first.starts_with(beginning); ++i)
        if (which == Which::All || i->second.isMade == (which == Which::Made)) names.push_back(i->first);
    return names;
}

void FileList::WarnOfCase(std::string_view path) {
    std::string_view like;
    const std::lock_guard lock(mutex_);
    if (!warned_.emplace(path).second) return;
    for (const auto& [name, place] : places_) {
        if (PathPart(name) == path) return;  // the path exists, but with another type of asset
        if (SameButCase(PathPart(name), path)) like = PathPart(name);
    }
    if (!like.empty()) Log::Warning("There is no " + std::string(path) + ", but " + std::string(like));
}

}  // namespace engine
