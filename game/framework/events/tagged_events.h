#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

// Signals to objects that nobody holds. The author of a scene gives a component a tag and wires what shall happen; the game
// raises the tag:
//     TaggedEvents::Invoke("Reset", true);
namespace game {

// Can be found by its tag from when its object is first active until it is destroyed, also while it is switched off.
class TaggedEventBase : public engine::Behaviour {
public:
    std::string eventTag;

    void OnAwake() override;
    void OnDestroy() override;

    static engine::List<engine::Ref<TaggedEventBase>> Get(std::string_view tag);  // in the order in which they came

    static void Describe(engine::Type<TaggedEventBase>&);

private:
    std::string tag_;  // the tag under which it is registered
};

template <class... A> class TaggedEventOf : public TaggedEventBase {
public:
    engine::WiredEvent<A...> evt;
};

class TaggedEvent final : public TaggedEventOf<> {
public:
    static void Describe(engine::Type<TaggedEvent>&);
};
class TaggedEventBool final : public TaggedEventOf<bool> {
public:
    static void Describe(engine::Type<TaggedEventBool>&);
};
class TaggedEventString final : public TaggedEventOf<std::string> {
public:
    static void Describe(engine::Type<TaggedEventString>&);
};

namespace TaggedEvents {

void LogTogether(std::vector<std::exception_ptr> failures);

// Reaches the components of this tag whose events take these arguments, and gives whether any did it without a failure.
// What handlers throw is logged, and does not stop the others.
template <class... A> bool InvokeWith(std::string_view tag, const A&... arguments) {
    bool invoked = false;
    std::vector<std::exception_ptr> failures;
    for (const auto& component : TaggedEventBase::Get(tag)) {
        auto* fitting = dynamic_cast<TaggedEventOf<A...>*>(component.Get());  // an earlier handler may have destroyed it
        if (!fitting) continue;
        try {
            fitting->evt.Raise(arguments...);
            invoked = true;
        } catch (...) {
            failures.push_back(std::current_exception());
        }
    }
    if (!failures.empty()) LogTogether(std::move(failures));
    return invoked;
}

inline bool Invoke(std::string_view tag) { return InvokeWith(tag); }
inline bool Invoke(std::string_view tag, bool argument) { return InvokeWith(tag, argument); }
inline bool Invoke(std::string_view tag, const std::string& argument) { return InvokeWith(tag, argument); }
inline bool Invoke(std::string_view tag, const char* argument) { return InvokeWith(tag, std::string(argument)); }

}  // namespace TaggedEvents
}  // namespace game
