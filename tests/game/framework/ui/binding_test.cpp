#include "game/framework/ui/binding/data_binding.h"
#include "game/framework/ui/binding/mutable_delegate.h"
#include "game/framework/ui/binding/relays.h"
#include "tests/engine/core/logged.h"
#include "tests/game/framework/ui/widget_stage.h"

using namespace engine;

namespace game {

class PlaceBinding final : public DataBinding<Ref<Transform>> {
public:
    static void Describe(Type<PlaceBinding>& t) { t.Name("PlaceBinding"), DescribeBinding(t); }
};
class WithPlace final : public Behaviour, public IModuleBindings {
public:
    Value TryGetModule(const TypeRecord& type) const override { return GetObject().Get(type); }
    static void Describe(Type<WithPlace>& t) { t.Name("WithPlace").Base<Behaviour>().Base<IModuleBindings>(); }
};

class BindingTest : public WidgetStage {};

TEST(ObservableValueTest, TellsOnlyOfWhatItsComparerCallsAChange) {
    ObservableValue<int> tens(1, [](int a, int b) { return a / 10 == b / 10; });
    const Heard<int> heard(tens.onValueChanged);
    for (const int value : {5, 12, 19, 3}) tens.SetValue(value);
    EXPECT_EQ(heard, (std::vector{12, 3}));
}

TEST(MutableDelegateTest, ACallReachesThoseWhoWereThereWhenItBegan) {
    using enum MutableDelegateFlags;
    for (const MutableDelegateFlags flags : {None, DisableLocking, Unordered}) {
        MutableDelegate<Delegate<>> list(4, flags);
        std::string heard;
        const auto saying = [&](char letter) { return Delegate<>([&heard, letter] { heard += letter; }); };
        const Delegate<> b = saying('b');
        const Delegate<> a([&] {
            heard += 'a';
            list.Remove(a), list.Remove(b), list.Add(saying('d'));
        });
        for (const auto& listener : {a, b, Delegate<>(), saying('c')}) list.Add(listener);
        list.Invoke();
        heard += ' ';
        list.Invoke();
        EXPECT_EQ(heard, "abc cd");
    }
}

TEST_F(BindingTest, ABindingTakesItsTypeOrAModuleOfIt) {
    const Logged expected;
    auto& binding = Make<PlaceBinding>();
    const auto& record = Make<WithPlace>();
    const Counted typed(binding.onValueChange), typeless(binding.onValueChangedTypeless);
    for (int twice = 0; twice < 2; twice++) binding.CastAndBind(&record);
    binding.BindValue(7);
    EXPECT_EQ(binding.Value().Get(), &record.GetTransform());
    binding.BindValue({});
    EXPECT_FALSE(binding.Value());
    EXPECT_EQ(std::pair(typed.count, typeless.count), std::pair(2, 2));
}

TEST_F(BindingTest, RelaysCarryAValueToAView) {
    auto& source = Make<TypelessDataBinding>();
    auto& date = Make<DateTimeBind>();
    date.dateTimeDisplay = &Area({}, {}).GetObject().Add<canvas::Label>();
    date.format = "yyyy";
    auto& test = Make<ArithmeticEvent>();
    test.operation = ArithmeticEvent::Operator::LessThan;
    test.dateTimeTicks = DateTime::From({.year = 2030}).ticks;
    const Counted early(test.pass), late(test.fail);
    source.onValueChange.Wire({&date, "CastAndBind", {}});
    date.onBindDateTime.Wire({&test, "EvaluateDateTime", {}});
    for (const int year : {2029, 2031, 2031}) source.SetValue(DateTime::From({.year = year}));
    Frame();
    EXPECT_EQ(date.dateTimeDisplay->text, "2031");
    EXPECT_EQ(std::pair(early.count, late.count), std::pair(1, 1));
}

}  // namespace game
