DELETE FROM "LevelGroup" WHERE "displayName" = 'Dusty Days';
DELETE FROM "Revision" WHERE "levelId" IN (SELECT "objectId" FROM "PublishedLevel" WHERE "Name" = 'Park');
DELETE FROM "PublishedLevel" WHERE "Name" = 'Park';
