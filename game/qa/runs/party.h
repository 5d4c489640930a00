#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "game/framework/io/json.h"

namespace game {

// Lets the games of one test exchange messages. The games don't know each other: the program that started the test reads
// from each game's status what it offers and waits for, and answers (see server/qa/party).
class Party {
public:
    void Share(std::string key, std::string value) { shares_[std::move(key)] = std::move(value); }

    // A waiting step asks each frame. What has come once stays for the whole run.
    const std::string* Received(const std::string& key);
    void StopWaiting(const std::string& key) { awaited_.erase(key); }

    void Reach(std::string barrier) { barrier_ = std::move(barrier), passed_ = false; }
    bool HasPassed() const { return passed_; }
    void LeaveBarrier() { barrier_.reset(), passed_ = false; }

    void Take(const Json::Map& answer);       // {"acked":["code"],"values":{"code":"1234"},"barriers":["ready"]}
    std::optional<Json::Map> Status() const;  // {"share":{...},"wait":[...],"barrier":"ready"}; none: it has nothing to say

    std::string Filled(std::string line) const;  // with what was received in place of its key: "type ${code}"

private:
    std::map<std::string, std::string> shares_, received_;
    std::set<std::string> awaited_;
    std::optional<std::string> barrier_;
    bool passed_ = false;
};

}  // namespace game
