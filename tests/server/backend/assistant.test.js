// Tests how the assistant uses a language model.
const assert = require('node:assert/strict');
const {after, before, test} = require('node:test');
const {serve} = require('../language_model');
const {Backend} = require('./backend');

let backend, model;
before(async () => {
  const never = () => new Promise(() => {});
  model = await serve(['Hello.', 429, 401, never]);
  process.env.GRAVELMAW_LANGUAGE_MODEL = `${model.address} secret large-1`;
  backend = await Backend.start();
});
after(async () => {
  await backend.stop();
  model.stop();
});

async function resultOf(turnId, session) {
  for (;;) {
    const {result} = await backend.call('ScriptAI_TurnResult', {turnId}, session);
    if (result.done) return result;
    await new Promise(resolve => setTimeout(resolve, 50));
  }
}

test('a job takes its turns, for its own player alone', async () => {
  const [anna, ben] = await Promise.all(['Anna', 'Ben'].map(name => backend.join(name)));
  assert.equal((await backend.call('ScriptAI_Start', {op: 'create'})).code, 209);
  const {result: {jobId}} = await backend.call('ScriptAI_Start', {op: 'create', ui: false}, anna);
  const messages = [
    {role: 'user', content: 'Hello?'}, {role: 'assistant', content: null, tool_calls: [{id: 'c1', type: 'function', function: {name: 'look', arguments: '{"at":"ramp"}'}}]},
    {role: 'tool', tool_call_id: 'c1', content: 'It is steep.'},
  ];
  const tools = [{type: 'function', function: {name: 'look', description: 'Looks.', parameters: {type: 'object', properties: {at: {type: 'string', description: 'What'}}, required: ['at']}}}];
  const request = {model: 'small', messages, tools, max_completion_tokens: 1e9, stream: true};
  const turn = (session = anna) => backend.call('ScriptAI_Turn', {jobId, request}, session);
  assert.match((await turn(ben)).error, /\[JOB_EXPIRED\]/);

  const {result: {turnId}} = await turn();
  assert.equal((await resultOf(turnId, ben)).ok, false);
  const {ok, response} = await resultOf(turnId, anna);
  assert.ok(ok && response.choices[0].message.content === 'Hello.');
  const {key, ...sent} = model.asked[0];
  assert.deepEqual(sent, {model: 'large-1', messages, tools, max_completion_tokens: 16000});
  assert.equal(key, 'Bearer secret');

  assert.equal((await resultOf((await turn()).result.turnId, anna)).error, 'busy');
  assert.equal((await resultOf((await turn()).result.turnId, anna)).error, 'provider');

  const {result: last} = await turn();  // the model never answers this turn
  assert.deepEqual((await backend.call('ScriptAI_TurnResult', last, anna)).result, {done: false});
  await backend.call('ScriptAI_Finish', {jobId, ok: true, reason: 'ok'}, anna);
  assert.equal((await resultOf(last.turnId, anna)).error, 'failed');
  assert.match((await turn()).error, /\[JOB_EXPIRED\]/);
  assert.ok(!backend.said.includes('secret'));
});
