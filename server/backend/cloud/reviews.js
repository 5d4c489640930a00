// Players' reviews of levels. Each player can write one for each level.
const {MASTER, isOwner, refuse} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Id, Words, Count, Whole, PageSize} = require('./forms');
const {read, findOne, countOf, inTurn, wire} = require('./records');
const {visibleLevel} = require('./levels');
const {grant} = require('./points');
const {Tries} = require('./tries');
const {PLAYERS, addressOf} = require('../senders');
const {sql} = require('../sql');

const newReviews = new Tries('reviews', PLAYERS, 24 * 3600 * 1000);  // of one level from one address

const ownReview = (request, level) => findOne('Rating', {levelId: level.id, User: request.user}, 'User');

define('ReviewLevel_v3', account, perMinute(30), {level: Id, rating: Count(5), review: Words(2000)}, async request => {
  const level = await visibleLevel(request);
  if (isOwner(request, level)) refuse('You have made this level. Others rate it.');
  return inTurn(`review ${level.id}`, async () => {
    const known = await ownReview(request, level), from = `${level.id} ${addressOf(request)}`;
    if (!known && newReviews.isOver(from)) refuse('Too many players have rated this level from there today.');
    if (!known) newReviews.add(from);
    const review = known ?? new Parse.Object('Rating', {levelId: level.id, Level: level, User: request.user});
    await review.save({Rating: request.params.rating, Review: request.params.review}, MASTER);
    await sql(`
      UPDATE "PublishedLevel" SET "RatingCount" = count, "AverageRating" = coalesce(average, 0)
      FROM (SELECT count(*), avg("Rating") AS average FROM "Rating" WHERE "levelId" = $1 AND "Rating" > 0) stars WHERE "objectId" = $1`, [level.id]);
    await grant(request.user, 'reviewedLevel');
    return wire(review);
  });
});

define('GetLevelReviewByUser', account, perMinute(300), {level: Id}, async request => wire(await ownReview(request, await visibleLevel(request))));

// The latest first.
function reviewsOf(request, level) {
  const {count, page} = request.params;
  return read('Rating', `WHERE "levelId" = $1 ORDER BY "updatedAt" DESC OFFSET ${page * count} LIMIT ${count}`, [level.id], 'User');
}
const counted = level => countOf('Rating', {levelId: level.id});

const REVIEWS = {level: Id, count: PageSize(), page: Whole};

define('GetAndCountLevelReviews_v2', anybody, perMinute(300), REVIEWS, async request => {
  const level = await visibleLevel(request);
  return {results: await reviewsOf(request, level), count: await counted(level)};
});
define('GetLevelReviews_v2', anybody, perMinute(300), REVIEWS, async request => reviewsOf(request, await visibleLevel(request)));
define('CountLevelReviews_v2', anybody, perMinute(300), {level: Id}, async request => counted(await visibleLevel(request)));
