#include <gtest/gtest.h>

#include "engine/core/error.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/framework/core/config.h"
#include "game/framework/core/context.h"
#include "game/framework/core/error_display.h"
#include "game/framework/core/progress.h"
#include "game/framework/core/response.h"
#include "game/framework/core/task_queue.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/core/token_bucket.h"
#include "game/framework/core/version.h"
#include "game/framework/core/waits.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/localization/localization_service.h"
#include "game/framework/localization/localizer.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class CoreTest : public EngineTest {
protected:
    CoreTest() : EngineTest({.content = {"tests/game/framework/texts"}, .pictures = false}) {}
    Logged logged_;
};

// ---- Results

TEST_F(CoreTest, ResponsesHandOnWhatWentWrong) {
    const SceneObject& object = SceneObject::Create("Truck");
    const Response<int> failed(Error("Too hot"), &object);
    const Response<std::string> other = failed.Typeless();
    EXPECT_FALSE(other.Success());
    EXPECT_EQ(MessageOf(other.Exception()), "Too hot");
    EXPECT_THROW(other.Throw(), Error);
    EXPECT_TRUE(other.LogException());
    EXPECT_EQ(logged_.messages, "Error: Too hot\n");
    EXPECT_FALSE(failed.Cast([](int) { return ADD_FAILURE(), 1; }).Success());

    EXPECT_EQ(Response<int>(2).Cast([](int value) { return value * 2.5; }).Value(), 5.0);
    Response<>().Throw();
    EXPECT_FALSE(Response<>().LogException()) << "a failure may have nothing to say";
    EXPECT_FALSE(Response<int>(Response<>::Successful()).Success()) << "there is no value";
}

TEST_F(CoreTest, ShowsFailuresAsAsked) {
    CancelSource source;
    Response<> cancelled;
    EXPECT_FALSE(Response<>::CheckCancelled(source.Token(), cancelled));
    source.Request();
    EXPECT_TRUE(Response<>::CheckCancelled(source.Token(), cancelled));

    const auto failure = std::make_exception_ptr(Error("Too hot"));
    using enum ErrorDisplayOptions;
    const std::tuple<ErrorDisplayOptions, bool, bool> cases[] = {{None, false, false},
                                                                 {Canceled, true, false},
                                                                 {AllOthers, false, true},
                                                                 {All, true, true},
                                                                 {All & ~Canceled, false, true}};
    for (const auto& [options, showsCancelled, showsOthers] : cases) {
        EXPECT_EQ(ShouldDisplay(options, cancelled.Exception()), showsCancelled);
        EXPECT_EQ(ShouldDisplay(options, failure), showsOthers);
        EXPECT_FALSE(ShouldDisplay(options, nullptr));
    }
}

// ---- Services and settings

struct IHorn {
    virtual ~IHorn() = default;
};
struct Horn : IHorn {};

TEST_F(CoreTest, ProgressIsTheWeightedMeanOfItsParts) {
    const auto whole = ProgressEvent::CreateTracker("Load");
    std::vector<float> heard;
    whole->onProgress = [&](float done) { heard.push_back(done); };
    const auto small = whole->RegisterEvent("Small", 1), large = whole->RegisterEvent("Large", 3);
    small->SetProgress(7);
    small->SetProgress(1);
    large->RegisterEvent("Half of it", 1)->SetProgress(0.5f);
    EXPECT_EQ(heard, (std::vector<float>{0, 0, 0.25f, 0.25f, 0.625f}));
    EXPECT_THROW(large->SetProgress(1), Error);
}

TEST_F(CoreTest, ContextFindsWhoServes) {
    Context context(false);
    EXPECT_EQ(context.Get<IHorn>(), nullptr);
    EXPECT_EQ(logged_.messages, "IoCExceptionTypeNotBound: Unable to find type binding for game::IHorn.\n");
    EXPECT_EQ(context.TryGet<IHorn>(), nullptr);

    const auto horn = std::make_shared<Horn>();
    context.Bind<IHorn>(horn);
    EXPECT_EQ(context.Get<IHorn>(), horn);
    EXPECT_EQ(context.TryGet<Horn>(), nullptr) << "only the exact type counts";
    context.Bind<IHorn>([] { return std::make_shared<Horn>(); });
    EXPECT_NE(context.Get<IHorn>(), context.Get<IHorn>());
    context.Bind<IHorn>([]() -> std::shared_ptr<IHorn> { throw Error("No air"); });
    EXPECT_THROW(context.Get<IHorn>(), IoCBindingActivationException);
    EXPECT_THROW(context.Bind<IHorn>(std::shared_ptr<IHorn>()), NullArgument);

    EXPECT_NE(context.Get<ILocalizer>(), nullptr) << "there is always one";
    EXPECT_EQ(context.Get<ILocalizer>(), context.Get<ILocalizer>());
}

TEST_F(CoreTest, ContextTellsWhenSomebodyServes) {
    const auto waiting = Context::WaitFor<IHorn>();
    Run(0.3);
    EXPECT_FALSE(waiting.Done());
    Context::Current().Bind<IHorn>(std::make_shared<Horn>());
    Run(0.3);
    EXPECT_TRUE(waiting.Done());
}

struct MissingConfig : Config {
    static void Describe(Type<MissingConfig>& t) { t.Name("Test.MissingConfig").Base<Config>(); }
};

TEST_F(CoreTest, ConfigLoadsByType) {
    EXPECT_EQ(Config::Get<LanguageConfig>().supportedLanguages.size(), 4u);
    EXPECT_EQ(&Config::Get<LanguageConfig>(), Config::TryGet<LanguageConfig>());
    EXPECT_EQ(Config::TryGet<MissingConfig>(), nullptr);
    EXPECT_EQ(logged_.messages, "");
    try {
        Config::Get<MissingConfig>();
        FAIL();
    } catch (const InvalidOperation& error) {
        EXPECT_STREQ(error.what(), "Unable to load Config of type Test.MissingConfig.");
    }
}

// ---- Time

// Jobs that write a letter into a log when they start, and end when the test says so.
struct Jobs {
    TaskQueue queue;
    std::string begun;
    std::vector<Promise<>> gates;

    Promise<> Add(char letter) {
        gates.emplace_back();
        return queue.Enqueue([this, letter, gate = gates.back()] {
            begun += letter;
            return Wait(gate);
        });
    }
    static Task<> Wait(Promise<> gate) { co_await gate; }
};

TEST_F(CoreTest, TaskQueueRunsOneJobAfterTheOther) {
    Jobs jobs;
    const Promise<> a = jobs.Add('a'), b = jobs.Add('b'), c = jobs.Add('c');
    EXPECT_EQ(jobs.begun, "a");
    jobs.gates[0].TryFail(std::make_exception_ptr(Error("It burns")));
    EXPECT_EQ(jobs.begun, "ab") << "a failed job does not stop the next";
    jobs.gates[1].TryCancel();
    EXPECT_EQ(jobs.begun, "abc");
    EXPECT_TRUE(b.Done());
    EXPECT_FALSE(c.Done());
    jobs.gates[2].TrySet();
    EXPECT_TRUE(c.Done());
}

TEST_F(CoreTest, TaskQueueDropsWhatHasNotBegun) {
    Jobs jobs;
    const Promise<> a = jobs.Add('a'), b = jobs.Add('b');
    const Promise<> cleared = jobs.queue.Clear();
    EXPECT_TRUE(b.Done());
    EXPECT_FALSE(cleared.Done());
    jobs.Add('c');
    jobs.gates[0].TryCancel();
    EXPECT_TRUE(cleared.Done());
    EXPECT_EQ(jobs.begun, "ac") << "also when the running job was cancelled";
    jobs.gates[2].TrySet();
    EXPECT_TRUE(jobs.queue.Clear().Done());
}

TEST_F(CoreTest, TimeYielderWaitsOnlyWhenTheTimeIsUp) {
    Loop::SetDeterministic(false);
    static int items;
    items = 0;
    const Task<> quick = [] static -> Task<> {
        TimeYielder yielder(60);
        while (items < 1000) items += 1 + co_await yielder.YieldOptional();
    }();
    EXPECT_TRUE(quick.Done());
    items = 0;
    const Task<> slow = [] static -> Task<> {
        TimeYielder yielder(0);
        for (; items < 3; items++) EXPECT_TRUE(co_await yielder.YieldOptional());
    }();
    for (int frame = 0; frame <= 3; frame++, Frame()) EXPECT_EQ(items, frame);
}

TEST_F(CoreTest, TheNewestTimeScaleCounts) {
    std::vector<float> changes;
    const Subscription listening = Timescale::OnTimescaleChange.Add([&](float scale) { changes.push_back(scale); });
    const auto scale = [] { return Frame(), Time::Scale(); };
    Timescale::TimescaleSource slow = Timescale::Set(0.5f), pause = Timescale::Set(0);
    EXPECT_EQ(Time::Scale(), 1) << "until late in the frame";
    EXPECT_EQ(scale(), 0);
    pause.Cancel();
    EXPECT_EQ(scale(), 0.5);
    pause = Timescale::Set(0.25f);
    slow.Cancel();
    EXPECT_EQ(scale(), 0.25);
    pause = {};
    EXPECT_EQ(scale(), 1);
    EXPECT_EQ(changes, (std::vector{0.f, 0.5f, 0.25f, 1.f}));

    Time::SetScale(2);
    EXPECT_EQ(scale(), 1);
    EXPECT_EQ(logged_.messages, "An external source has set timescale to 2 when it should be 1.\n");

    const Subscription broken = Timescale::OnTimescaleChange.Add([](float) { throw Error("It burns"); });
    pause = Timescale::Set(0);
    EXPECT_EQ(scale(), 0);
    pause.Cancel();
    EXPECT_EQ(scale(), 1);
}

// ---- Versions and tokens

TEST(Version, ReadsWhatItCan) {
    const std::pair<const char*, const char*> cases[] = {{"1.4.2.57-beta", "1.4.2.57-beta"},
                                                         {"1.4.2", "1.4.2.0"},
                                                         {"1.4", "1.4.0.0"},
                                                         {"1.2.3.x", "1.2.0.0"},
                                                         {"1.x.3", "1.0.0.0"},
                                                         {"x.2", "0.0.0.0"},
                                                         {"7", "0.0.0.0"},
                                                         {"-3.1", "-3.1.0.0"},
                                                         {"1.2.3.4.5", "1.2.0.0"},
                                                         {"", "0.0.0.0"},
                                                         {"1.2-a-b", "1.2.0.0-a-b"}};
    for (const auto& [text, full] : cases) EXPECT_EQ(Version(text).Full(), full) << text;
    EXPECT_EQ(Version("1.2", "main").ToString(), "Version 1.2.0.0 (branch:main)");
    EXPECT_EQ(Version("1.2").ToString(), "Version 1.2.0.0");
    EXPECT_EQ(Version("1.2.3.4").CompareTo(Version("1.2.4.3")), 1) << "the build counts before the revision";
    EXPECT_EQ(Version("1.2.3.4").CompareTo(Version("1.2.4.3"), 2), 0);
}

TEST(TokenBucket, IsOnWhileAnybodyHoldsAToken) {
    TokenBucket bucket;
    std::string changes;
    const Subscription listening = bucket.onStateChanged.Add([&](bool on) { changes += on ? '+' : '-'; });
    TokenBucket::Token a = bucket.ObtainToken(), b = bucket.ObtainToken();
    a.Dispose();
    a.Dispose();
    EXPECT_TRUE(bucket.AnyTokensActive());
    b = {};
    EXPECT_EQ(changes, "+-");
}

}  // namespace game
