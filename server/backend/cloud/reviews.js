// One for each player and level.
const {MASTER, optionalText, whole, isOwner, refuse} = require('./checks');
const {define, anybody, account, perMinute} = require('./rights');
const {Id, Words, Count, Whole} = require('./forms');
const {LARGEST_PAGE, findAll, findOne, inTurn, wire, sortedBy} = require('./records');
const {visibleLevel} = require('./levels');
const {grant} = require('./points');

const ownReview = (request, level) => findOne('Rating', {levelId: level.id, User: request.user}, 'User');

define('ReviewLevel_v3', account, perMinute(30), {level: Id, rating: Count(5), review: Words(2000)}, async request => {
  const level = await visibleLevel(request);
  if (isOwner(request, level)) refuse('You have made this level. Others rate it.');
  return inTurn(`review ${level.id}`, async () => {
    const review = await ownReview(request, level) ?? new Parse.Object('Rating', {levelId: level.id, Level: level, User: request.user});
    await review.save({Rating: whole(request, 'rating', 0, 5), Review: optionalText(request, 'review')}, MASTER);
    const stars = (await findAll('Rating', {levelId: level.id})).map(one => one.get('Rating')).filter(Boolean);
    await level.save({RatingCount: stars.length, AverageRating: stars.reduce((sum, one) => sum + one / stars.length, 0)}, MASTER);
    await grant(request.user, 'reviewedLevel');
    return wire(review);
  });
});

define('GetLevelReviewByUser', account, perMinute(300), {level: Id}, async request => wire(await ownReview(request, await visibleLevel(request))));

async function reviewsOf(request) {
  const level = await visibleLevel(request);
  const all = sortedBy(await findAll('Rating', {levelId: level.id}, 'User'), one => one.updatedAt);
  const count = whole(request, 'count', 1, LARGEST_PAGE), first = whole(request, 'page') * count;
  return {results: all.slice(first, first + count).map(one => wire(one)), count: all.length};
}

const REVIEWS = {level: Id, count: Count(1, LARGEST_PAGE), page: Whole};

define('GetAndCountLevelReviews_v2', anybody, perMinute(300), REVIEWS, reviewsOf);
define('GetLevelReviews_v2', anybody, perMinute(300), REVIEWS, async request => (await reviewsOf(request)).results);
define('CountLevelReviews_v2', anybody, perMinute(300), {level: Id}, async request => (await reviewsOf(request)).count);
