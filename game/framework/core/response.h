#pragma once

#include <concepts>
#include <exception>
#include <functional>
#include <type_traits>
#include <utility>

#include "engine/core/cancel.h"
#include "engine/core/object.h"
#include "engine/core/task.h"
#include "game/framework/names.h"

namespace VYRGames {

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
        : m_context(context), m_exception(std::move(exception)) {}
    template <std::derived_from<std::exception> E> Response(E exception, const engine::Object* context = nullptr)
        : Response(std::make_exception_ptr(std::move(exception)), context) {}

    static Response Successful() {
        Response response;
        response.m_success = true;
        return response;
    }
    static Response Failure(const engine::Object* context = nullptr) { return {std::exception_ptr(), context}; }

    // True when nobody wants the work any more. Then `result` is what to return.
    static bool CheckCancelled(const engine::Cancel&, Response& result);

    bool Success() const { return m_success; }
    const std::exception_ptr& Exception() const { return m_exception; }
    bool LogException() const;  // false: there is none
    void Throw() const;         // the exception, if there is one

private:
    engine::Ref<const engine::Object> m_context;
    std::exception_ptr m_exception;
    bool m_success = false;
};

// The same with a value. `co_return value;` succeeds, `co_return std::current_exception();` fails.
template <class T> class Response {
public:
    Response() = default;  // a failure
    Response(T result) : m_response(Response<>::Successful()), m_value(std::move(result)) {}
    Response(std::exception_ptr exception, const engine::Object* context = nullptr)
        : m_response(std::move(exception), context) {}
    template <std::derived_from<std::exception> E> Response(E exception, const engine::Object* context = nullptr)
        : m_response(std::move(exception), context) {}
    Response(Response<> failed);  // hands a failure on

    static Response Failure() { return {}; }

    bool Success() const { return m_response.Success(); }
    const std::exception_ptr& Exception() const { return m_response.Exception(); }
    bool LogException() const { return m_response.LogException(); }
    void Throw() const { m_response.Throw(); }

    const T& Value() const& { return m_value; }  // T's default after a failure
    T&& Value() && { return std::move(m_value); }
    const Response<>& Typeless() const { return m_response; }
    operator Response<>() const { return m_response; }

    // The same outcome with the value turned into another one.
    template <std::invocable<const T&> F> auto Cast(F&& manipulator) const -> Response<std::invoke_result_t<F, const T&>> {
        if (!Success()) return m_response;
        return std::invoke(std::forward<F>(manipulator), m_value);
    }

private:
    Response<> m_response;
    T m_value{};
};

void ReportLostSuccess();  // a success without a value cannot become one with a value

template <class T> Response<T>::Response(Response<> failed) : m_response(std::move(failed)) {
    if (!m_response.Success()) return;
    ReportLostSuccess();
    m_response = {};
}

template <class T> engine::Task<Response<>> ToResponse(engine::Task<Response<T>> task) {
    co_return (co_await std::move(task)).Typeless();
}

}  // namespace VYRGames
