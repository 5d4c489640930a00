#pragma once

#include <utility>

#include "engine/core/event.h"

namespace game {

// A state that several may ask for without knowing of each other, such as hiding the interface. It is on while anybody
// holds a token:
//     hidden_ = hideInterface.ObtainToken();
class TokenBucket {
public:
    class [[nodiscard]] Token;

    bool AnyTokensActive() const { return count_ > 0; }
    Token ObtainToken();

    engine::Event<bool> onStateChanged;

private:
    int count_ = 0;
};

// Returns itself to the bucket when it is destroyed. Must not outlive the bucket.
class TokenBucket::Token {
public:
    Token() = default;
    Token(Token&& other) noexcept : bucket_(std::exchange(other.bucket_, nullptr)) {}
    Token& operator=(Token&& other) noexcept {
        std::swap(bucket_, other.bucket_);
        other.Dispose();
        return *this;
    }
    ~Token() { Dispose(); }

    void Dispose() {
        TokenBucket* const bucket = std::exchange(bucket_, nullptr);
        if (bucket && --bucket->count_ == 0) bucket->onStateChanged.Raise(false);
    }

private:
    friend TokenBucket;
    explicit Token(TokenBucket* bucket) : bucket_(bucket) {}

    TokenBucket* bucket_ = nullptr;
};

inline TokenBucket::Token TokenBucket::ObtainToken() {
    Token token(this);
    if (count_++ == 0) onStateChanged.Raise(true);
    return token;
}

}  // namespace game
