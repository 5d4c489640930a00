#include "engine/core/task.h"
#include "engine/core/time.h"
#include "tests/engine/scene/stage.h"

namespace engine {
namespace {

struct Guard {
    int* ended;
    ~Guard() { ++*ended; }
};

class Worker : public Behaviour {
public:
    static inline int living = 0, ended = 0;
    int steps = 0, calls = 0;
    Routine routine;

    Worker() { living++; }
    ~Worker() override { living--; }

    Task<> Count() {
        const Guard guard{&ended};
        for (;;) {
            steps++;
            co_await NextFrame();
        }
    }
    Task<> Outer() {
        const Guard guard{&ended};
        co_await Inner();
        steps = -1;  // never reached, since Inner stops it
    }
    Task<> Inner() {
        const Guard guard{&ended};
        co_await NextFrame();
        routine.Stop();
        steps++;
        co_await NextFrame();
        steps = -1;
    }
    Task<> EndHost() {
        const Guard guard{&ended};
        co_await NextFrame();
        DestroyNow(&GetObject());
        steps++;
        co_await NextFrame();
        steps = -1;
    }
    Task<> Outlive(int* seen) {
        co_await Quiet(GameSeconds(10, Life()));
        *seen = IsDestroyed() ? steps : -1;
    }
    Task<> Fail() {
        co_await NextFrame();
        throw InvalidOperation("as asked");
    }
    void Call() { calls++; }
    void CallOnce() {
        calls++;
        CancelCalls(&Worker::CallOnce);
    }

    static void Describe(Type<Worker>& t) { t.Name("Test.Worker").Base<Behaviour>(); }
};

class RoutineTest : public SceneTest {
protected:
    Ref<Worker> worker_ = &SceneObject::Create("worker").Add<Worker>();
    RoutineTest() { Worker::ended = 0; }
};

TEST_F(RoutineTest, EndsWithWhatRunsIt) {
    const auto stops = {
        +[](Worker& w) { w.SetEnabled(false); }, +[](Worker& w) { w.GetObject().SetActive(false); },
        +[](Worker& w) { w.StopRoutines(); },    +[](Worker& w) { w.routine.Stop(); },
        +[](Worker& w) { DestroyNow(&w); },
    };
    int ended = 0;
    for (auto* const stop : stops) {
        Worker& w = SceneObject::Create("w").Add<Worker>();
        w.routine = w.StartRoutine(w.Count());
        EXPECT_EQ(w.steps, 1);
        Frames(2);
        EXPECT_EQ(w.steps, 3);
        EXPECT_TRUE(w.routine.Running());
        stop(w);
        EXPECT_FALSE(w.routine.Running());
        EXPECT_EQ(Worker::ended, ++ended);
        EXPECT_EQ(w.steps, 3);
    }
    Frames(1);
}

TEST_F(RoutineTest, StopsItselfFromWithin) {
    worker_->routine = worker_->StartRoutine(worker_->Outer());
    Frames(3);
    EXPECT_EQ(worker_->steps, 1);
    EXPECT_EQ(Worker::ended, 2);
}

TEST_F(RoutineTest, DestroysItsHost) {
    worker_->StartRoutine(worker_->EndHost());
    Frames(3);
    EXPECT_TRUE(worker_.IsDestroyed());
    EXPECT_EQ(Worker::ended, 1);
    EXPECT_EQ(Worker::living, 0);
}

TEST_F(RoutineTest, ReadsFieldsOfADestroyedHost) {
    worker_->steps = 42;
    int seen = 0;
    worker_->Outlive(&seen).Forget();
    DestroyNow(&worker_->GetObject());
    Frames(3);
    EXPECT_EQ(seen, 42);
    EXPECT_EQ(Worker::living, 0);
}

TEST_F(RoutineTest, FailureIsLogged) {
    const Routine routine = worker_->StartRoutine(worker_->Fail());
    Frames(2);
    EXPECT_FALSE(routine.Running());
    EXPECT_EQ(std::exchange(faults_, {}).size(), 1u);
}

TEST_F(RoutineTest, TimedCallsKeepTheirPace) {
    for (const int rate : {12, 60, 240}) {
        Worker& w = SceneObject::Create("w").Add<Worker>();
        w.Behaviour::Call(&Worker::Call, 0.1, 0.1);
        w.SetEnabled(false);  // its routines continue
        Frames(rate * 10, 1.0 / rate);
        EXPECT_EQ(w.calls, 100) << rate;
        w.CancelCalls();
        Frames(rate, 1.0 / rate);
        EXPECT_EQ(w.calls, 100) << rate;
    }
}

TEST_F(RoutineTest, TimedCallCancelsItself) {
    worker_->Behaviour::Call(&Worker::CallOnce, 0, 0.001);
    worker_->Behaviour::Call(&Worker::Call, 0.5);
    Frames(40);
    EXPECT_EQ(worker_->calls, 2);
    Time::SetScale(0);
    worker_->Behaviour::Call(&Worker::Call, 0.1);
    Frames(100);
    EXPECT_EQ(worker_->calls, 2);
    Time::SetScale(1);
    Frames(10);
    EXPECT_EQ(worker_->calls, 3);
}

}  // namespace
}  // namespace engine
