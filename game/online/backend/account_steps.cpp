#include "game/online/backend/account_steps.h"

#include "game/framework/util/trim.h"

namespace Code = engine::Parse::Code;

namespace game::ParseAccountAPI::steps {
namespace {

std::string Required(std::string_view typed, int code, const char* message) {
    if (Trim(typed).empty()) throw BackendFault(code, message);
    return std::string(Trim(typed));
}

}  // namespace

bool LooksLikeEmail(std::string_view text) {
    const std::size_t at = text.find('@', 1);
    if (at == text.npos || text.find_first_of(" \t\r\n\v\f") != text.npos) return false;
    return text.find('.', at + 2) < text.size() - 1;
}

std::string CheckEmail(std::string_view typed) {
    std::string email = Required(typed, Code::EmailMissing, "email_missing");
    if (!LooksLikeEmail(email)) throw BackendFault(Code::InvalidEmailAddress, "invalid_email_format");
    return email;
}
std::string CheckUsername(std::string_view typed) { return Required(typed, Code::UsernameMissing, "username_missing"); }
std::string CheckPassword(std::string_view typed) { return Required(typed, Code::PasswordMissing, "password_missing"); }

void ThrowAsFault(const Response<>& failed, std::string_view otherwise) {
    if (ExceptionAs<BackendFault>(failed.Exception())) std::rethrow_exception(failed.Exception());
    if (const BackendFault* fault = ParseUtil::FindParseException(failed.Exception())) throw *fault;
    throw BackendFault(Code::OtherCause, failed.Exception() ? MessageOf(failed.Exception()) : std::string(otherwise));
}

}  // namespace game::ParseAccountAPI::steps
