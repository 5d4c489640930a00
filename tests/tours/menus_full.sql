-- Makes thirty of each thing that menus_full has left with the backend, by thirty players, with names and texts of all lengths
-- that the game takes.
set client_min_messages = warning;

create function pg_temp.called(n int, most int) returns text immutable language sql as $$
  select left(case n % 6
    when 0 then 'The great northern canyon, part two: jumps for heavy trucks only'
    when 1 then 'Pit ' || n
    when 2 then 'Ärger am Hügel ' || n
    when 3 then rpad('WHO MOWS MOM''S WOODEN MEADOW NOW ', most, 'MOO! ')
    when 4 then 'Donaudampfschifffahrtsgesellschaftskapitänskajütenschlüsselbund'
    else n || ' frogs' end, most) $$;
create function pg_temp.words(n int, most int) returns text immutable language sql as $$
  select case n % 3 when 0 then '' when 1 then 'Bring a spare truck.'
    else rpad('', most, 'Keep to the left of the silo, jump the buses at full throttle, and mind the mud behind them. ') end $$;
create function pg_temp.player(n int) returns text immutable language sql as $$ select 'player' || lpad((1 + n % 30)::text, 2, '0') $$;

-- Each copy is the newest of its kind, with these changes. `which` chooses among different ones.
create function pg_temp.more(kind text, changes text, which text = 'true') returns void language plpgsql as $$ begin
  execute format('insert into %1$I select (jsonb_populate_record(one, jsonb_build_object(''objectId'', %2$L || n, ''createdAt'', now() - n * interval ''1 day'') || %3$s)).*
    from (select one from %1$I one where %4$s order by "createdAt" desc limit 1) newest, generate_series(1, 30) n', kind, left(kind, 6), changes, which);
end $$;

insert into "_User" select (jsonb_populate_record(one, jsonb_build_object('objectId', pg_temp.player(n - 1), 'username', name, 'loginName', lower(name), 'lookName', lower(name),
    'smallLook', lower(name), 'largeLook', upper(name), 'email', n || '@example.org', 'loginEmail', n || '@example.org', 'levelPlays', n))).*
  from (select one from "_User" one where username = 'Ben') ben, generate_series(1, 30) n,
    lateral (select n || case n % 3 when 0 then '_MAMA_WHAMMER_MUMMY' when 1 then '_Al' else 'Mudslinger' end as name) names;


-- Others' levels, Anna's own, and what belongs to the one that the tour opens
select pg_temp.more('PublishedLevel', $$jsonb_build_object('Owner', pg_temp.player(n), 'ownId', n, 'Name', pg_temp.called(n, 60), 'Description', pg_temp.words(n, 1000),
  'AverageRating', n % 6, 'RatingCount', n * n * 10, 'HighestPlayCount', n * n * n * 40, 'IsFeatured', n % 2 = 0, 'PublishedAt', now() - n * interval '1 day',
  'HasMods', n % 2 = 0, 'HasCustomMode', n % 2 = 0, 'ScriptedModeNames', jsonb_build_array(pg_temp.called(n, 60)), 'ModNames', jsonb_build_array(pg_temp.called(n + 3, 60), 'Moon'))$$);
select pg_temp.more('PublishedLevel', $$jsonb_build_object('objectId', 'mine' || n, 'ownId', 'mine' || n, 'Name', pg_temp.called(n, 60))$$);
update "Revision" set "revisionNumber" = 31 where "createdAt" = (select max("createdAt") from "Revision");  -- the game asks about newer ones
select pg_temp.more('Revision', $$jsonb_build_object('revisionNumber', n, 'revisionText', pg_temp.words(n, 200), 'isPublished', n % 2 = 0)$$);
insert into "Rating" ("objectId", "createdAt", "updatedAt", "levelId", "Level", "User", "Rating", "Review")
  select 'rate' || n, now(), now(), id, id, pg_temp.player(n), 1 + n % 5, pg_temp.words(n, 500) from (select "objectId" as id from "PublishedLevel" where "Name" = 'Dust Bowl') level, generate_series(1, 45) n;  -- three pages
insert into "Leaderboards" ("objectId", "createdAt", "updatedAt", "levelId", "GameMode", period, "user", "LevelScore", "HorsePower", "TruckOID", "liveryId", "bestCombo", "replayUrl", cadence, "periodEnd")
  select 'score' || n || mode, now(), now(), "objectId", mode, 0, pg_temp.player(n), 123456789 / n, 1500, 3 + n, '', 4, '', '', 0
  from "PublishedLevel", unnest(array['Freestyle', 'Drag']) mode, generate_series(1, 60) n where "Name" = 'Dust Bowl';
-- Anna is the last, and so not among those whom the board lists
insert into "Leaderboards" select (jsonb_populate_record(one, jsonb_build_object('objectId', 'last', 'LevelScore', 5, 'user', anna."objectId"))).*
  from (select one from "Leaderboards" one where "GameMode" = 'Freestyle' limit 1) one, "_User" anna where username = 'Anna';

select pg_temp.more('LevelGroup', $$jsonb_build_object('Owner', pg_temp.player(n), 'ownId', n, 'displayName', pg_temp.called(n, 50), 'description', pg_temp.words(n, 100), 'inviteCode', 'T' || n,
  'IsFeatured', n % 2 = 0, 'tags', jsonb_build_array('mud', pg_temp.called(n, 30)), 'plays', n * n * n * 100)$$);
select pg_temp.more('LevelGroupProgress', $$jsonb_build_object('user', pg_temp.player(n), 'scoredAt', 1000 * extract(epoch from now()) - n)$$);
select pg_temp.more('LevelGroupLeaderboards', $$jsonb_build_object('user', pg_temp.player(n), 'LevelScore', 8000 + n * 100, 'TruckOID', n)$$);
insert into "LevelGroupPost" ("objectId", "createdAt", "updatedAt", "leagueId", "rotationStart", author, message, reactions)
  select 'post' || n, now() - n * interval '1 hour', now(), "leagueId", "rotationStart", "user", pg_temp.words(n + 1, 500), '{}'
  from (select * from "LevelGroupProgress" order by "createdAt" desc limit 1) one, generate_series(1, 30) n;

select pg_temp.more('CommunityGameMode', $$jsonb_build_object('Owner', pg_temp.player(n), 'ownId', n, 'Name', pg_temp.called(n, 60), 'Description', pg_temp.words(n, 1000), 'UseCount', n * n * n * 100,
  'Kind', case n % 3 when 0 then 'mod' else 'mode' end, 'Tags', jsonb_build_array('mud', pg_temp.called(n, 30)))$$);
select pg_temp.more('CommunityLevelProp', $$jsonb_build_object('ownId', n, 'Name', pg_temp.called(n, 60))$$);
select pg_temp.more('Message', $$jsonb_build_object('body', pg_temp.words(1 + n % 2, 400), 'createdAt', now())$$);  -- older ones are only for older players
insert into "Message" ("objectId", "createdAt", "updatedAt", type, body, "to") select 'alone', now() - interval '1 minute', now(), 'player', 'For Anna alone', "objectId" from "_User" where username = 'Anna';
select pg_temp.more('SavedGame', $$jsonb_build_object('name', pg_temp.called(n, 60) || '.' || n)$$);
select pg_temp.more('Replay', $$jsonb_build_object('user', pg_temp.player(n), 'ownId', n, 'code', 'T' || n, 'levelName', pg_temp.called(n, 60), 'by', '', 'views', n * n * n * 10, 'score', n * n * n * 5000)$$);

-- Anna's pictures
select pg_temp.more('AIGenericEvent', $$jsonb_build_object('objectId', (one)."targetKey" || n, 'userPrompt', pg_temp.words(n + 1, 400))$$, '"targetKey" = ' || quote_literal(kind))
  from unnest(array['flag', 'poster', 'logo', 'tyres']) kind;
select pg_temp.more('ZOZizizaEvent', $$jsonb_build_object('userPrompt', pg_temp.words(n + 1, 400), 'truckName', pg_temp.called(n, 40))$$);

insert into "BuildWorld" ("objectId", "createdAt", "updatedAt", "Owner", name, "baseLevelId", "baseLevelName", "maxPlayers", listed, revision, presence, trusted, admitted, closed, "foundedFrom")
  select 'world' || n, now(), now(), pg_temp.player(n), pg_temp.called(n, 60), 'EMPTY', '', 16, true, 1, '[]', '[]', '[]', false, n from generate_series(1, 30) n;
insert into "Ban" ("objectId", "createdAt", "updatedAt", scope, "user", by, reason, until)
  select 'ban' || n, now(), now(), 'sessions ' || "objectId", pg_temp.player(n), "objectId", pg_temp.words(n, 500), now() + n * n * interval '1 hour' from "_User", generate_series(1, 30) n where username = 'Anna';
