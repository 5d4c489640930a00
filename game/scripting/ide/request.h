#pragma once

#include "game/scripting/ide/workspace.h"

namespace game {

// One request from the editor's page.
struct IdeRequest {
    std::string method, path;
    TextMap query{};  // keys in small letters
    std::string body{};

    // The target is a path, perhaps with a query: "/api/file?path=Level%2FMods%2FA.cs".
    static IdeRequest Make(std::string_view method, std::string_view target, std::string_view body = {});
    std::string QueryValue(const std::string& name) const;  // "" if it is not there
};

struct IdeReply {
    int status = 200;
    std::string type, body;

    static IdeReply Of(const Json&, int status = 200);
    static IdeReply Error(int status, std::string_view message);
};

}  // namespace game
