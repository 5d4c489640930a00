// The assistant that writes scripts: a job is one request of a player, and takes a few turns of the language model. A turn is
// begun, and asked for until it is done. The words in brackets are the game's. Nothing of it is stored.
const {randomBytes} = require('node:crypto');
const {wrong, text, optionalText, refuse} = require('./checks');
const {define, account, perMinute} = require('./rights');
const {Id, OneOf, Maybe, Anything} = require('./forms');
const {Tries, addressOf} = require('./tries');
const model = require('../language_model');

const OPS = ['create', 'tweak', 'fix', 'explain', 'adjust', 'style', 'clarify'];
const MOST_AT_ONCE = 3, MOST_TURNS = 16, LASTS = 6 * 60 * 1000;
const MOST_TOKENS = 16_000;  // of an answer
const TOKENS_A_DAY = 2_000_000, TOKENS_OF_ADDRESS = 20_000_000, TOKENS_OF_ALL = 100_000_000, DAY = 24 * 3600 * 1000;  // with what is sent

const jobs = new Map(), turns = new Map();
const id = () => randomBytes(16).toString('hex');

// ---- What players have used in a day

// Accounts are free, so an address has its share as well: or a few of them would use up everybody's.
const used = new Tries('tokens', TOKENS_A_DAY, DAY), usedAt = new Tries('tokens by address', TOKENS_OF_ADDRESS, DAY), usedByAll = new Tries('tokens of all', TOKENS_OF_ALL, DAY);
function count({player, address}, tokens) {
  used.add(player, tokens);
  usedAt.add(address, tokens);
  usedByAll.add('', tokens);
}
const tokensOf = usage => Math.max(Number(usage?.total_tokens) || 0, (Number(usage?.prompt_tokens) || 0) + (Number(usage?.completion_tokens) || 0));

// The most that it can cost: whoever gives up may have to pay for all of it.
const worst = request => Math.ceil(JSON.stringify(request).length / 4) + request.max_completion_tokens;

// ---- Jobs

function end(jobId) {
  const job = jobs.get(jobId);
  if (!job) return;
  jobs.delete(jobId);
  clearTimeout(job.timer);
  job.abort.abort();
  for (const turnId of job.turns) turns.delete(turnId);
}

define('ScriptAI_Start', account, perMinute(30), {op: OneOf(OPS)}, request => {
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
  const {messages, tools, response_format: format, max_completion_tokens: most} = request ?? {};
  if (!Array.isArray(messages) || !messages.length || messages.length > 200) wrong('There is nothing to say.');
  return {
    messages,
    max_completion_tokens: Math.min(Math.max(Math.round(Number(most)) || 256, 1), MOST_TOKENS),
    ...(Array.isArray(tools) && tools.length && {tools: tools.slice(0, 20)}), ...(format?.type === 'json_object' && {response_format: {type: 'json_object'}}),
  };
}

// One after the other. The same question, sent again, is the same turn.
define('ScriptAI_Turn', account, perMinute(60), {jobId: Id, request: Anything}, request => {
  const player = request.user.id, payer = {player, address: addressOf(request)}, job = jobs.get(text(request, 'jobId', 40));
  if (job?.player !== player) refuse('[JOB_EXPIRED] This request is over.');
  const question = plain(request.params.request), asked = JSON.stringify(question), last = turns.get(job.turns.at(-1));
  if (last?.answer.done === false) return last.asked === asked ? {turnId: job.turns.at(-1)} : refuse('[COOLDOWN] Wait for the last answer.');
  if (job.turns.length >= MOST_TURNS) refuse('[TURNS_EXHAUSTED] This request has taken too many turns.');
  if (used.isOver(player) || usedAt.isOver(payer.address) || usedByAll.isOver('')) refuse('[BUDGET] That was all for today.');
  const turnId = id(), turn = {player, asked, answer: {done: false}}, cost = worst(question);
  count(payer, cost);
  job.turns.push(turnId);
  turns.set(turnId, turn);
  model.ask(question, job.abort.signal).then(response => {
    count(payer, (tokensOf(response.usage) || cost) - cost);
    turn.answer = {done: true, ok: true, response};
  }, error => {
    if (!job.abort.signal.aborted) count(payer, -cost);
    turn.answer = {done: true, ok: false, error: error.kind};
  });
  return {turnId};
});

define('ScriptAI_TurnResult', account, perMinute(600), {turnId: Id}, request => {
  const player = request.user.id, turn = turns.get(text(request, 'turnId', 40));
  return turn?.player === player ? turn.answer : {done: true, ok: false, error: 'failed'};  // or the game would ask for ever
});

define('ScriptAI_Finish', account, perMinute(60), {jobId: Maybe(Id)}, request => {
  const player = request.user.id, jobId = optionalText(request, 'jobId', 40);
  if (jobs.get(jobId)?.player === player) end(jobId);
  return {};
});
