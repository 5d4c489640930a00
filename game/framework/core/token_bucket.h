#pragma once

#include <utility>

#include "engine/core/event.h"
#include "game/framework/names.h"

namespace VYRGames {

// A state that several may ask for without knowing of each other, such as hiding the interface. It is on while anybody
// holds a token:
//     hidden_ = hideInterface.ObtainToken();
class TokenBucket {
public:
    class [[nodiscard]] Token;

    bool AnyTokensActive() const { return m_count > 0; }
    Token ObtainToken();

    engine::Event<bool> OnStateChanged;

private:
    int m_count = 0;
};

// Gives itself back when it goes. Must not outlive its bucket.
class TokenBucket::Token {
public:
    Token() = default;
    Token(Token&& other) noexcept : m_bucket(std::exchange(other.m_bucket, nullptr)) {}
    Token& operator=(Token&& other) noexcept {
        std::swap(m_bucket, other.m_bucket);
        other.Dispose();
        return *this;
    }
    ~Token() { Dispose(); }

    void Dispose() {
        TokenBucket* const bucket = std::exchange(m_bucket, nullptr);
        if (bucket && --bucket->m_count == 0) bucket->OnStateChanged.Raise(false);
    }

private:
    friend TokenBucket;
    explicit Token(TokenBucket* bucket) : m_bucket(bucket) {}

    TokenBucket* m_bucket = nullptr;
};

inline TokenBucket::Token TokenBucket::ObtainToken() {
    Token token(this);
    if (m_count++ == 0) OnStateChanged.Raise(true);
    return token;
}

}  // namespace VYRGames
