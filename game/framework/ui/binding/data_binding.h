#pragma once

#include <optional>
#include <string>

#include "engine/core/date_time.h"
#include "engine/core/log.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/framework/ui/binding/observable_value.h"

namespace engine::ui::canvas {
class Label;
}

// Components that hold one value for a view. T is a plain value, a Ref or a shared_ptr that the registry knows. A class for
// a certain T names itself, and lets its base add the rest:
//     void LevelBinding::Describe(Type<LevelBinding>& t) { t.Name("LevelBinding"), DescribeBinding(t); }
namespace game {

// A record that also offers parts of other types.
class IModuleBindings {
public:
    virtual engine::Value TryGetModule(const engine::TypeRecord&) const = 0;  // none: the data has no part of this type

    static void Describe(engine::Type<IModuleBindings>&);

protected:
    ~IModuleBindings() = default;
};

namespace DataBindUtil {

template <class T> inline constexpr bool kMayBeNone =
    std::is_base_of_v<engine::ObjectRef, T> || requires(T pointer) { pointer.use_count(); };

template <class T> std::optional<T> Exactly(const engine::Value& o) {
    if constexpr (std::same_as<T, engine::Value>) {
        return o;
    } else if constexpr (kMayBeNone<T>) {
        engine::Value copy = o;
        const T found = engine::detail::Pass<T>::From(copy);
        return found ? std::optional(found) : std::nullopt;
    } else {
        return o.As<T>() ? std::optional(*o.As<T>()) : std::nullopt;
    }
}

// The value itself if it has this type, or else its module of this type.
template <class T> std::optional<T> TryCast(const engine::Value& o) {
    if (auto itself = Exactly<T>(o)) return itself;
    const auto* modules = o.To<IModuleBindings>();
    if (!modules) return std::nullopt;
    return Exactly<T>(modules->TryGetModule(engine::RecordOf<typename engine::detail::Pass<T>::Type>()));
}
template <class T> T Cast(const engine::Value& o) { return TryCast<T>(o).value_or(T{}); }

}  // namespace DataBindUtil

template <class T = void> class DataBinding;

// A binding whose type one does not know.
template <> class DataBinding<void> : public engine::Behaviour {
public:
    engine::WiredEvent<engine::Value> onValueChangedTypeless;  // raised before the typed event

    virtual engine::Value GetBoundValue() const = 0;
    virtual void BindValue(const engine::Value&) = 0;  // what does not fit is logged
    template <class T> T ValueAs() const { return DataBindUtil::Cast<T>(GetBoundValue()); }

    static void Describe(engine::Type<DataBinding>&);
};

template <class T> class DataBinding : public DataBinding<> {
public:
    bool dispatchRegardlessOfChanged = false;
    engine::WiredEvent<T> onValueChange;

    const T& Value() const { return value_; }
    void SetValue(T value) {
        const auto equal = [this](const T& a, const T& b) { return AreEqual(a, b); };
        if (!SetPropertyUtility::Set(value_, std::move(value), equal) && !dispatchRegardlessOfChanged) return;
        onValueChangedTypeless.Raise(GetBoundValue());
        onValueChange.Raise(value_);
    }
    void CastAndBind(const engine::Value& o) { SetValue(DataBindUtil::Cast<T>(o)); }

    engine::Value GetBoundValue() const override { return engine::detail::Pass<T>::Into(value_); }
    void BindValue(const engine::Value& o) override {
        if (auto value = DataBindUtil::Exactly<T>(o)) SetValue(std::move(*value));
        else if (DataBindUtil::kMayBeNone<T> && o.IsNone()) SetValue(T{});
        else engine::Log::Error("Cannot set value ", this);
    }

    void LogValueToConsole() const {
        const engine::Value value = GetBoundValue();
        const std::string type(engine::RecordOf<typename engine::detail::Pass<T>::Type>().Name());
        engine::Log::Info("Printing ObjectProxy<" + type + "> value: " + (value.IsNone() ? "<NULL>" : value.Text()), this);
    }

protected:
    virtual bool AreEqual(const T& a, const T& b) const { return a == b; }

    template <class Self> static void DescribeBinding(engine::Type<Self>& t) {
        t.template Base<DataBinding<>>();
        t.Field("m_dispatchRegardlessOfChanged", &DataBinding::dispatchRegardlessOfChanged);
        t.Field("m_onValueChange", &DataBinding::onValueChange);
        t.Property("Value", &DataBinding::Value, &DataBinding::SetValue);
        t.Method("CastAndBind", &DataBinding::CastAndBind);
        t.Method("LogValueToConsole", &DataBinding::LogValueToConsole);
    }

private:
    T value_{};
};

// A binding that can hold a value of any type.
class TypelessDataBinding final : public DataBinding<engine::Value> {
public:
    // none: values are compared as usual
    void SetEqualityComparer(EqualityComparer<engine::Value> cmp) { cmp_ = std::move(cmp); }

    static void Describe(engine::Type<TypelessDataBinding>&);

private:
    bool AreEqual(const engine::Value& a, const engine::Value& b) const override { return cmp_ ? cmp_(a, b) : a == b; }

    EqualityComparer<engine::Value> cmp_;
};

// Fills a view from one piece of content. Until there is any, it shows T's default.
template <class T> class BaseContentDataBinder : public engine::Behaviour {
public:
    engine::WiredEvent<> postBind;

    const T& BoundContent() const { return bound_; }
    void Bind(T content) {
        if (!SetPropertyUtility::Set(bound_, std::move(content))) return;
        didBind_ = true;
        RebindCurrent();
    }
    void CastAndBind(const engine::Value& o) { Bind(DataBindUtil::Cast<T>(o)); }
    void RebindCurrent() { ExecuteBindingLogic(bound_); }

    void OnStart() override {
        if (!didBind_) BindData(T{});
    }

protected:
    virtual void BindData(const T&) = 0;
    void ExecuteBindingLogic(const T& content) {
        BindData(content);
        postBind.Raise();
    }

    template <class Self> static void DescribeBinding(engine::Type<Self>& t) {
        t.template Base<Behaviour>();
        t.Field("m_postBind", &BaseContentDataBinder::postBind);
        t.Method("Bind", &BaseContentDataBinder::Bind);
        t.Method("CastAndBind", &BaseContentDataBinder::CastAndBind);
        t.Method("RebindCurrent", &BaseContentDataBinder::RebindCurrent);
    }

private:
    T bound_{};
    bool didBind_ = false;
};

class DateTimeBind final : public BaseContentDataBinder<engine::DateTime> {
public:
    enum class Kind { Source, Utc, Local };

    Kind kind = Kind::Source;
    std::string format;  // see FormatDate
    engine::Ref<engine::ui::canvas::Label> dateTimeDisplay;
    engine::WiredEvent<engine::DateTime> onBindDateTime;

    static void Describe(engine::Type<DateTimeBind>&);

private:
    void BindData(const engine::DateTime&) override;
    std::string TextOf(engine::DateTime) const;
};
void Describe(engine::Type<DateTimeBind::Kind>&);

}  // namespace game
