#pragma once

#include <map>
#include <memory>

#include "engine/app/together/post.h"
#include "engine/core/path.h"
#include "engine/core/task.h"
#include "engine/net/session/line.h"

namespace engine {

// One game's place in a tour with several players. The referee says when its frames come and which steps it takes, and
// all its lines to relays lead to the referee.
class Seat : public std::enable_shared_from_this<Seat> {
public:
    explicit Seat(int socket);
    ~Seat();

    double NextFrame();  // tells what happened in the last one, and waits for the others. Gives the seconds since then
    Task<bool> Play(Path pictures);  // takes the referee's steps until it ends the tour. False: a step has failed

    // For checks of what one player sees of another. `Shown` holds what each player's game passed to `Show` in the frame
    // before.
    static Seat* Current();  // nullptr: this game is alone
    void Show(Bytes truth) { truth_ = std::move(truth); }
    const std::map<int, Bytes>& Shown() const { return shown_; }

private:
    class Thread;

    void Take(Note&);

    Post post_;
    std::vector<Note> notes_;
    std::map<int, Thread*> lines_;
    int lastLine_ = 0;
    int frames_ = 1;
    std::string step_;
    bool over_ = false;
    Bytes truth_;
    std::map<int, Bytes> shown_;
};

}  // namespace engine
