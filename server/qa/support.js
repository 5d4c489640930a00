// The requests of the game's help screens. A player is identified by their machine's id, which no other player ever gets to
// see.
const fs = require('node:fs');
const express = require('express');
const {beginTalk} = require('./limits');
const {Talks, STATES, typeOf, isNewFor} = require('./talks');

const PAGE = 25, MOST_IN_A_PAGE = 100, LARGEST_PICTURE = 5 << 20;

// The topics of wishes. A file tags.json in the service's folder replaces them.
const TAGS = [
  {id: 'trucks', name: 'Trucks', color: '#e4601a'}, {id: 'arenas', name: 'Arenas', color: '#9ccb4c'}, {id: 'online', name: 'Online', color: '#55b4f2'},
  {id: 'editor', name: 'Level editor', color: '#ffb627'}, {id: 'looks', name: 'Looks and sound', color: '#d87ad0'},
];

function support(talks, form, needRoom, tags = TAGS) {
  const app = express.Router();
  app.use(express.json({limit: '1mb'}));
  app.use((request, response, next) => {
    request.device = request.get('X-Device-Id');
    if (!request.device || request.device === 'team') return response.status(400).json({error: 'Who asks?'});
    next();
  });
  // Finds a talk that this player may read
  const find = (request, kind) => {
    const talk = talks.read(request.params.id);
    if (talk?.kind !== kind || kind === 'bug' && talk.by !== request.device) throw Object.assign(new Error('There is no such talk.'), {status: 404});
    return talk;
  };
  const picturesOf = ({body: {attachments, media = attachments}}) => (Array.isArray(media) ? media : []).map(each => String(each?.url ?? '').split('/').pop());
  const shown = (talk, device) => wish(talk, device, tags);
  const see = (talk, device) => isNewFor(talk, device) && talks.add(talk.id, {sees: device});

  // ---- Pictures in messages

  app.post(['/api/feedback/attachments', '/api/v1/issues/comment-attachments'], form, (request, response) => {
    const file = request.files?.find(each => each.fieldname === 'file');
    if (!file || file.size > LARGEST_PICTURE) return response.status(413).json({error: 'The picture is too large.'});
    needRoom();
    response.json(media([talks.keepPicture(file.buffer)])[0]);
  });
  app.get('/api/feedback/attachments/:name', (request, response) => {
    const file = talks.picture(request.params.name);
    if (!fs.existsSync(file)) return response.status(404).json({error: 'There is no such picture.'});
    response.json({data: fs.readFileSync(file).toString('base64')});
  });

  // ---- Help

  const messages = talk => talk.said.map(each => chatMessage(each, talk));
  app.get('/api/v1/chat/thread', (request, response) => {
    const talk = talks.read(Talks.chatOf(request.device)), since = Number(request.query.since) || 0;
    if (!talk) return response.status(404).json({error: 'Nothing was said yet.'});
    response.json({thread: {threadId: talk.id}, messages: messages(talk).filter(each => Date.parse(each.createdAt) >= since)});
  });
  app.get('/api/v1/chat/messages', (request, response) => {
    const talk = talks.read(Talks.chatOf(request.device));
    const since = String(request.query.since ?? '');
    response.json({messages: talk ? messages(talk).filter(each => each.createdAt >= since) : []});
  });
  app.post('/api/v1/chat/message', (request, response) => {
    const id = Talks.chatOf(request.device), {body, playerName, context} = request.body;
    if (!talks.read(id)) beginTalk(request.ip), talks.begin('chat', {id, title: `Help for ${playerName || 'a player'}`, by: request.device, name: playerName});
    response.json({thread: {threadId: id}, message: chatMessage(talks.say(id, request.device, body, {name: playerName, context, pictures: picturesOf(request)}))});
  });
  app.post('/api/v1/chat/read', (request, response) => {
    const talk = talks.read(Talks.chatOf(request.device));
    if (talk) see(talk, request.device);
    response.json({});
  });
  app.post('/api/v1/chat/resolution', (request, response) => {
    const {messageId, agreed} = request.body, talk = talks.read(Talks.chatOf(request.device));
    if (!talk?.said.some(each => each.id === messageId && (each.asks || each.wants && each.agreed === undefined))) return response.status(404).json({error: 'Nobody asked that.'});
    talks.add(talk.id, {solves: messageId, agreed: agreed === true});
    response.json({});
  });

  // ---- Files and data that the team has asked a player for. They only arrive if the player has agreed

  const open = request => {
    const talk = talks.read(Talks.chatOf(request.device));
    if (!talk?.said.some(each => each.wants && each.agreed === undefined)) throw Object.assign(new Error('Nobody asked for that.'), {status: 404});
    needRoom();
    return talk;
  };
  app.post('/api/v1/chat/upload', form, (request, response) => {
    const talk = open(request), file = request.files?.find(each => each.fieldname === 'file');
    if (!file) return response.status(400).json({error: 'There is no file.'});
    response.json({ref: talks.keepSent(talk, file.originalname, file.buffer)});
  });
  app.post('/api/v1/chat/request/result', (request, response) => {
    const talk = open(request), {messageId, status, log, error, attachments} = request.body;
    const asked = talk.said.find(each => each.id === messageId && each.wants && each.agreed === undefined);
    if (!asked) return response.status(404).json({error: 'Nobody asked that.'});
    const sent = (Array.isArray(attachments) ? attachments : []).map(each => String(each?.url ?? '')).filter(Boolean);
    if (!sent.length && typeof log === 'string') sent.push(talks.keepSent(talk, `${asked.wants}.txt`, log));
    talks.add(talk.id, {solves: messageId, agreed: true, sent, ...status !== 'ok' && {trouble: String(error ?? status)}});
    response.json({});
  });

  // ---- Reported bugs

  app.get('/api/v1/issues/impacting', (request, response) => {
    const all = talks.heads('bug'), own = all.filter(talk => talk.by === request.device), others = all.filter(talk => talk.affected.has(request.device));
    response.json({issues: [
      ...own.map(talk => ({...issue(talk), issueId: talk.id, issueType: 'bug_report', unread: isNewFor(talk, request.device)})),
      // Other players' messages about this bug are private.
      ...others.map(talk => ({...issue(talk), description: '', issueId: talk.id, issueType: 'issue', unread: talk.moved > (talk.seen[request.device] ?? '')})),
    ]});
  });
  app.get('/api/v1/issues/bug_report/:id', (request, response) => {
    const talk = find(request, 'bug');
    see(talk, request.device);
    const comments = talk.said.map(each => ({fromPlayer: each.by !== 'team', author: each.name || null, createdAt: each.at, body: each.says, id: each.id, media: media(each.pictures)}));
    response.json({issue: {...issue(talk), media: media(talk.pictures)}, comments});
  });
  app.get('/api/v1/issues/issue/:id', (request, response) => {
    const talk = talks.read(request.params.id);
    if (!talk?.affected.has(request.device)) return response.status(404).json({error: 'There is no such issue.'});
    talks.add(talk.id, {sees: request.device});
    response.json({issue: {...issue(talk), description: ''}, comments: []});
  });
  app.post('/api/v1/issues/bug_report/:id/comment', (request, response) => {
    response.json({id: talks.say(find(request, 'bug').id, request.device, request.body.body, {name: request.body.playerName, pictures: picturesOf(request)}).id});
  });

  // ---- Wishes

  app.get('/api/feedback', (request, response) => {
    const {mine, sort} = request.query;
    const size = Math.min(Number(request.query.pageSize) || PAGE, MOST_IN_A_PAGE), from = (Math.max(Number(request.query.page) || 1, 1) - 1) * size;
    const all = talks.heads('wish').filter(talk => !mine || talk.by === request.device);
    all.sort((a, b) => sort === 'votes' && b.votes.size - a.votes.size || b.at.localeCompare(a.at));
    response.json({items: all.slice(from, from + size).map(talk => shown(talk, request.device)), page: from / size + 1, hasMore: all.length > from + size});
  });
  app.get('/api/feedback/tags', (request, response) => response.json({tags}));
  app.post('/api/feedback', (request, response) => {
    const {title, description, playerName} = request.body;
    if (typeof title !== 'string' || !title.trim()) return response.status(400).json({error: 'A wish needs a title.'});
    const about = (Array.isArray(request.body.tags) ? request.body.tags : []).filter(id => tags.some(tag => tag.id === id));
    beginTalk(request.ip);
    const made = talks.begin('wish', {title: title.trim(), body: description, by: request.device, name: playerName, pictures: picturesOf(request), tags: about});
    talks.add(made.id, {vote: request.device, on: true});
    response.json({id: made.id});
  });
  app.post('/api/feedback/similarity', (request, response) => {
    // Characters that are compared. More would take too long, since the title is compared with all wishes.
    const LONGEST = 200;
    const title = String(request.body.title).slice(0, LONGEST);
    const matches = talks.heads('wish').map(talk => ({...shown(talk, request.device), score: likeness(title, talk.title.slice(0, LONGEST))}));
    response.json({matches: matches.filter(each => each.score > 0.5).sort((a, b) => b.score - a.score).slice(0, 5)});
  });
  app.post('/api/feedback/:id/vote', (request, response) => {
    const {id, votes} = find(request, 'wish');
    const on = !votes.has(request.device);
    talks.add(id, {vote: request.device, on, ...on && addressOf(request)});
    const {voteCount, hasMyVote} = shown(talks.read(id), request.device);
    response.json({voteCount, hasMyVote});
  });
  app.get('/api/feedback/:id/comments', (request, response) => {
    const talk = find(request, 'wish'), isNew = each => talk.by === request.device && each.by === 'team' && each.at > (talk.seen[request.device] ?? '');
    response.json({comments: talk.said.map(each => ({
      id: each.id, authorKind: each.by === request.device ? 'sdk' : 'other', authorName: each.name, authorIsStaff: each.by === 'team', isUnread: isNew(each),
      body: each.says, createdAt: each.at, attachments: media(each.pictures)}))});
  });
  app.post('/api/feedback/:id/comments', (request, response) => {
    const {id} = find(request, 'wish'), {body, playerName} = request.body;
    response.json({id: talks.say(id, request.device, body, {name: playerName, pictures: picturesOf(request), ...addressOf(request)}).id});
  });
  app.post('/api/v1/feedback/:id/read', (request, response) => {
    see(find(request, 'wish'), request.device);
    response.json({});
  });
  return app;
}

// Films have an address that opens in the browser: see links.js.
const media = (pictures = []) => pictures.map(name => {
  const mime = typeOf(name), type = mime.split('/')[0];
  return {type, url: `${type === 'video' ? '/api/files' : '/api/feedback/attachments'}/${name}`, mime};
});

// The mail address at which a player wants to hear of answers.
const addressOf = ({body: {email}}) => typeof email === 'string' && email.length <= 320 && /^[^\s@]+@[^\s@]+$/.test(email) ? {email} : {};

const chatMessage = (said, talk) => ({
  attachments: media(said.pictures),
  id: said.id, sender: said.by === 'team' ? 'qa' : 'sdk', body: said.says, createdAt: said.at, userName: said.name, isStaff: said.by === 'team',
  readBySdkAt: said.by === 'team' && talk?.seen[talk.by] >= said.at ? talk.seen[talk.by] : null,
  type: said.wants ? 'dataRequest' : said.asks ? 'resolution' : 'text', ...said.wants && {requestKind: said.wants, requestError: said.trouble},
  requestState: said.agreed !== undefined ? said.agreed ? 'approved' : 'declined' : said.wants ? 'pending' : null});

function issue(talk) {
  const [statusLabel, statusCategory] = STATES[talk.state];
  return {title: talk.title, description: talk.body, statusLabel, statusCategory, raisedAt: talk.at, seenByTeam: Boolean(talk.seen.team), lastUpdateAt: talk.changed || talk.at};
}

const wish = (talk, device, tags) => ({
  id: talk.id, title: talk.title, body: talk.body, voteCount: talk.votes.size, hasMyVote: talk.votes.has(device), status: talk.state,
  createdAt: talk.at, createdBy: talk.by === device ? `device:${device}` : '', authorName: talk.name, commentCount: talk.comments,
  tags: tags.filter(({id}) => talk.tags.includes(id)), attachments: media(talk.pictures),
  unreadReplyCount: talk.by === device && isNewFor(talk, device) ? 1 : 0});

// How similar two titles are. 1: all words of the shorter one are in the other. Only the first letters of each word are
// compared, so "ramp" equals "ramps".
function likeness(one, other) {
  const words = text => new Set(text.toLowerCase().split(/[^\p{L}\p{N}]+/u).filter(word => word.length > 3).map(word => word.slice(0, 4)));
  const [fewer, more] = [words(one), words(other)].sort((a, b) => a.size - b.size);
  return fewer.size < 2 ? 0 : [...fewer].filter(word => more.has(word)).length / fewer.size;
}

module.exports = {support};
