#pragma once

#include <map>

#include "game/framework/core/response.h"
#include "game/online/backend/parse_user.h"

namespace game {

// A game mode or a mod that a player wrote and uploaded. Only the server writes the record.
class CommunityGameMode final : public engine::Parse::Record {
public:
    static constexpr int ScriptApiVersion = 1;
    static constexpr double TimeoutSeconds = 30;
    static constexpr const char *ModeKind = "mode", *ModKind = "mod";

    enum class Sort { Recent, Popular };
    struct PropertyEntry {  // a setting that the script offers to makers of levels
        std::string key, label, type;
        bool required = false;
    };
    struct Page {
        std::vector<std::shared_ptr<CommunityGameMode>> modes;
        std::string nextPageToken;  // empty on the last
    };
    struct Upload {
        std::string objectId;  // empty: uploads a new script
        std::string basedOn;   // the edition that the player has seen last; empty for a new script
        // The id that a new script gives itself. If the answer to its first upload is lost, the server recognises it by this
        std::string ownId;
        std::string kind = ModeKind, name, description, source, scope;
        std::map<std::string, std::string> files;
        std::vector<engine::Parse::Data> propertySchema, tags;
        int aiTrucks = 0;
        bool isPublished = false;
    };

    const std::string& Name() const { return (*this)["Name"].Text(); }
    const std::string& Description() const { return (*this)["Description"].Text(); }
    const std::string& Source() const { return (*this)["Source"].Text(); }
    const std::string& Scope() const { return (*this)["Scope"].Text(); }
    std::string Kind() const { return (*this)["Kind"].To<std::string>().value_or(ModeKind); }
    bool IsMod() const { return Kind() == ModKind; }
    int AiTrucks() const { return (*this)["AiTrucks"].Int(); }
    int Version() const { return (*this)["Version"].Int(); }
    // Changes with each upload. Versions are counted anew by a server that was put back to an older state
    std::string Edition() const;
    int UseCount() const { return (*this)["UseCount"].Int(); }
    bool IsPublished() const { return (*this)["IsPublished"].Bool(); }
    std::shared_ptr<ParseUser> Owner() const { return (*this)["Owner"].As<ParseUser>(); }
    std::string OwnerUsername() const { return Owner() ? Owner()->Name() : ""; }
    bool IsOwnedByCurrentUser() const;
    std::map<std::string, std::string> Files() const;  // by a stranger's path: never use that on the disk
    std::vector<std::string> Tags() const;
    std::vector<PropertyEntry> PropertySchema() const;

    static engine::Task<Response<Page>> SearchAsync(std::string kind, std::string search, Sort, std::string filterOwnerId,
                                                    std::string pageToken, int count, engine::Cancel = {});
    static engine::Task<Response<std::shared_ptr<CommunityGameMode>>> FetchAsync(std::string objectId, engine::Cancel = {});
    // What this player has uploaded as this script before, from any copy of its level. null: nothing
    static engine::Task<Response<std::shared_ptr<CommunityGameMode>>> FetchOwnAsync(std::optional<std::string> objectId,
                                                                                    std::string ownId, engine::Cancel = {});
    struct Saved {
        std::string objectId, edition;
        int version = 0;
        bool isChangedSince = false;  // another machine has uploaded it since `basedOn`, so nothing was saved
    };
    static engine::Task<Response<Saved>> SaveAsync(Upload, engine::Cancel = {});
    static engine::Task<Response<engine::Parse::Map>> SetPublicAsync(std::string objectId, bool isPublic,
                                                                     engine::Cancel = {});
    static engine::Task<Response<std::map<std::string, int>>> LatestVersionsAsync(std::vector<std::string> objectIds,
                                                                                  engine::Cancel = {});
    static engine::Task<Response<engine::Parse::Map>> IncrementUsedAsync(std::string objectId, engine::Cancel = {});
    static engine::Task<Response<>> ReportAsync(std::string objectId, engine::Cancel = {});
};

}  // namespace game
