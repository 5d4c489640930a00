// Sends conversations to a language model with the usual chat-completion interface: GRAVELMAW_LANGUAGE_MODEL="address key
// [model]", as in "https://models.example.org/v1/chat/completions secret large-1". Neither the key nor a conversation is
// ever logged.
const {readAll} = require('./replies');

const ANSWERS_WITHIN = 180 * 1000, LARGEST = 4 << 20;

const settings = () => (process.env.GRAVELMAW_LANGUAGE_MODEL ?? '').split(' ').filter(Boolean);
const isOffline = () => settings().length === 0;

class ModelError extends Error {
  constructor(kind, mayCost = false) {
    super(`The language model is ${kind === 'busy' ? 'busy' : 'out of order'}.`);
    this.kind = kind;  // "busy" or "provider"
    this.mayCost = mayCost;  // the model may have worked on the question, so it may have to be paid for
  }
}

// Sends a chat-completion request, and returns the response. The settings decide which model answers.
async function ask(request, signal) {
  const [address, key, model] = settings();
  let reply;
  // AbortSignal.any isn't used, since it can lose AbortSignal.timeout during garbage collection.
  const over = new AbortController();
  const timer = setTimeout(() => over.abort(new DOMException('The model is silent', 'TimeoutError')), ANSWERS_WITHIN);
  signal.addEventListener('abort', () => over.abort(signal.reason), {once: true});
  if (signal.aborted) over.abort(signal.reason);
  try {
    reply = await fetch(address, {
      method: 'POST', headers: {'Content-Type': 'application/json', ...(key && {Authorization: `Bearer ${key}`})},
      body: JSON.stringify({...request, ...(model && {model})}), signal: over.signal,
    });
    if (!reply.ok) throw new ModelError([429, 502, 503, 504, 529].includes(reply.status) ? 'busy' : 'provider');
    const {model: answered, choices, usage} = JSON.parse(await readAll(reply, LARGEST));
    if (!Array.isArray(choices)) throw new ModelError('provider');
    return {model: answered, choices: choices.slice(0, 1), usage};
  } catch (error) {
    throw error instanceof ModelError ? error : new ModelError('provider', Boolean(reply) || error.name === 'TimeoutError');
  } finally {
    clearTimeout(timer);
  }
}

module.exports = {isOffline, ask};
