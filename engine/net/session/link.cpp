#include "engine/net/session/link.h"

#include <algorithm>

namespace engine::wire {

static constexpr std::size_t kLongestUnreliable = 8 << 10;  // one lost fragment loses it all

// ---- Words

void WordTable::Set(std::size_t index, uint32_t value, uint32_t version) {
    if (std::exchange(words_[index], value) != value) changedIn_[index] = newest_ = version;
}

void WordTable::MarkAll(uint32_t version) { std::ranges::fill(changedIn_, newest_ = version); }

void WordTable::WriteChanges(Writer& out, uint32_t after) const {
    out.Id(id);
    for (std::size_t index = 0, next = 0; index < words_.size(); index++)
        if (changedIn_[index] > after) out.Number(index - std::exchange(next, index + 1)).Signed(int32_t(words_[index]));
}

void WordTable::WriteAll(Writer& out) const {
    out.Number(words_.size());
    for (const uint32_t word : words_) out.Signed(int32_t(word));
}

std::vector<uint32_t> WordTable::ReadAll(Reader& in) {
    std::vector<uint32_t> words;
    for (uint32_t left = in.Number(kMostWords); left > 0; left--) words.push_back(uint32_t(in.Signed()));
    return words;
}

// ---- Sending

void Link::Say(Topic topic, Writer body, bool loose) {
    waiting_.push_back({topic, std::move(body), nullptr});
    reliable_ |= !loose;
}

void Link::SayWithWords(Topic topic, Writer body, std::shared_ptr<const WordTable> words) {
    Say(topic, std::move(body));
    waiting_.back().words = std::move(words);
}

void Link::SayLastWords(std::shared_ptr<const WordTable> words) { going_.push_back(std::move(words)); }

void Link::Begin(uint32_t version, int tick) {
    version_ = version;
    tick_ = tick;
    WriteHead();
    for (const auto& words : going_) Add(*words);
    going_.clear();
}

void Link::WriteHead() {
    packet_.bytes.clear();
    packet_.Number(version_).Number(heard_).Number(uint64_t(tick_));
}

void Link::Add(const WordTable& words) {
    if (!words.ChangedAfter(confirmed_)) return;
    scratch_.bytes.clear();
    words.WriteChanges(scratch_, confirmed_);
    Append(Topic::Words, scratch_.bytes);
}

void Link::Append(Topic topic, Span body) {
    constexpr std::size_t kTopicAndLength = 4;
    if (packet_.bytes.size() + kTopicAndLength + body.size() > kLongestPacket) {
        send_(reliable_ = true, packet_.bytes);
        WriteHead();
    }
    packet_.Number(uint64_t(topic)).Data(body);
}

void Link::Send() {
    for (Waiting& message : waiting_) {
        if (message.words) message.words->WriteAll(message.body);
        Append(message.topic, message.body.bytes);
    }
    waiting_.clear();
    const bool reliable = std::exchange(reliable_, false) || packet_.bytes.size() > kLongestUnreliable;
    if (reliable) confirmed_ = version_;
    send_(reliable, packet_.bytes);
}

// ---- Receiving

std::optional<int> Link::Open(Reader& packet) {
    const uint32_t theirs = packet.Number(), ours = packet.Number(version_);
    const auto tick = int(packet.Number(INT32_MAX));
    if (theirs < heard_) return {};
    heard_ = theirs;
    confirmed_ = std::max(confirmed_, ours);
    return tick;
}

Link::Message Link::Next(Reader& packet) {
    return {Topic(packet.Number(uint64_t(Topic::End))), Reader(packet.Data(kLongestPacket))};
}

}  // namespace engine::wire
