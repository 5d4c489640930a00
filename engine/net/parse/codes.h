#pragma once

#include <string>

// The codes of faults that programs act on.
namespace engine::Parse::Code {

inline constexpr int OtherCause = -1, InternalServerError = 1, ConnectionFailed = 100, ObjectNotFound = 101,
                     CommandUnavailable = 108, OperationForbidden = 119, Timeout = 124, InvalidEmailAddress = 125,
                     FileSaveFailed = 130, DuplicateValue = 137, ScriptFailed = 141, ValidationFailed = 142,
                     RequestLimitExceeded = 155, UsernameMissing = 200, PasswordMissing = 201, UsernameTaken = 202,
                     EmailTaken = 203, EmailMissing = 204, EmailNotFound = 205, AccountAlreadyLinked = 208,
                     InvalidSessionToken = 209, LinkedIdMissing = 250, InvalidLinkedSession = 251, UnsupportedService = 252,
                     InvalidAuthData = 253, NotFound = 404;

std::string NameOf(int code);  // for the log: "Timeout", or its number if it has no name

}  // namespace engine::Parse::Code
