#include "game/online/generation/texture_client.h"

using namespace engine;

namespace game::AITextureClient {

static Error NotAvailable() { return Error("Pictures are not available yet"); }

Task<Response<Event>> CreateTexture(TextureOrder) { co_return NotAvailable(); }
Task<Response<Event>> GetEvent(std::string) { co_return NotAvailable(); }
Task<Response<List<Event>>> GetHistoryByTag(std::string, int) { co_return NotAvailable(); }
Task<TextureResponse> LoadTexture(std::string) { co_return NotAvailable(); }
Task<TextureResponse> LoadTexture(Event) { co_return NotAvailable(); }
Task<Response<>> UploadIcon(std::string, Ref<Texture>) { co_return NotAvailable(); }

}  // namespace game::AITextureClient
