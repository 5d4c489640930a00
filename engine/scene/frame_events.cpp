#include "engine/scene/frame_events.h"

#include <algorithm>
#include <bit>

#include "engine/core/loop.h"
#include "engine/core/turns.h"
#include "engine/scene/component_class.h"
#include "engine/scene/timed_calls.h"

namespace engine {

static uint32_t EventsOf(const Behaviour& behaviour) {
    return detail::ComponentClass::Of(behaviour).events & detail::kForAll;
}

FrameEvents& FrameEvents::Get() {
    static FrameEvents& events = *new FrameEvents;
    return events;
}

FrameEvents::FrameEvents() {
    stages_[0] = Loop::Add(Turns::kOnPhysics, [this] { RunStage<&Behaviour::OnPhysics>(); });
    stages_[1] = Loop::Add(Turns::kOnUpdate, [this] {
        RunStage<&Behaviour::OnUpdate>();
        TimedCalls::Get().Run();
    });
    stages_[2] = Loop::Add(Turns::kOnLateUpdate, [this] { RunStage<&Behaviour::OnLateUpdate>(); });
}

template <auto event> void FrameEvents::RunStage() {
    LetIn();
    TellAll<event>();
}

void FrameEvents::Join(Behaviour& behaviour) {
    constexpr int kOrderBits = 16;
    const uint64_t order = uint64_t(detail::ComponentClass::Of(behaviour).order + (1 << (kOrderBits - 1)));
    behaviour.turn_ = (order << (64 - kOrderBits)) + ++lastNumber_;
    joining_.push_back({behaviour.turn_, &behaviour});
}

void FrameEvents::Leave(Behaviour& behaviour) {
    for (uint32_t events = EventsOf(behaviour); events; events &= events - 1) {
        Queue& queue = queues_[std::countr_zero(events)];
        const auto turn = std::ranges::lower_bound(queue.turns, behaviour.turn_, {}, &Turn::number);
        if (turn == queue.turns.end() || turn->behaviour != &behaviour) continue;  // the behaviour hasn't got its place yet
        turn->behaviour = nullptr;
        queue.holes = true;
    }
    behaviour.turn_ = 0;
}

// Behaviours that start during a stage take part from the next stage on.
void FrameEvents::LetIn() {
    if (joining_.empty()) return;
    std::swap(joining_, starting_);
    std::ranges::sort(starting_, {}, &Joining::number);

    const auto stillRuns = [](const Joining& j) { return j.behaviour && j.behaviour.Get()->turn_ == j.number; };
    for (const Joining& joining : starting_) {
        if (!stillRuns(joining) || joining.behaviour->started_) continue;
        joining.behaviour->started_ = true;
        TellOne<&Behaviour::OnStart>(*joining.behaviour);
    }

    std::size_t before[32];
    for (int event = 0; event < 32; event++) before[event] = queues_[event].turns.size();
    for (const Joining& joining : starting_) {
        if (!stillRuns(joining)) continue;
        for (uint32_t events = EventsOf(*joining.behaviour); events; events &= events - 1)
            queues_[std::countr_zero(events)].turns.push_back({joining.number, joining.behaviour.Get()});
    }
    for (int event = 0; event < 32; event++) {
        auto& turns = queues_[event].turns;
        const auto added = turns.begin() + std::ptrdiff_t(before[event]);
        if (added != turns.begin() && added != turns.end() && added->number < added[-1].number)
            std::ranges::sort(turns, {}, &Turn::number);
    }
    starting_.clear();
}

int FrameEvents::Tell(int event, detail::EventCall run, const void* call) {
    Queue& queue = queues_[event];
    int told = 0;
    queue.walks++;
    for (std::size_t i = 0, end = queue.turns.size(); i < end; i++) {
        Behaviour* const behaviour = queue.turns[i].behaviour;
        if (!behaviour) continue;
        detail::Tell(*behaviour, event, run, call);
        told++;
    }
    queue.walks--;
    if (queue.holes && queue.walks == 0) {
        std::erase_if(queue.turns, [](const Turn& turn) { return !turn.behaviour; });
        queue.holes = false;
    }
    return told;
}

}  // namespace engine
