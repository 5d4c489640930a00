// The assistant that writes scripts. A job is one request of a player, and takes several turns of the language model. The
// game starts a turn, then asks again and again until it is done. The conversation is deleted when the job ends. The game
// recognises refusals by their codes, such as [COOLDOWN].
const {createHash, randomBytes} = require('node:crypto');
const {wrong, refuse} = require('./checks');
const {define, account, perMinute} = require('./rights');
const {Id, Text, Words, OneOf, Count, Maybe, List, Table} = require('./forms');
const {inTurn, inTurnOf} = require('./records');
const {Tries} = require('./tries');
const {PLAYERS, addressOf} = require('../senders');
const {Shared} = require('../shared');
const model = require('../language_model');

const OPS = ['create', 'tweak', 'fix', 'explain', 'adjust', 'style', 'clarify'];
const MOST_AT_ONCE = 3, MOST_TURNS = 16, LASTS = 6 * 60 * 1000;
const MOST_TOKENS = 16_000;  // the most tokens in an answer
const TOKENS_A_DAY = 2_000_000, TOKENS_OF_ADDRESS = PLAYERS * TOKENS_A_DAY, TOKENS_OF_ALL = 100_000_000, DAY = 24 * 3600 * 1000;  // tokens of questions and answers together

// `jobs`: {player, address} by the job's id. `questions` and `answers`, by the job's id and the turn's number: {asked} while the
// model works on a question, and then its answer.
const jobs = new Shared('jobs', LASTS), questions = new Shared('questions', 15 * 1000), answers = new Shared('answers of the assistant', LASTS);
const LOOKS_EVERY = 2000;  // ms between two checks whether the player has given up; another process may have received that
const jobOf = turnId => turnId.split('_')[0];

// ---- What players have used in a day

// Accounts are free, so each address has a limit as well. Otherwise a few accounts of one person could use up everybody's
// share.
const used = new Tries('tokens', TOKENS_A_DAY, DAY), usedAt = new Tries('tokens by address', TOKENS_OF_ADDRESS, DAY), usedByAll = new Tries('tokens of all', TOKENS_OF_ALL, DAY);
function count({player, address}, tokens) {
  used.add(player, tokens);
  usedAt.add(address, tokens);
  usedByAll.add('', tokens);
}
const tokensOf = usage => Math.max(Number(usage?.total_tokens) || 0, (Number(usage?.prompt_tokens) || 0) + (Number(usage?.completion_tokens) || 0));

// The most that a request can cost. A player who gives up early may have to pay for all of it.
const worst = request => Math.ceil(JSON.stringify(request).length / 4) + request.max_completion_tokens;

// ---- Jobs

define('ScriptAI_Start', account, perMinute(30), {op: OneOf(OPS)}, (request, {id: player}) => inTurnOf('assistant', request, async () => {
  if (model.isOffline()) refuse('[NO_MODEL] This server has no language model.');
  const address = addressOf(request), all = (await jobs.entries()).map(([, job]) => job);
  if (all.filter(job => job.player === player).length >= MOST_AT_ONCE || all.filter(job => job.address === address).length >= MOST_AT_ONCE * PLAYERS)
    refuse('[COOLDOWN] Wait until your last requests are done.');
  const jobId = randomBytes(16).toString('hex');
  await jobs.set(jobId, {player, address});
  return {jobId};
}));

// No more of a request than the assistant needs. Only words are passed on: a model on the operator's own machine might fetch
// pictures from addresses there.
const LONGEST = 1 << 20;
const CALL = {id: Words(200), type: Words(20), function: {name: Words(100), arguments: Words(LONGEST)}};
const MESSAGE = {role: OneOf(['system', 'user', 'assistant', 'tool']), content: Maybe(Words(LONGEST)), tool_calls: Maybe(List(100, CALL)), tool_call_id: Maybe(Words(200))};
const PARAMETERS = {type: Words(20), properties: Table(50, {type: Words(20), description: Words(10_000)}), required: List(50, Text(200))};
const TOOL = {type: Words(20), function: {name: Text(100), description: Words(10_000), parameters: PARAMETERS}};
const QUESTION = {messages: List(200, MESSAGE), tools: List(20, TOOL), response_format: Maybe({type: Words(20)}), max_completion_tokens: Maybe(Count(1, MOST_TOKENS))};

function plain({messages, tools, response_format: format, max_completion_tokens = 256}) {
  if (!messages.length) wrong('There is nothing to say.');
  return {
    messages: messages.map(message => ({content: null, ...message})), max_completion_tokens,
    ...(tools.length && {tools}), ...(format?.type === 'json_object' && {response_format: {type: 'json_object'}}),
  };
}

// Asks the model, and keeps its answer for the player.
async function think(turnId, question, payer, arrive) {
  const abort = new AbortController(), cost = worst(question);
  const look = setInterval(() => jobs.get(jobOf(turnId)).then(job => job || abort.abort(), () => {}), LOOKS_EVERY);
  count(payer, cost);
  const answer = await model.ask(question, abort.signal).then(response => {
    count(payer, (tokensOf(response.usage) || cost) - cost);
    return {done: true, ok: true, response};
  }, error => {
    if (!abort.signal.aborted && !error.mayCost) count(payer, -cost);
    return {done: true, ok: false, error: error.kind};
  });
  clearInterval(look);
  if (!abort.signal.aborted) await answers.set(turnId, answer);
  await arrive();
}
const printOf = question => createHash('sha256').update(JSON.stringify(question)).digest('hex');

// A job's turns run one after the other. The same question, sent again, is the same turn.
define('ScriptAI_Turn', account, perMinute(60), {jobId: Id, request: QUESTION}, (request, {id: player}) => inTurn(`job ${request.params.jobId}`, async () => {
  const payer = {player, address: addressOf(request)}, {jobId} = request.params, question = plain(request.params.request);
  if ((await jobs.get(jobId))?.player !== player) refuse('[JOB_EXPIRED] This request is over.');
  const [open] = await questions.entries(`${jobId}_`), turns = (await answers.entries(`${jobId}_`)).length;
  if (open) return open[1].asked === printOf(question) ? {turnId: open[0]} : refuse('[COOLDOWN] Wait for the last answer.');
  if (turns >= MOST_TURNS) refuse('[TURNS_EXHAUSTED] This request has taken too many turns.');
  if (used.isOver(player) || usedAt.isOver(payer.address) || usedByAll.isOver('')) refuse('[BUDGET] That was all for today.');
  const turnId = `${jobId}_${turns}`;
  const arrive = await questions.hold(turnId, {asked: printOf(question)});
  think(turnId, question, payer, arrive).catch(() => {});
  return {turnId};
}));

define('ScriptAI_TurnResult', account, perMinute(600), {turnId: Id}, async (request, {id: player}) => {
  const {turnId} = request.params, isTheirs = (await jobs.get(jobOf(turnId)))?.player === player;
  const isOpen = isTheirs && await questions.get(turnId), answer = isTheirs && await answers.get(turnId);
  return answer || (isOpen ? {done: false} : {done: true, ok: false, error: 'failed'});  // a turn that is lost has failed, or the game would go on asking for ever
});

define('ScriptAI_Finish', account, perMinute(60), {jobId: Maybe(Id)}, async (request, {id: player}) => {
  const {jobId = ''} = request.params;
  if ((await jobs.get(jobId))?.player !== player) return {};
  await jobs.delete(jobId);
  for (const [turnId] of await answers.entries(`${jobId}_`)) await answers.delete(turnId);
  return {};
});
