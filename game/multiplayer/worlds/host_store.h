#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/core/task.h"
#include "game/multiplayer/worlds/stored_files.h"
#include "game/online/worlds/build_plot_client.h"

namespace game {

// Loads and saves a world with the backend. Every peer has one, so that any can go on as the host; only the host saves. It
// may outlive the session, so that a save which has begun can finish.
class BuildHostStore final : public std::enable_shared_from_this<BuildHostStore> {
public:
    enum class Outcome { Loaded, FrameDamaged, Unreachable };
    enum class Trouble {  // why changes aren't stored at the moment. The numbers travel
        None,
        NoAnswer,
        NoRoom,
        WorldFull,
        ShareFull,   // all that is kept on the server for the world's owner
        NotAllowed,  // the host may no longer save
    };

    explicit BuildHostStore(std::string worldId) : worldId(std::move(worldId)) {}

    const std::string worldId;
    // These are known once the world is loaded.
    std::string ownerObjectId;
    bool buildingDisabled = false, noBuildDuringEvents = false;
    std::optional<int> restores;  // how often the world was put back to an older state; nothing until it is loaded
    int damagedFrameRevision = 0;
    bool isTooLarge = false;             // so its largest files were left out, and count as damaged
    std::vector<std::string> lostPlots;  // who had one until the world was put back to a state from before
    bool isOutdated = false;             // the world was put back to an older state: nothing from here is saved any more
    WorldRecord record;
    int64_t storedEdit = 0;  // the backend has all changes up to this one
    Trouble trouble = Trouble::None;
    std::function<void(const WorldTrees&)> onLearned;  // called with what other players have saved since

    engine::Task<Outcome> Load();  // loads everything or nothing, except that damaged files are left out
    engine::Task<bool> Save();     // false: some changes haven't been saved
    void Changed();                // call it after each change of the record
    void TakeOver();               // on a new host: reads what the last one has saved or still saves, and saves the rest
    void Tick();                   // on the host: saves soon after a change, and tries again
    engine::Task<> Flush();        // call it before the host leaves: waits until all is saved, or two minutes have passed

private:
    enum class Sent {
        Stored,
        Refused,     // there is no room
        Incomplete,  // the backend lacks earlier additions, and wants all
        Unsure,      // no answer came, or somebody else has saved: the world has to be read again
    };
    struct Stored {
        int revision = 0;
        FileSize size = {};
        bool isDeleted = false;  // a plot that was taken away. If it comes back, all is stored anew
    };

    void NoteLostPlots(const std::vector<BuildPlotState>&);
    engine::Task<bool> SaveScope(std::string scope);
    engine::Task<bool> DeleteUnread();
    engine::Task<Sent> Send(std::string scope, engine::Bytes, bool isWhole);
    engine::Task<Sent> SendPlot(std::string plotId, engine::Bytes, bool isWhole, int revision);
    Sent HowItFailed(const std::exception_ptr&);  // and notes what the builders should read
    bool HasWorked(const Response<>&);
    engine::Task<Sent> DefinePlot(PlotArea);

    std::map<std::string, Stored> stored_;            // what the backend has of each scope
    std::map<std::string, std::string> definitions_;  // for each plot, the definition that the backend has
    bool takesAdditions_ = false;                     // older backends don't
    bool loaded_ = false, saving_ = false, unsaved_ = false;
    Trouble refusal_ = Trouble::None;  // of the present save
    double changedAt_ = 0, unsavedSince_ = 0, savingSince_ = 0, retryAt_ = 0;
    double loadedAt_ = 0, lastHostSavesUntil_ = 0;
    int failures_ = 0;
};

}  // namespace game
