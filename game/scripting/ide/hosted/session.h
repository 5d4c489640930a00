#pragma once

#include <chrono>
#include <condition_variable>
#include <random>

#include "engine/core/event.h"
#include "engine/net/running.h"
#include "game/scripting/ide/hosted/assistant_desk.h"

namespace game {

// One connection to the editor service. For another attempt, make a new one. Calls block; any thread may abort.
class IHostedTransport {
public:
    virtual ~IHostedTransport() = default;

    virtual bool Connect(const std::string& server) = 0;
    virtual bool Send(const std::string& text) = 0;    // false: the line is over
    virtual std::optional<std::string> Receive() = 0;  // none: the connection is closed
    virtual void Abort() = 0;
};

struct HostedSessionOptions {
    std::string server;  // "ws://localhost:7470/ws/game"
    std::string gameId{"krb"}, bundleId{}, gameVersion{}, platform{};
    // These functions are called on a thread of the session.
    std::function<TextMap()> files{};                                // the files that the service gets first
    std::function<std::string()> objectsJson{};                      // the objects that scripts can find: "[...]"
    std::function<std::unique_ptr<IHostedTransport>()> transport{};  // empty: a WebSocket

    // These are in seconds.
    double watchdog = 35, pingInterval = 15, handshake = 35;
    double backoffBase = 0.5, backoffCap = 30, giveUpAfter = 30;
    std::size_t logLines = 500;  // the most lines that are kept until the service has them

    // The wait before an attempt: twice as long each time, and up to half shorter by chance.
    double Backoff(int attempt, double chance01) const;
};

struct HostedStatus {
    enum State { Idle, Connecting, Connected, Waiting, Rejected, Unreachable, Ended, Stopped };

    State state = Idle;
    std::string code{}, url{};        // shown to the player, for connecting the page
    int64_t expiresAt = 0;            // the time at which the service gives another code, in its own units; 0: never
    std::string sessionId{};          // the service's name for this game
    int reconnects = 0;               // how often the line broke, and came back with its pairing
    bool attached = false;            // true: a page is open
    std::string reason{}, message{};  // why it was rejected or ended: a word for programs, and a text for the player

    bool IsOver() const { return state >= Rejected; }
    bool operator==(const HostedStatus&) const = default;
};

// The game's line to the service that shows the editor's page. It comes back by itself after a break, with its pairing.
// Its functions are set before Start, and run on its threads, several at once.
class HostedSession : public std::enable_shared_from_this<HostedSession> {
public:
    using Handler = std::function<IdeReply(const std::string& method, const std::string& path, const std::string& body)>;

    static std::shared_ptr<HostedSession> Create(HostedSessionOptions);  // ArgumentError for a bad game id
    ~HostedSession();

    Handler requestHandler;
    std::function<void(const std::string& path, const std::string& content)> fileChanged;
    std::function<void(const std::string& path)> fileDeleted;
    AssistantDesk desk;

    engine::Event<const HostedStatus&> changed;  // another state, code or page. On the main thread

    void Start();           // may be called again after the session has ended
    void Stop();            // says goodbye, and waits for its threads
    void DropConnection();  // closes the connection as if the network had failed

    // These can be called on any thread.
    HostedStatus Status() const;
    void Log(std::string_view level, std::string_view message);
    void PushFile(const std::string& path, const std::string& content);
    void DeleteFile(const std::string& path);
    void Sync(const TextMap& files, bool replace);  // replace: deletes all other files
    void PushObjects();                             // asks for the objects first, then sends them
    void PushRunState(std::string json);            // kept for the next connection, too
    void PushDevice(std::string_view json);         // tells the page what the player's screen is like
    void RequestNewCode();                          // the new code arrives through `changed`

private:
    explicit HostedSession(HostedSessionOptions options) : options_(std::move(options)) {}

    struct Line {
        std::shared_ptr<IHostedTransport> transport;
        std::chrono::steady_clock::time_point heard;
    };
    struct Outgoing {
        std::string text;
        bool keep;
    };
    struct LogLine {
        int64_t sequence;
        std::string level, message, time;
        int dropped = 0;  // how many lines this one stands for
    };
    enum class Outcome { Broken, Retry, Over };
    using Message = Json::Map;

    void Run();
    Outcome Attempt();
    Message Greeting() const;
    std::optional<Message> Receive(IHostedTransport&);
    Outcome Handle(const Message&);
    // Sends what waits, and pings; ends a connection that is silent for too long
    void Write(std::shared_ptr<IHostedTransport>);
    void SendKept();

    void Answer(const Message&);
    void RunAssistant(const Message& request);
    void CancelAssistant();

    // Sent by a thread of the connection. `keep`: if that breaks first, the next connection sends it
    void Send(const Message&, bool keep = false);
    void Begin(std::function<void()>);                    // runs on a new thread, which Stop waits for
    void Set(const std::function<void(HostedStatus&)>&);  // changes the status, and tells the main thread
    bool Pause(double seconds);                           // waits; false: the session is being stopped
    Message ToMessage(const LogLine&) const;
    void Acknowledge(int64_t sequence);

    const HostedSessionOptions options_;
    std::unique_ptr<engine::Running> registered_;
    mutable std::mutex lock_;
    std::condition_variable changed_;
    int threads_ = 0;
    bool running_ = false, stopping_ = false, connected_ = false;
    HostedStatus status_;
    Line line_;
    std::string resumeToken_, runState_;
    std::deque<LogLine> log_;
    int64_t lastLine_ = 0;
    std::deque<Outgoing> outgoing_;
    bool writing_ = false;
    std::vector<std::string> kept_;  // results of the assistant, which must not be lost
};

}  // namespace game
