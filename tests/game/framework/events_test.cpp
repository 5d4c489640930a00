#include "engine/core/error.h"
#include "engine/scene/scene_object.h"
#include "game/framework/diagnostics/bug.h"
#include "game/framework/events/destroy_callback.h"
#include "game/framework/events/tagged_events.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class EventsTest : public EngineTest {
protected:
    Logged logged_;
    std::string calls_;
    std::vector<Subscription> listening_;

    template <class T, class F> T& Tagged(const char* tag, F handler) {
        SceneObject& object = SceneObject::Create(tag);
        object.SetActive(false);
        T& component = object.Add<T>();
        component.eventTag = tag;
        listening_.push_back(component.evt.Add(handler));
        object.SetActive(true);
        return component;
    }
};

TEST_F(EventsTest, TagsReachComponentsThatTakeTheArgument) {
    Tagged<TaggedEvent>("Reset", [&] { calls_ += "plain "; });
    auto& withBool = Tagged<TaggedEventBool>("Reset", [&](bool on) { calls_ += on ? "on " : "off "; });
    Tagged<TaggedEventString>("FireworkTrigger", [&](const std::string& moment) { calls_ += moment; });
    EXPECT_TRUE(TaggedEvents::Invoke("Reset"));
    EXPECT_TRUE(TaggedEvents::Invoke("Reset", true));
    EXPECT_TRUE(TaggedEvents::Invoke("FireworkTrigger", "Overtime"));
    EXPECT_FALSE(TaggedEvents::Invoke("reset"));
    EXPECT_EQ(calls_, "plain on Overtime");
    DestroyNow(&withBool.GetObject());
    EXPECT_FALSE(TaggedEvents::Invoke("Reset", true));
}

TEST_F(EventsTest, HandlersOfATagMayRaiseDestroyAndFail) {
    TaggedEvent* last = nullptr;
    Tagged<TaggedEvent>("Disable", [&] {
        calls_ += 'a';
        TaggedEvents::Invoke("Reset", false);
        DestroyNow(last);
        throw Error("It burns");
    });
    Tagged<TaggedEventBool>("Reset", [&](bool) { calls_ += 'b'; });
    Tagged<TaggedEvent>("Disable", [&] { calls_ += 'c'; });
    last = &Tagged<TaggedEvent>("Disable", [&] { calls_ += 'd'; });
    EXPECT_TRUE(TaggedEvents::Invoke("Disable"));
    EXPECT_EQ(calls_, "abc");
    EXPECT_EQ(logged_.messages, "AggregateError: 1 failures\n");
}

TEST_F(EventsTest, DestroyCallbacksRunOnceAndAtOnceWhenLate) {
    SceneObject& object = SceneObject::Create("Watched");
    const Ref<SceneObject> watched = &object;
    const auto note = [&](char letter) {
        return [&, letter](const Ref<SceneObject>& gone) {
            EXPECT_EQ(gone, watched);
            calls_ += letter;
        };
    };
    AddDestroyCallback(watched, note('a'));
    AddDestroyCallback(watched, [&](const Ref<SceneObject>& gone) {
        EXPECT_TRUE(gone) << "it still exists";
        AddDestroyCallback(gone, note('b'));
    });
    AddDestroyCallback(watched, note('c'));
    EXPECT_EQ(object.GetAll<Behaviour>().size(), 1u);
    Destroy(&object);
    EXPECT_EQ(calls_, "");
    Frame();
    EXPECT_EQ(calls_, "abc");
    AddDestroyCallback(watched, note('d'));
    EXPECT_EQ(calls_, "abcd");
    EXPECT_THROW(AddDestroyCallback(nullptr, note('e')), NullArgument);
}

TEST_F(EventsTest, BreadcrumbsSayWhatHappened) {
    Bug::Breadcrumb("loaded");
    Bug::Breadcrumb("loaded", {{"level", "Arena"}, {"seconds", 1.5}, {"first", true}, {"cars", 3}});
    EXPECT_EQ(logged_.messages,
              "[BREADCRUMB] loaded [No Dictionary]\n"
              "[BREADCRUMB] loaded {\"level\": \"Arena\", \"seconds\": 1.500, \"first\": true, \"cars\": 3}\n");

    const std::size_t before = Bug::OnBreadcrumb.Previous().size();
    Bug::Breadcrumb(std::make_exception_ptr(
        AggregateError({std::make_exception_ptr(Error("one")), std::make_exception_ptr(std::runtime_error("two"))})));
    const auto trail = Bug::OnBreadcrumb.Previous();
    ASSERT_EQ(trail.size(), before + 3);
    for (int i = 0; i < 3; i++) {
        EXPECT_EQ(trail[before + i].message, "Caught-Exception");
        EXPECT_EQ(trail[before + i].metadata[1].second.Text(), (std::array{"one", "two", "2 failures"}[i]));
    }

    for (int i = 0; i < 2000; i++) Bug::Breadcrumb(std::to_string(i));
    EXPECT_EQ(Bug::OnBreadcrumb.Previous().size(), Subscriber<Bug::BreadcrumbArgs>::kKept);
    EXPECT_EQ(Bug::OnBreadcrumb.Previous().back().message, "1999");
}

struct Garage {
    static std::string Open() { return Bug::Line("opened"); }
};
TEST_F(EventsTest, LinesSayWhereTheyComeFrom) {
    const std::string line = Garage::Open();
    EXPECT_TRUE(line.starts_with("events_test.cpp:Open:")) << line;
    EXPECT_TRUE(line.ends_with(" opened"));
    EXPECT_EQ(logged_.messages, line + "\n");
}

}  // namespace game
