#include "game/framework/events/tagged_events.h"

#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

static std::vector<TaggedEventBase*> registry;

void TaggedEventBase::OnAwake() {
    tag_ = eventTag;
    registry.push_back(this);
}
void TaggedEventBase::OnDestroy() { std::erase(registry, this); }

List<Ref<TaggedEventBase>> TaggedEventBase::Get(std::string_view tag) {
    List<Ref<TaggedEventBase>> found;
    for (TaggedEventBase* component : registry)
        if (component->tag_ == tag) found.push_back(component);
    return found;
}

void TaggedEvents::LogTogether(std::vector<std::exception_ptr> failures) {
    Log::Exception(std::make_exception_ptr(AggregateError(std::move(failures))));
}

void TaggedEventBase::Describe(Type<TaggedEventBase>& t) {
    t.Name("VYRGames.TaggedEventSystem.TaggedEventBase").Base<Behaviour>();
    t.Field("m_eventTag", &TaggedEventBase::eventTag);
}
void TaggedEvent::Describe(Type<TaggedEvent>& t) {
    t.Name("VYRGames.TaggedEventSystem.TaggedEvent").Base<TaggedEventBase>();
    t.Field("m_evt", &TaggedEvent::evt);
}
void TaggedEventBool::Describe(Type<TaggedEventBool>& t) {
    t.Name("VYRGames.TaggedEventSystem.TaggedEventBool").Base<TaggedEventBase>();
    t.Field("m_evt", &TaggedEventBool::evt);
}
void TaggedEventString::Describe(Type<TaggedEventString>& t) {
    t.Name("VYRGames.TaggedEventSystem.TaggedEventString").Base<TaggedEventBase>();
    t.Field("m_evt", &TaggedEventString::evt);
}

}  // namespace game
