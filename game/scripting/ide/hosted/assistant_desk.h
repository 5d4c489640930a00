#pragma once

#include <deque>
#include <map>
#include <memory>
#include <mutex>

#include "engine/core/cancel.h"
#include "game/scripting/ide/request.h"

namespace game {

// Writes scripts for the page.
class IIdeAssistant {
public:
    virtual ~IIdeAssistant() = default;

    using Progress = std::function<void(std::string_view stage, std::string_view text)>;
    // Blocks its thread until the answer for the page is there. What it throws ends the request without one.
    virtual Json::Map Handle(const Json::Map& request, const Progress&, const engine::Cancel&) = 0;
};

// Where the page begins and cancels requests to the assistant, at "/api/ai". Any thread.
class AssistantDesk {
public:
    std::shared_ptr<IIdeAssistant> assistant;  // set before the first request

    static bool IsMeant(std::string_view path) { return path == "/api/ai" || path.starts_with("/api/ai?"); }

    IdeReply Answer(const std::string& method, const std::string& path, const Json& body, bool& accepted);
    std::optional<Json::Map> Run(const Json::Map& accepted, const IIdeAssistant::Progress&);  // blocks until it has ended
    void CancelAll();

private:
    std::mutex lock_;
    std::map<std::string, engine::CancelSource> asked_;
};

// Like AssistantDesk, but for a page that the game itself serves: the page repeats its request until the answer is there.
class LocalAssistant : public std::enable_shared_from_this<LocalAssistant> {
public:
    explicit LocalAssistant(std::shared_ptr<IIdeAssistant> assistant) { desk_.assistant = std::move(assistant); }

    IdeReply Answer(const std::string& method, const std::string& path, const std::string& body);
    void Stop() { desk_.CancelAll(); }

private:
    struct News {
        std::string id;
        Json::List steps{};
        Json result{};
    };
    void Run(const Json::Map& request);
    void Tell(const std::string& id, const std::function<void(News&)>&);

    AssistantDesk desk_;
    std::mutex lock_;
    std::deque<News> news_;
};

}  // namespace game
