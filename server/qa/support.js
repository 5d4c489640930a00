// What the game's help screens ask for. A player is known by his machine's id, which nobody else is ever told.
const express = require('express');
const {Talks, STATES, isNewFor} = require('./talks');

const PAGE = 25, MOST_IN_A_PAGE = 100;

function support(talks) {
  const app = express.Router();
  app.use(express.json({limit: '100kb'}));
  app.use((request, response, next) => {
    request.device = request.get('X-Device-Id');
    if (!request.device || request.device === 'team') return response.status(400).json({error: 'Who asks?'});
    next();
  });
  // Of a talk that this player may read
  const find = (request, kind) => {
    const talk = talks.read(request.params.id);
    if (talk?.kind !== kind || kind === 'bug' && talk.by !== request.device) throw Object.assign(new Error('There is no such talk.'), {status: 404});
    return talk;
  };
  const see = (talk, device) => isNewFor(talk, device) && talks.add(talk.id, {sees: device});

  // ---- Help

  const messages = talk => talk.said.map(each => chatMessage(each));
  app.get('/api/v1/chat/hours', (request, response) => response.json({enabled: true}));
  app.get('/api/v1/chat/thread', (request, response) => {
    const talk = talks.read(Talks.chatOf(request.device));
    talk ? response.json({thread: {threadId: talk.id}, messages: messages(talk)}) : response.status(404).json({error: 'Nothing was said yet.'});
  });
  app.get('/api/v1/chat/messages', (request, response) => {
    const talk = talks.read(Talks.chatOf(request.device));
    const since = String(request.query.since ?? '');
    response.json({messages: talk ? messages(talk).filter(each => each.createdAt >= since) : []});
  });
  app.post('/api/v1/chat/message', (request, response) => {
    const id = Talks.chatOf(request.device), {body, playerName} = request.body;
    if (!talks.read(id)) talks.begin('chat', {id, title: `Help for ${playerName || 'a player'}`, by: request.device, name: playerName});
    response.json({thread: {threadId: id}, message: chatMessage(talks.say(id, request.device, body, {name: playerName}))});
  });
  app.post('/api/v1/chat/read', (request, response) => {
    const talk = talks.read(Talks.chatOf(request.device));
    if (talk) see(talk, request.device);
    response.json({});
  });
  app.post('/api/v1/chat/resolution', (request, response) => {
    const {messageId, agreed} = request.body, talk = talks.read(Talks.chatOf(request.device));
    if (!talk?.said.some(each => each.id === messageId && each.asks)) return response.status(404).json({error: 'Nobody asked that.'});
    talks.add(talk.id, {solves: messageId, agreed: agreed === true});
    response.json({});
  });

  // ---- Reported bugs

  app.get('/api/v1/issues/impacting', (request, response) => {
    const own = talks.all('bug').filter(talk => talk.by === request.device);
    response.json({issues: own.map(talk => ({...issue(talk), issueId: talk.id, issueType: 'bug_report', unread: isNewFor(talk, request.device)}))});
  });
  app.get('/api/v1/issues/bug_report/:id', (request, response) => {
    const talk = find(request, 'bug');
    see(talk, request.device);
    const comments = talk.said.map(each => ({fromPlayer: each.by !== 'team', author: each.name || null, createdAt: each.at, body: each.says, id: each.id}));
    response.json({issue: issue(talk), comments});
  });
  app.post('/api/v1/issues/bug_report/:id/comment', (request, response) => {
    response.json({id: talks.say(find(request, 'bug').id, request.device, request.body.body, {name: request.body.playerName}).id});
  });

  // ---- Wishes

  app.get('/api/feedback', (request, response) => {
    const {mine, sort} = request.query;
    const size = Math.min(Number(request.query.pageSize) || PAGE, MOST_IN_A_PAGE), from = (Math.max(Number(request.query.page) || 1, 1) - 1) * size;
    const all = talks.all('wish').filter(talk => !mine || talk.by === request.device);
    all.sort((a, b) => sort === 'votes' && b.votes.size - a.votes.size || b.at.localeCompare(a.at));
    response.json({items: all.slice(from, from + size).map(talk => wish(talk, request.device)), hasMore: all.length > from + size});
  });
  app.get('/api/feedback/tags', (request, response) => response.json({tags: []}));
  app.post('/api/feedback', (request, response) => {
    const {title, description, playerName} = request.body;
    if (typeof title !== 'string' || !title.trim()) return response.status(400).json({error: 'A wish needs a title.'});
    const made = talks.begin('wish', {title: title.trim(), body: description, by: request.device, name: playerName});
    talks.add(made.id, {vote: request.device, on: true});
    response.json({id: made.id});
  });
  app.post('/api/feedback/similarity', (request, response) => {
    const {title} = request.body;
    const matches = talks.all('wish').map(talk => ({...wish(talk, request.device), score: likeness(String(title), talk.title)}));
    response.json({matches: matches.filter(each => each.score > 0.5).sort((a, b) => b.score - a.score).slice(0, 5)});
  });
  app.post('/api/feedback/:id/vote', (request, response) => {
    const {id, votes} = find(request, 'wish');
    talks.add(id, {vote: request.device, on: !votes.has(request.device)});
    const {voteCount, hasMyVote} = wish(talks.read(id), request.device);
    response.json({voteCount, hasMyVote});
  });
  app.get('/api/feedback/:id/comments', (request, response) => {
    response.json({comments: find(request, 'wish').said.map(each => ({
      id: each.id, authorKind: each.by === request.device ? 'sdk' : 'other', authorName: each.name, authorIsStaff: each.by === 'team', body: each.says, createdAt: each.at}))});
  });
  app.post('/api/feedback/:id/comments', (request, response) => {
    response.json({id: talks.say(find(request, 'wish').id, request.device, request.body.body, {name: request.body.playerName}).id});
  });
  app.post('/api/v1/feedback/:id/read', (request, response) => {
    see(find(request, 'wish'), request.device);
    response.json({});
  });
  return app;
}

const chatMessage = said => ({
  id: said.id, sender: said.by === 'team' ? 'team' : 'sdk', body: said.says, createdAt: said.at, userName: said.name, isStaff: said.by === 'team',
  type: said.asks ? 'resolution' : 'text', requestState: said.agreed === undefined ? null : said.agreed ? 'approved' : 'declined'});

function issue(talk) {
  const [statusLabel, statusCategory] = STATES[talk.state];
  return {title: talk.title, description: talk.body, statusLabel, statusCategory, raisedAt: talk.at, seenByTeam: Boolean(talk.seen.team), lastUpdateAt: talk.changed || talk.at};
}

const wish = (talk, device) => ({
  id: talk.id, title: talk.title, body: talk.body, voteCount: talk.votes.size, hasMyVote: talk.votes.has(device), status: talk.state,
  createdAt: talk.at, createdBy: talk.by === device ? `device:${device}` : '', authorName: talk.name, commentCount: talk.said.length,
  unreadReplyCount: talk.by === device && isNewFor(talk, device) ? 1 : 0});

// 1: every word of the shorter one is in the other. Words count as equal by their first letters: "ramp", "ramps".
function likeness(one, other) {
  const words = text => new Set(text.toLowerCase().split(/[^\p{L}\p{N}]+/u).filter(word => word.length > 3).map(word => word.slice(0, 4)));
  const [fewer, more] = [words(one), words(other)].sort((a, b) => a.size - b.size);
  return fewer.size < 2 ? 0 : [...fewer].filter(word => more.has(word)).length / fewer.size;
}

module.exports = {support};
