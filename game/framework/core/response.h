#pragma once

#include <concepts>
#include <exception>
#include <functional>
#include <type_traits>
#include <utility>

#include "engine/core/cancel.h"
#include "engine/core/object.h"
#include "engine/core/task.h"

namespace game {

template <class T = void> class Response;

// How an operation ended that may fail in the ordinary course of things: a download, a save, a call to the backend.
//     Task<Response<>> Save() {
//         ...
//         co_return Response<>::Successful();
//     }
// A failure carries what went wrong, unless there is nothing to say about it, and the object to log it against.
template <> class Response<void> {
public:
    Response() = default;  // a failure
    Response(std::exception_ptr exception, const engine::Object* context = nullptr)
        : context_(context), exception_(std::move(exception)) {}
    template <std::derived_from<std::exception> E> Response(E exception, const engine::Object* context = nullptr)
        : Response(std::make_exception_ptr(std::move(exception)), context) {}

    static Response Successful() {
        Response response;
        response.success_ = true;
        return response;
    }
    static Response Failure(const engine::Object* context = nullptr) { return {std::exception_ptr(), context}; }

    // True when nobody wants the work any more. Then `result` is what to return.
    static bool CheckCancelled(const engine::Cancel&, Response& result);

    bool Success() const { return success_; }
    const std::exception_ptr& Exception() const { return exception_; }
    bool LogException() const;  // false: there is no exception to log
    void Throw() const;         // throws the failure's exception, if there is one

private:
    engine::Ref<const engine::Object> context_;
    std::exception_ptr exception_;
    bool success_ = false;
};

// The same with a value. `co_return value;` succeeds, `co_return std::current_exception();` fails.
template <class T> class Response {
public:
    Response() = default;  // a failure
    Response(T result) : response_(Response<>::Successful()), value_(std::move(result)) {}
    Response(std::exception_ptr exception, const engine::Object* context = nullptr)
        : response_(std::move(exception), context) {}
    template <std::derived_from<std::exception> E> Response(E exception, const engine::Object* context = nullptr)
        : response_(std::move(exception), context) {}
    Response(Response<> failed);  // hands a failure on

    static Response Failure() { return {}; }

    bool Success() const { return response_.Success(); }
    const std::exception_ptr& Exception() const { return response_.Exception(); }
    bool LogException() const { return response_.LogException(); }
    void Throw() const { response_.Throw(); }

    const T& Value() const& { return value_; }  // T's default after a failure
    T&& Value() && { return std::move(value_); }
    const Response<>& Typeless() const { return response_; }
    operator Response<>() const { return response_; }

    // The same response with its value converted.
    template <std::invocable<const T&> F> auto Cast(F&& manipulator) const -> Response<std::invoke_result_t<F, const T&>> {
        if (!Success()) return response_;
        return std::invoke(std::forward<F>(manipulator), value_);
    }

private:
    Response<> response_;
    T value_{};
};

void ReportLostSuccess();  // a success without a value cannot become one with a value

template <class T> Response<T>::Response(Response<> failed) : response_(std::move(failed)) {
    if (!response_.Success()) return;
    ReportLostSuccess();
    response_ = {};
}

template <class T> engine::Task<Response<>> ToResponse(engine::Task<Response<T>> task) {
    co_return (co_await std::move(task)).Typeless();
}

}  // namespace game
