#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

#include "engine/core/task.h"
#include "engine/net/web_socket.h"

namespace game {

// The line by which testers far away look into this game: the same requests as at home, through their service. See
// server/qa/ask. It begins anew whenever it is lost, unless the service says that it never will take this game.
class IdeTunnel {
public:
    struct Config {
        std::string url, apiKey, deviceName, deviceId;  // ws://...
    };
    struct Visitor {
        std::string name, reason, urgency;  // for the player to read
    };
    explicit IdeTunnel(Config);
    ~IdeTunnel();

    // The game's connection to the testers' service. A tester's game has one from its start on; a player's gets one when
    // they let somebody in. Main thread.
    static void Open();                                   // does nothing if it is open already
    static void LetIn();                                  // the player has agreed to be looked in on, until they end it
    static void Close();                                  // ends all that testers see and do here, until it is opened again
    static bool IsConnected();                            // whether the service has accepted this game
    static bool IsOpenToVisitors(std::string_view path);  // also in a player's game, once they have been let in
    // True: whoever sits at this game has agreed already, and isn't asked. False: they are. Returns what was set before.
    static bool GrantConsent(bool);

private:
    struct Line {  // one connection to the service
        engine::WebSocket socket;
        std::mutex sending;
        std::atomic<double> heard = 0;  // when the service last said something, in seconds

        void Send(const std::string& text);
    };

    void Run(std::stop_token);
    void Live(const std::shared_ptr<Line>&);
    void KeepAlive(std::stop_token, const std::shared_ptr<Line>&);
    void OnMessage(const std::shared_ptr<Line>&, std::string_view text);
    static engine::Task<> Answer(std::shared_ptr<Line>, std::string id, std::string method, std::string path,
                                 std::string body, Visitor);

    Config config_;
    bool rejected_ = false;
    std::atomic<bool> registered_ = false;
    int failures_ = 0;  // how many times it has failed since the service last accepted the game
    double lostAt_ = 0;
    int lastCode_ = 0;
    std::string lastError_;
    std::mutex mutex_;
    std::condition_variable_any woken_;
    std::weak_ptr<Line> line_;
    std::jthread thread_;
};

}  // namespace game
