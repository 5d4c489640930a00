#pragma once

#include "game/scripting/ide/library.h"

namespace game {

// Scripts that were removed from a level, or left in the workspace by another. They stay on this device, under "Drafts/",
// until their author takes them into a level again.
class ModDrafts final : public IIdeLibrarySource {
public:
    // Puts a draft into the level; "mode" or "mod". Gives the id of the new entry, or nothing.
    using AddEntry = std::function<std::optional<std::string>(std::string_view kind, std::string source, std::string name,
                                                              TextMap files)>;

    // Files that are deleted from `mirrored` also disappear from the editor's page.
    ModDrafts(IScriptWorkspace& local, IScriptWorkspace& mirrored, AddEntry add)
        : local_(local), mirrored_(mirrored), add_(std::move(add)) {}

    // Main thread.
    // Makes drafts of files that belong to no entry of the level
    void MoveStrayFiles(const std::vector<std::string>& entryPaths);
    void Save(std::string_view path, std::string source, const TextMap& files);
    std::optional<std::string> Add(std::string_view path, std::string name);

    const Card& About() const override;
    std::vector<IdeLibraryItem> List(std::string_view query) override;
    std::optional<IdeLibraryItem> Item(std::string_view id) override;

private:
    using Files = std::vector<std::pair<std::string, std::string>>;  // what follows the draft's name, and the content
    bool WriteDraft(std::string_view folder, const std::string& name, const Files&);

    IScriptWorkspace &local_, &mirrored_;
    const AddEntry add_;
};

}  // namespace game
