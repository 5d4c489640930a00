#pragma once

#include "game/scripting/host/loader.h"
#include "game/scripting/ide/api_reference.h"
#include "game/scripting/ide/commands.h"
#include "game/scripting/ide/library.h"
#include "game/scripting/ide/request.h"

namespace game {

// The settings of a script, for the editor's Properties. Answers are JSON; none: this script can't do that.
class IIdePropertyHandler {
public:
    virtual ~IIdePropertyHandler() = default;

    virtual std::optional<std::string> Get(const std::string& path) = 0;
    virtual std::optional<std::string> Set(const std::string& request) = 0;
    virtual std::optional<std::string> Pick(const std::string& request) = 0;  // waits until the player has picked an object
    virtual std::optional<std::string> Select(const std::string& request) = 0;
};

// How a game sets up the script editor. Functions are called on worker threads, take and give JSON, and may be missing.
struct IdeOptions {
    using Handler = std::function<std::string(const std::string& request)>;
    using Provider = std::function<std::string()>;

    std::string rootLabel{}, title{"Scripting IDE"}, scriptExtension{".cs"};
    bool readOnly = false;

    // Lets a browser on this machine connect. Off by default.
    bool listen = false;
    int port = 0, tries = 1;  // 0: any free one. Else as many are tried, upwards from there
    std::string bindAddress{"127.0.0.1"};

    ModScriptLoader loader{};

    std::vector<IdeEventDescriptor> eventCatalog{};
    ApiTypes apiReferenceTypes{};
    TextMap apiReferenceDescriptions{}, apiReferenceExamples{};
    std::function<std::optional<IdeLayout>()> layout{};  // asked anew each time: its templates may change
    IdeLibrarySources librarySources{};

    std::vector<IdeCommand> commands{};
    Handler commandHandler{};
    Handler entryHandler{};   // makes, renames and removes the scripts of a level
    bool entryLevel = false;  // true: the handler above also knows the level that the scripts are in
    std::shared_ptr<IIdePropertyHandler> properties{};
    Provider runStateProvider{};
    Provider objectCatalogProvider{};  // a list of the level's objects
    Handler attachHandler{};           // gives an object a script, by the object's id: see ScriptBehaviourManager
    std::function<IdeReply(const std::string& method, const std::string& path, const std::string& body)> assistantHandler{};
    // Answers requests of the document designer, which begin with "/api/ui/"
    std::function<IdeReply(const IdeRequest&)> designer{};
};

}  // namespace game
