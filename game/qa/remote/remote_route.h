#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/task.h"
#include "game/framework/io/json.h"

namespace game {

// What a tester asks of the running game. A value may stand in the address or in the body: ?id=12 or {"id":12}.
struct RemoteRequest {
    std::string method, path;  // "GET", "/watch/poll"
    std::string body;
    std::string host{};     // where it was asked, such as 192.168.0.12:47701; empty: not by HTTP
    bool fromAfar = false;  // the player has let the tester in, and may end that at any time

    RemoteRequest(std::string method, std::string_view target, std::string body);

    bool Has(std::string_view key) const;
    std::string Text(std::string_view key, std::string_view otherwise = {}) const;
    double Number(std::string_view key, double otherwise = 0) const;
    int Int(std::string_view key, int otherwise = 0) const {
        return int(std::clamp(Number(key, otherwise), double(INT32_MIN), double(INT32_MAX)));
    }
    bool Flag(std::string_view key, bool otherwise = false) const;
    Json Member(std::string_view key) const;  // from the body, the member with everything in it; from the address, a text

private:
    std::vector<std::pair<std::string, std::string>> query_;
    Json::Map json_;
};

struct RemoteReply {
    int status = 200;
    std::string type = "application/json", body;

    RemoteReply(const Json& answer, int status = 200) : status(status), body(answer.Serialize()) {}
    RemoteReply(std::string type, std::string body) : type(std::move(type)), body(std::move(body)) {}
};

// Each service adds the paths that it answers, on the main thread. What it throws becomes {"ok":false,"error":...}.
//     static Json GetScenes(const RemoteRequest&) { ... }
//     const RemoteRoute scenes{"GET /scenes", &GetScenes};
class RemoteRoute {
public:
    using Answer = Json (*)(const RemoteRequest&);
    using SlowAnswer = engine::Task<RemoteReply> (*)(RemoteRequest);

    RemoteRoute(std::string_view methodAndPath, Answer);
    RemoteRoute(std::string_view methodAndPath, SlowAnswer);

    static engine::Task<RemoteReply> Ask(RemoteRequest);
    static Json List();

private:
    static const RemoteRoute* Find(std::string_view method, std::string_view path);

    std::string_view name_;
    Answer answer_ = nullptr;
    SlowAnswer slowAnswer_ = nullptr;
    const RemoteRoute* next_;
};

}  // namespace game
