-- A year of a town: 20,000 players, 20,000 levels, 200 leagues, and a million scores, a fifth of them in leagues. All have ids
-- that can be told from their number, such as "level00042", so the load program needs no list of them.
set statement_timeout = 0;
set synchronous_commit = off;
begin;

create function pg_temp.id(kind text, n bigint) returns text immutable language sql as $$ select kind || lpad(n::text, 10 - length(kind), '0') $$;
-- Spreads numbers over the players, each to another one.
create function pg_temp.player(n bigint) returns text immutable language sql as $$ select pg_temp.id('user', 1 + n * 7919 % 20000) $$;
create function pg_temp.some_day() returns timestamptz volatile language sql as $$ select now() - random() * interval '365 days' $$;
-- Leagues have seasons of 30 days, and the fourth one runs. In milliseconds since 1970.
create function pg_temp.season(n int) returns float8 stable language sql as $$
  select (floor(extract(epoch from now()) / 86400) - 10 - 30 * (3 - n)) * 86400000 $$;

insert into "_User" ("objectId", "createdAt", "updatedAt", username, "loginName", "lookName", email, "loginEmail", _rperm, _wperm)
  select pg_temp.id('user', n), day, day, 'Player ' || n, 'player ' || n, 'player ' || n, 'p' || n || '@example.org', 'p' || n || '@example.org',
         array['*', pg_temp.id('user', n)], array[pg_temp.id('user', n)]
  from generate_series(1, 20000) n, lateral (select pg_temp.some_day() + n * interval '0 s' as day) days;
insert into "_Session" ("objectId", "createdAt", "updatedAt", "user", "sessionToken", "expiresAt", "createdWith")
  select pg_temp.id('in', n), now(), now(), pg_temp.id('user', n), 'r:load' || n, now() + interval '1 year', '{"action": "login"}' from generate_series(1, 20000) n;

-- They look like a level that came with the backend. Few are played much, and one player in ten builds.
insert into "PublishedLevel"
  select (jsonb_populate_record(level, jsonb_build_object(
    'objectId', pg_temp.id('level', n), 'Owner', pg_temp.player(n % 2000), 'ownId', n::text, 'Name', 'Level ' || n, 'IsHidden', false, 'IsFeatured', n % 500 = 0,
    'GameModeData', case n % 4 when 0 then '{"FREESTYLE": 8, "DRAGRACE": 4}' when 1 then '{"FREESTYLE": 8, "FREEROAM": 8}' when 2 then '{"FREESTYLE": 1}' else '{"FREESTYLE": 1, "FLOORISLAVA": 1}' end::jsonb,
    'HighestPlayCount', 200000 / (n + 10), 'RatingCount', 3, 'AverageRating', 2 + n % 4, 'HasCustomMode', n % 50 = 0, 'createdAt', day, 'updatedAt', day, 'PublishedAt', day))).*
  from (select level from "PublishedLevel" level where "ThumbnailPublished" is not null limit 1) model, generate_series(1, 20000) n, lateral (select pg_temp.some_day() + n * interval '0 s' as day) days;
update "_User" set "levelPlays" = made.plays from (select "Owner", sum("HighestPlayCount") as plays from "PublishedLevel" group by 1) made where "objectId" = "Owner";
insert into "Revision"
  select (jsonb_populate_record(revision, jsonb_build_object(
    'objectId', pg_temp.id('rev', n * 3 + part), 'levelId', pg_temp.id('level', n), 'level', pg_temp.id('level', n), 'revisionNumber', part + 1, 'isPublished', part <> 1))).*
  from (select revision from "Revision" revision limit 1) model, generate_series(1, 20000) n, generate_series(0, 2) part;
insert into "Rating" ("objectId", "createdAt", "updatedAt", "levelId", "Level", "User", "Rating", "Review")
  select pg_temp.id('rate', n * 3 + part), now(), now(), pg_temp.id('level', n), pg_temp.id('level', n), pg_temp.player(n + part), 2 + n % 4, 'Steep' from generate_series(1, 20000) n, generate_series(0, 2) part;

insert into "Leaderboards" ("objectId", "createdAt", "updatedAt", "levelId", "GameMode", period, "user", "LevelScore", "HorsePower", "TruckOID", "liveryId", "bestCombo", "replayUrl", cadence, "periodEnd")
  select pg_temp.id('s', row_number() over ()), now(), pg_temp.some_day(), pg_temp.id('level', n), 'Freestyle', 0, pg_temp.player(n + i), floor(random() * 900000), 1500, 3, '', 4, '', '', 0
  from generate_series(1, 20000) n, generate_series(1, 104000 / (n + 8)) i;

insert into "LevelGroup" ("objectId", "createdAt", "updatedAt", "Owner", "ownId", "groupName", "displayName", description, published, "IsFeatured", "inviteCode", collage, tags, "levelIds", "gameModes",
                          "mechanicalFailures", plays, schedule)
  select pg_temp.id('league', n), pg_temp.some_day(), now(), pg_temp.player(n), n::text, 'League ' || n, 'League ' || n, '', true, n % 20 = 0, 'T' || lpad(n::text, 3, '0'), '[]', '["town"]',
         (select jsonb_agg(pg_temp.id('level', n * 10 + i)) from generate_series(0, 9) i), (select jsonb_agg('FREESTYLE'::text) from generate_series(0, 9)),
         false, n * 100, jsonb_build_array(jsonb_build_object('from', pg_temp.season(0), 'end', pg_temp.season(1), 'days', 30))
  from generate_series(1, 200) n;
insert into "LevelGroupLeaderboards" ("objectId", "createdAt", "updatedAt", "leagueId", place, "rotationStart", "GameMode", "user", "scoredAt", "LevelScore", "HorsePower", "TruckOID", "liveryId", "bestCombo", "replayUrl")
  select pg_temp.id('r', row_number() over ()), now(), now(), pg_temp.id('league', n), pg_temp.id('level', n * 10 + event), pg_temp.season(season), 'Freestyle', pg_temp.player(n * 50 + i),
         pg_temp.season(season) + random() * 864000000, floor(random() * 900000), 1500, 3, '', 4, ''
  from generate_series(1, 200) n, generate_series(0, 3) season, generate_series(1, 50) i, generate_series(0, 4) event;
insert into "LevelGroupProgress" ("objectId", "createdAt", "updatedAt", "leagueId", "rotationStart", "user", places, skips, runs, claimed, "scoredAt")
  select pg_temp.id('p', row_number() over ()), now(), now(), pg_temp.id('league', n), pg_temp.season(season), pg_temp.player(n * 50 + i),
         (select jsonb_object_agg(pg_temp.id('level', n * 10 + event) || ' Freestyle', jsonb_build_object('levelIndex', event, 'bestTime', 0, 'objectives', '{}'::jsonb)) from generate_series(0, 4) event),
         0, '[]', season < 3, pg_temp.season(season) + random() * 864000000
  from generate_series(1, 200) n, generate_series(0, 3) season, generate_series(1, 50) i;
insert into "LevelGroupPost" ("objectId", "createdAt", "updatedAt", "leagueId", "rotationStart", author, message, reactions)
  select pg_temp.id('post', n * 4 + season), now(), now(), pg_temp.id('league', n), pg_temp.season(season), pg_temp.player(n), 'Sunday, 8 pm', '{}' from generate_series(1, 200) n, generate_series(0, 3) season;

insert into "SavedGame" ("objectId", "createdAt", "updatedAt", "user", name, data, "savedAt")
  select pg_temp.id('g', n * 10 + i), now(), now(), pg_temp.id('user', n), 'old.' || i, 'none.zip', 0 from generate_series(1, 20000) n, generate_series(0, 9) i;
insert into "Message" ("objectId", "createdAt", "updatedAt", "to", type, body, read)
  select pg_temp.id('m', n), now(), now(), case when n > 10 then pg_temp.player(n) end, case when n > 10 then 'player' else 'global' end, 'Well done', n % 2 = 0 from generate_series(1, 20000) n;
commit;
analyze;
