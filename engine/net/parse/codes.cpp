#include "engine/net/parse/codes.h"

#include <algorithm>

namespace engine::Parse::Code {
namespace {

struct Named {
    int code;
    const char* name;
};
constexpr Named kNames[] = {
    {-1, "OtherCause"},
    {1, "InternalServerError"},
    {100, "ConnectionFailed"},
    {101, "ObjectNotFound"},
    {102, "InvalidQuery"},
    {103, "InvalidClassName"},
    {104, "MissingObjectId"},
    {105, "InvalidKeyName"},
    {106, "InvalidPointer"},
    {107, "InvalidJSON"},
    {108, "CommandUnavailable"},
    {109, "NotInitialized"},
    {111, "IncorrectType"},
    {112, "InvalidChannelName"},
    {115, "PushMisconfigured"},
    {116, "ObjectTooLarge"},
    {119, "OperationForbidden"},
    {120, "CacheMiss"},
    {121, "InvalidNestedKey"},
    {122, "InvalidFileName"},
    {123, "InvalidACL"},
    {124, "Timeout"},
    {125, "InvalidEmailAddress"},
    {137, "DuplicateValue"},
    {139, "InvalidRoleName"},
    {140, "ExceededQuota"},
    {141, "ScriptFailed"},
    {142, "ValidationFailed"},
    {153, "FileDeleteFailed"},
    {155, "RequestLimitExceeded"},
    {160, "InvalidEventName"},
    {200, "UsernameMissing"},
    {201, "PasswordMissing"},
    {202, "UsernameTaken"},
    {203, "EmailTaken"},
    {204, "EmailMissing"},
    {205, "EmailNotFound"},
    {206, "SessionMissing"},
    {207, "MustCreateUserThroughSignup"},
    {208, "AccountAlreadyLinked"},
    {209, "InvalidSessionToken"},
    {250, "LinkedIdMissing"},
    {251, "InvalidLinkedSession"},
    {252, "UnsupportedService"},
    {253, "InvalidAuthData"},
    {400, "BadRequest"},
    {404, "NotFound"},
};

}  // namespace

std::string NameOf(int code) {
    const Named* const found = std::ranges::find(kNames, code, &Named::code);
    return found == std::end(kNames) ? std::to_string(code) : found->name;
}

}  // namespace engine::Parse::Code
