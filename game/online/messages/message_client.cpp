#include "game/online/messages/message_client.h"

#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game {
namespace {

// Others write to the inbox by hand, so a number may stand where a text should.
MessageData ParseMessage(const Parse::Data& row) {
    const auto text = [&](const char* key) { return Conversion::TextOf(row[key]); };
    MessageData message{text("id"), text("type"), text("body"), text("from"), row["data"].Map(), {}, row["at"].Long()};
    if (const Parse::Data& read = row["read"]) message.read = Conversion::ConvertTo<bool>(read);
    return message;
}

std::vector<MessageData> ParseMessageList(const Parse::Data& answer) {
    std::vector<MessageData> messages;
    for (const Parse::Data& row : answer["messages"].List())
        if (row.GetKind() == Parse::Data::Kind::Map) messages.push_back(ParseMessage(row));
    return messages;
}

CheckMessagesResult ParseResult(const Parse::Data& answer) {
    const Parse::Data& counts = answer["counts"];
    return {ParseMessageList(answer), {counts["global"].Int(), counts["player"].Int(), counts["system"].Int()}};
}

Task<Response<Parse::Data>> Call(std::string function, Parse::Map parameters = {}) {
    return ParseUtil::CallCloudFunc<Parse::Data>(std::move(function), std::move(parameters), {}, CloudFuncOptions::NoRetry);
}

}  // namespace

std::string UnreadText(const MessageCounts& counts) {
    const int total = counts.Total();
    return total <= 0 ? "" : total < 100 ? std::to_string(total) : "99+";
}

Task<Response<CheckMessagesResult>> MessageClient::CheckMessages() {
    co_return (co_await Call("CheckMessages")).Cast(&ParseResult);
}

Task<Response<std::vector<MessageData>>> MessageClient::GetMessages(std::string type, int limit,
                                                                    std::optional<int64_t> before) {
    Parse::Map parameters{{"limit", limit}};
    if (!type.empty()) parameters.Set("type", type);
    if (before) parameters.Set("before", *before);
    co_return (co_await Call("GetMessages", std::move(parameters))).Cast(&ParseMessageList);
}

Task<Response<>> MessageClient::MarkRead(std::vector<std::string> ids, std::optional<int64_t> globalBefore) {
    Parse::Map parameters;
    if (!ids.empty()) parameters.Set("ids", std::vector<Parse::Data>(ids.begin(), ids.end()));
    if (globalBefore) parameters.Set("globalBefore", *globalBefore);
    co_return (co_await Call("MarkRead", std::move(parameters))).Typeless();
}

}  // namespace game
