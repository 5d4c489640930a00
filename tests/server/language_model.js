// A stand-in for a language model, with prepared answers and mistakes. Each answer is a text, an HTTP status, a list of tool
// calls [name, arguments], or a function of the request that returns one of these.
const {once} = require('node:events');
const {createServer} = require('node:http');

function messageOf(answer) {
  if (typeof answer === 'string') return {role: 'assistant', content: answer};
  const calls = answer.map(([name, given], i) => ({id: `call_${i}`, type: 'function', function: {name, arguments: JSON.stringify(given)}}));
  return {role: 'assistant', content: null, tool_calls: calls};
}

async function serve(answers, port = 0) {
  const asked = [];
  const server = createServer(async (request, response) => {
    let body = '';
    for await (const part of request) body += part;
    const question = JSON.parse(body), next = answers[asked.length];
    asked.push({...question, key: request.headers.authorization});
    const answer = typeof next === 'function' ? await next(question) : next ?? 500;
    const reply = typeof answer === 'number' ? {error: 'no'} : {
      model: question.model, choices: [{index: 0, message: messageOf(answer), finish_reason: 'stop'}],
      usage: {prompt_tokens: body.length >> 2, completion_tokens: 100, total_tokens: (body.length >> 2) + 100},
    };
    response.writeHead(typeof answer === 'number' ? answer : 200, {'Content-Type': 'application/json'}).end(JSON.stringify(reply));
  });
  await once(server.listen(port, '127.0.0.1'), 'listening');
  return {address: `http://127.0.0.1:${server.address().port}/v1/chat/completions`, asked, stop: () => server.close()};
}

// Started with a file of answers, it runs as a program and prints its address.
if (require.main === module) serve(require(require('node:path').resolve(process.argv[2]))).then(({address}) => console.log(address));

module.exports = {serve};
