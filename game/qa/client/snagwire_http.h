#pragma once

#include <string>
#include <string_view>

#include "engine/net/web.h"

// The connection to the testers' service. Main thread.
namespace game::SnagwireHttp {

inline constexpr const char* kVersion = "0.8.271";  // version of the protocol between the game and the service

struct Result {
    int code = 0;  // 0: no answer
    std::string body;
    bool ok = false;  // whether the code is 200 to 299

    bool MayWorkLater() const { return code == 0 || code == 408 || code == 429 || code >= 500; }
};

inline constexpr double kPatience = 15;  // seconds to wait for an answer while a person is waiting, too

engine::Task<Result> Post(std::string path, const engine::Form&, double limit);  // seconds
engine::Task<Result> PostJson(std::string path, std::string json, double limit = kPatience);
engine::Task<Result> Get(std::string path, double limit = kPatience);

// Opens a file of the service in the player's browser, which gets a link of its own for it. Returns at once.
void OpenServerFile(std::string url);

// Identifies this machine to the service. It tells nothing about the machine, and gives no access to its files.
const std::string& DeviceId();
std::string DeviceName();  // the name that the machine's owner gave it

}  // namespace game::SnagwireHttp
