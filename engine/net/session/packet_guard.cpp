#include "engine/net/session/packet_guard.h"

#include <arpa/inet.h>
#include <enet/enet.h>

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace engine {
namespace {

// How many messages may wait for one that was lost. A game with its whole window under way, in parts as large as they get, has 47.
constexpr int kMostAhead = 1000;

// How far this message is ahead of the last one that came in order. The numbers wrap around.
int Ahead(const ENetChannel& channel, uint16_t number) {
    return int16_t(uint16_t(ntohs(number) - channel.incomingReliableSequenceNumber));
}

// The bytes behind a message's head; -1: no game sends this.
int ContentOf(const ENetProtocol& message, const ENetChannel* channel) {
    const auto isNear = [channel](uint16_t number) { return !channel || Ahead(*channel, number) <= kMostAhead; };
    switch (message.header.command & ENET_PROTOCOL_COMMAND_MASK) {
        case ENET_PROTOCOL_COMMAND_SEND_RELIABLE:
            return isNear(message.header.reliableSequenceNumber) ? ntohs(message.sendReliable.dataLength) : -1;
        case ENET_PROTOCOL_COMMAND_SEND_FRAGMENT:
            return isNear(message.sendFragment.startSequenceNumber) ? ntohs(message.sendFragment.dataLength) : -1;
        case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE: return ntohs(message.sendUnreliable.dataLength);
        case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT: return ntohs(message.sendFragment.dataLength);
        case ENET_PROTOCOL_COMMAND_SEND_UNSEQUENCED: return -1;
        default: return 0;
    }
}

// The library would make unreliable messages wait for earlier reliable ones. They needn't, since later state replaces them
// if they get lost.
bool IsEarly(const ENetProtocol& message, const ENetChannel* channel, int taken) {
    const int kind = message.header.command & ENET_PROTOCOL_COMMAND_MASK;
    const bool isLoose =
        kind == ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE || kind == ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT;
    return isLoose && channel && Ahead(*channel, message.header.reliableSequenceNumber) > taken;
}

}  // namespace

void CutOddMessages(ENetHost& host) {
    uint16_t head;
    if (host.receivedDataLength < sizeof head) return;
    std::memcpy(&head, host.receivedData, sizeof head);
    head = ntohs(head);
    const std::size_t number = head & ENET_PROTOCOL_MAXIMUM_PEER_ID;
    const ENetPeer* const peer = number < host.peerCount ? &host.peers[number] : nullptr;
    std::size_t at = head & ENET_PROTOCOL_HEADER_FLAG_SENT_TIME ? sizeof(ENetProtocolHeader) : sizeof head;
    int taken[2] = {};  // for each channel, how many messages of this packet come in order
    for (int messages = 0; at < host.receivedDataLength; messages++) {
        ENetProtocol message{};
        const std::size_t size = enet_protocol_command_size(host.receivedData[at]), left = host.receivedDataLength - at;
        if (size == 0 || size > left) return;  // the library stops here by itself
        std::memcpy(&message, host.receivedData + at, size);
        const std::size_t line = message.header.channelID;
        const ENetChannel* const channel =
            peer && peer->channels && line < peer->channelCount ? &peer->channels[line] : nullptr;
        const int content = ContentOf(message, channel);
        if (messages == ENET_PROTOCOL_MAXIMUM_PACKET_COMMANDS || content < 0 ||
            IsEarly(message, channel, line < std::size(taken) ? taken[line] : 0)) {
            host.receivedDataLength = at;
            return;
        }
        const bool isReliable = (message.header.command & ENET_PROTOCOL_COMMAND_MASK) == ENET_PROTOCOL_COMMAND_SEND_RELIABLE;
        if (isReliable && channel && line < std::size(taken) &&
            Ahead(*channel, message.header.reliableSequenceNumber) == taken[line] + 1)
            taken[line]++;
        at += size + std::size_t(content);
    }
}

}  // namespace engine
