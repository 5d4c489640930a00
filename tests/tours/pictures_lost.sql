UPDATE "_User" SET "posterAssignments" = NULL;
DELETE FROM "AIGenericEvent";
DELETE FROM "AITextureEvent";
DELETE FROM "Revision" WHERE "levelId" IN (SELECT "objectId" FROM "PublishedLevel" WHERE "Name" = 'Park');
DELETE FROM "PublishedLevel" WHERE "Name" = 'Park';
