#include "engine/app/together/seat.h"

#include <sys/prctl.h>

#include <csignal>
#include <deque>

#include "engine/app/tour_player.h"

namespace engine {

static Seat* current = nullptr;

// A line to the referee's relay.
class Seat::Thread final : public Line {
public:
    explicit Thread(Seat& seat) : seat_(seat), number_(++seat.lastLine_) {
        seat_.lines_[number_] = this;
        seat_.notes_.push_back({Note::Kind::Opened, number_});
    }
    ~Thread() override {
        seat_.lines_.erase(number_);
        seat_.notes_.push_back({Note::Kind::Closed, number_});
    }

    void Send(int channel, bool reliable, Span packet) override {
        seat_.notes_.push_back({Note::Kind::Packet, number_, channel, reliable, {packet.begin(), packet.end()}});
    }
    std::optional<Arrival> Take() override {
        if (arrivals.empty()) return {};
        Arrival next = std::move(arrivals.front());
        arrivals.pop_front();
        return next;
    }
    bool Lost() const override { return isDown && arrivals.empty(); }

    std::deque<Arrival> arrivals;
    bool isDown = false;

private:
    Seat& seat_;
    const int number_;
};

Seat::Seat(int socket) : post_(socket) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // otherwise, a game that hangs would outlive its referee
    current = this;
    Line::standIn = [this](const std::string&) { return std::make_unique<Thread>(*this); };
}

Seat::~Seat() {
    post_.Send(notes_);  // sends the notes that are still waiting
    Line::standIn = {};
    current = nullptr;
}

Seat* Seat::Current() { return current; }

double Seat::NextFrame() {
    constexpr double kFrame = 1 / 60.0;
    if (over_) return kFrame;
    notes_.push_back({.kind = Note::Kind::Truth, .bytes = std::exchange(truth_, {})});
    auto answer = post_.Send(std::exchange(notes_, {})) ? post_.Receive() : std::nullopt;
    over_ = !answer;
    shown_.clear();
    if (answer)
        for (Note& note : *answer) Take(note);
    return std::exchange(frames_, 1) * kFrame;
}

void Seat::Take(Note& note) {
    const auto line = lines_.find(note.number);
    switch (note.kind) {
        case Note::Kind::Frames: frames_ = note.number; return;
        case Note::Kind::Step: step_ = AsText(note.bytes); return;
        case Note::Kind::Truth: shown_[note.number] = std::move(note.bytes); return;
        case Note::Kind::End: over_ = true; return;
        case Note::Kind::Closed:
            if (line != lines_.end()) line->second->isDown = true;
            return;
        case Note::Kind::Packet:
            if (line != lines_.end()) line->second->arrivals.push_back({note.channel, std::move(note.bytes)});
            return;
        default: throw Error("The referee said what only games say");
    }
}

Task<bool> Seat::Play(Path pictures) {
    bool good = true;
    for (; !over_; co_await engine::NextFrame()) {
        if (step_.empty()) continue;
        const std::string failure = co_await PlayStep(std::exchange(step_, {}), pictures);
        good &= failure.empty();
        const Span text = AsBytes(failure);
        notes_.push_back({.kind = Note::Kind::Done, .bytes = {text.begin(), text.end()}});
    }
    co_return good;
}

}  // namespace engine
