#include "game/scripting/ide/mods/drafts.h"

#include "engine/core/log.h"
#include "game/scripting/ide/mods/workspace_paths.h"

namespace game {
namespace {

struct Place {
    std::string_view level, drafts, kind;
};
constexpr Place kPlaces[]{{ModWorkspacePaths::ModesFolder, "Drafts/Modes/", "mode"},
                          {ModWorkspacePaths::ModsFolder, "Drafts/Mods/", "mod"}};

const Place* PlaceOf(std::string_view path, std::string_view Place::* folder) {
    const auto found = std::ranges::find_if(kPlaces, [&](const Place& each) { return path.starts_with(each.*folder); });
    return found == std::end(kPlaces) ? nullptr : found;
}

std::string_view WithoutEnding(std::string_view name) {
    return name.ends_with(".cs") || name.ends_with(".CS") ? name.substr(0, name.size() - 3) : name;
}

// "B.cs" and "B/hud.uxml" belong to one script.
std::string DraftName(std::string_view rest) {
    const std::size_t slash = rest.find('/');
    return std::string(slash == rest.npos ? WithoutEnding(rest) : rest.substr(0, slash));
}

std::string TitleOf(std::string_view path) {
    std::string title(WithoutEnding(path.substr(path.rfind('/') + 1)));
    std::ranges::replace(title, '_', ' ');
    return title;
}

IdeLibraryItem ItemFor(const std::string& path, const Place& place) {
    const bool isMod = place.kind == "mod";
    return {.id = path,
            .title = TitleOf(path),
            .kind = std::string(place.kind),
            .group = isMod ? "Mods" : "Game modes",
            .description = "On this device, not in a level.",
            .icon = isMod ? "puzzle" : "trophy"};
}

}  // namespace

bool ModDrafts::WriteDraft(std::string_view folder, const std::string& name, const Files& files) {
    const std::string stem = std::string(folder) + name;
    std::string candidate = stem;
    const auto isThere = [&] {
        return std::ranges::all_of(
            files, [&](const auto& file) { return local_.ReadOrNull(candidate + file.first) == file.second; });
    };
    for (int number = 2; local_.Exists(candidate + ".cs") || !local_.FilesUnder(candidate + "/").empty(); number++) {
        if (isThere()) return true;  // a level that is opened again leaves the same scripts behind
        candidate = stem + "_" + std::to_string(number);
    }
    for (const auto& [ending, content] : files) local_.Write(candidate + ending, content);
    return isThere();
}

void ModDrafts::MoveStrayFiles(const std::vector<std::string>& entryPaths) {
    const auto isClaimed = [&](const std::string& file) {
        return std::ranges::any_of(entryPaths, [&](const std::string& path) {
            return file == path || file.starts_with(ModWorkspacePaths::FolderOf(path));
        });
    };
    for (const Place& place : kPlaces) {
        std::map<std::string, std::vector<std::string>> strays;
        for (const std::string& file : local_.FilesUnder(place.level))
            if (!isClaimed(file)) strays[DraftName(file.substr(place.level.size()))].push_back(file);
        for (const auto& [name, paths] : strays) {
            Files files;
            for (const std::string& path : paths)
                files.emplace_back(path.substr(place.level.size() + name.size()), local_.ReadOrNull(path).value_or(""));
            if (!WriteDraft(place.drafts, name, files)) {
                engine::Log::Error("A script that is in no level could not be kept as a draft: " + name);
                continue;
            }
            for (const std::string& path : paths) mirrored_.Delete(path);
        }
    }
}

void ModDrafts::Save(std::string_view path, std::string source, const TextMap& files) {
    const Place* const place = PlaceOf(path, &Place::level);
    if (!place) throw engine::InvalidOperation("No script of a level lies at " + std::string(path));
    Files all{{".cs", std::move(source)}};
    for (const auto& [name, content] : files) all.emplace_back("/" + name, content);
    WriteDraft(place->drafts, DraftName(path.substr(place->level.size())), all);
}

std::optional<std::string> ModDrafts::Add(std::string_view path, std::string name) {
    const Place* const place = PlaceOf(path, &Place::drafts);
    std::optional<std::string> source = place ? local_.ReadOrNull(path) : std::nullopt;
    if (!source) return std::nullopt;
    const std::string folder = ModWorkspacePaths::FolderOf(path);
    const std::vector<std::string> paths = local_.FilesUnder(folder);
    TextMap files;
    for (const std::string& file : paths) files[file.substr(folder.size())] = local_.ReadOrNull(file).value_or("");
    const auto id = add_(place->kind, std::move(*source), name.empty() ? TitleOf(path) : std::move(name), std::move(files));
    if (!id) return std::nullopt;
    for (const std::string& file : paths) local_.Delete(file);
    local_.Delete(path);
    return id;
}

const IIdeLibrarySource::Card& ModDrafts::About() const {
    static const Card card{"device", "On this device", "hard-drive",
                           "Game modes and mods you removed from a level, or left from other levels. Only on this device."};
    return card;
}

std::vector<IdeLibraryItem> ModDrafts::List(std::string_view query) {
    std::vector<IdeLibraryItem> items;
    for (const Place& place : kPlaces)
        for (const std::string& file : local_.FilesUnder(place.drafts)) {
            const std::string_view rest = std::string_view(file).substr(place.drafts.size());
            if (rest.contains('/') || WithoutEnding(rest) == rest) continue;
            if (IdeLibraryItem item = ItemFor(file, place); item.Matches(query)) items.push_back(std::move(item));
        }
    return items;
}

std::optional<IdeLibraryItem> ModDrafts::Item(std::string_view id) {
    const Place* const place = PlaceOf(id, &Place::drafts);
    std::optional<std::string> source = place ? local_.ReadOrNull(id) : std::nullopt;
    if (!source) return std::nullopt;
    IdeLibraryItem item = ItemFor(std::string(id), *place);
    const std::string stem(WithoutEnding(id.substr(id.rfind('/') + 1))), folder = ModWorkspacePaths::FolderOf(id);
    item.files.push_back({stem + ".cs", std::move(*source)});
    for (const std::string& file : local_.FilesUnder(folder))
        item.files.push_back({stem + "/" + file.substr(folder.size()), local_.ReadOrNull(file).value_or("")});
    return item;
}

}  // namespace game
