// The assistant that writes scripts: a job is one request of a player, and takes a few turns of the language model. A turn is
// begun, and asked for until it is done. The words in brackets are the game's. Nothing of it is stored.
const {randomBytes} = require('node:crypto');
const {wrong, text, optionalText, refuse} = require('./checks');
const {define, account, perMinute} = require('./rights');
const model = require('../language_model');

const OPS = ['create', 'tweak', 'fix', 'explain', 'adjust', 'style', 'clarify'];
const MOST_AT_ONCE = 3, MOST_TURNS = 16, LASTS = 6 * 60 * 1000;
const MOST_TOKENS = 16_000, TOKENS_A_DAY = 2_000_000;  // of an answer; of a player, with what he sends

const jobs = new Map(), turns = new Map();
const id = () => randomBytes(16).toString('hex');

// ---- What a player has used today

let day = '';
const used = new Map();
function usedBy(player) {
  const today = new Date().toISOString().slice(0, 10);
  if (today !== day) {
    used.clear();
    day = today;
  }
  return used.get(player) ?? 0;
}
const count = (player, tokens) => used.set(player, Math.max(usedBy(player) + tokens, 0));
const tokensOf = usage => Math.max(Number(usage?.total_tokens) || 0, (Number(usage?.prompt_tokens) || 0) + (Number(usage?.completion_tokens) || 0));
const guess = request => Math.ceil(JSON.stringify(request).length / 4);  // of what is sent: who gives up has had it read, too

// ---- Jobs

function end(jobId) {
  const job = jobs.get(jobId);
  if (!job) return;
  jobs.delete(jobId);
  clearTimeout(job.timer);
  job.abort.abort();
  for (const turnId of job.turns) turns.delete(turnId);
}

define('ScriptAI_Start', account, perMinute(30), request => {
  const player = request.user.id, op = text(request, 'op', 20);
  if (!OPS.includes(op)) wrong('There is no such operation.');
  if (model.isOffline()) refuse('[UNAVAILABLE] This server has no language model.');
  if ([...jobs.values()].filter(job => job.player === player).length >= MOST_AT_ONCE) refuse('[COOLDOWN] Wait until your last requests are done.');
  const jobId = id();
  jobs.set(jobId, {player, turns: [], abort: new AbortController(), timer: setTimeout(end, LASTS, jobId).unref()});
  return {jobId};
});

// No more of a request than the assistant needs.
function plain(request) {
  const {model: name, messages, tools, response_format: format, max_completion_tokens: most} = request ?? {};
  if (!Array.isArray(messages) || !messages.length || messages.length > 200) wrong('There is nothing to say.');
  return {
    ...(typeof name === 'string' && {model: name.slice(0, 100)}), messages,
    max_completion_tokens: Math.min(Math.max(Math.round(Number(most)) || 256, 1), MOST_TOKENS),
    ...(Array.isArray(tools) && tools.length && {tools: tools.slice(0, 20)}), ...(format?.type === 'json_object' && {response_format: {type: 'json_object'}}),
  };
}

define('ScriptAI_Turn', account, perMinute(60), request => {
  const player = request.user.id, job = jobs.get(text(request, 'jobId', 40));
  if (job?.player !== player) refuse('[JOB_EXPIRED] This request is over.');
  if (job.turns.length >= MOST_TURNS) refuse('[TURNS_EXHAUSTED] This request has taken too many turns.');
  if (usedBy(player) >= TOKENS_A_DAY) refuse('[BUDGET] That was all for today.');
  const turnId = id(), turn = {player, answer: {done: false}};
  const question = plain(request.params.request), sent = guess(question);
  count(player, sent);
  const asked = model.ask(question, job.abort.signal);
  job.turns.push(turnId);
  turns.set(turnId, turn);
  asked.then(response => {
    count(player, Math.max(tokensOf(response.usage) - sent, 0));
    turn.answer = {done: true, ok: true, response};
  }, error => { turn.answer = {done: true, ok: false, error: error.kind}; });
  return {turnId};
});

define('ScriptAI_TurnResult', account, perMinute(600), request => {
  const player = request.user.id, turn = turns.get(text(request, 'turnId', 40));
  return turn?.player === player ? turn.answer : {done: true, ok: false, error: 'failed'};  // or the game would ask for ever
});

define('ScriptAI_Finish', account, perMinute(60), request => {
  const player = request.user.id, jobId = optionalText(request, 'jobId', 40);
  if (jobs.get(jobId)?.player === player) end(jobId);
  return {};
});
