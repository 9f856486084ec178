-- The record database, alike for SQLite and PostgreSQL: a table for each record type, a column for each field.
-- Every table begins with the record's name, who made it, when, and how often it was saved.
-- Dates are milliseconds since 1970. A reference is the name of a record, an asset the id of a row of "assets".

-- A posted drawing.
CREATE TABLE IF NOT EXISTS "Images" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "file" TEXT, "preview" TEXT, "thumbnail" TEXT,  -- assets: JPEG in three sizes
  "width" TEXT, "height" TEXT, "landscape" TEXT,  -- pixels, in decimal
  "user" TEXT, "createdAt" BIGINT,
  "name" TEXT, "title" TEXT, "email" TEXT,        -- percent-escaped
  "parentDrawing" TEXT,                           -- the post that was its template, or ''
  "voteCount" BIGINT, "downloadCount" BIGINT,
  "reported" BIGINT,
  "hidden" BIGINT,                                -- 1: hidden, 2: left out of the popular ones
  "importPhoto" BIGINT,                           -- 1: nearly empty, or an imported picture
  "featured" BIGINT,                              -- 1: chosen by the moderators, 2: by a pro
  "inspiring" BIGINT,
  "postBuildVersion" TEXT, "updateBuildVersion" TEXT, "albumID" TEXT, "appID" TEXT
);
CREATE INDEX IF NOT EXISTS images_by_date ON "Images" (created, id);
CREATE INDEX IF NOT EXISTS images_by_user ON "Images" ("user", created, id);
CREATE INDEX IF NOT EXISTS images_featured ON "Images" ("featured", created, id);
CREATE INDEX IF NOT EXISTS images_inspiring ON "Images" ("inspiring", created, id);

-- How to reach who posted a drawing, under the drawing's name. A server moves the address here from "Images", for the
-- eyes of the poster and of the moderators.
CREATE TABLE IF NOT EXISTS "Contact" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "email" TEXT
);

-- A like.
CREATE TABLE IF NOT EXISTS "Votes" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "createdAt" BIGINT, "user" TEXT, "image" TEXT,
  UNIQUE ("image", "user")
);
CREATE INDEX IF NOT EXISTS votes_by_user ON "Votes" ("user", "createdAt", id);

-- A complaint about a post.
CREATE TABLE IF NOT EXISTS "Report" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "Reporter" TEXT, "Image" TEXT, "Reason" TEXT
);
CREATE INDEX IF NOT EXISTS reports_by_image ON "Report" ("Image");

-- What everybody may know of a member.
CREATE TABLE IF NOT EXISTS "Users" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "postCount" BIGINT,
  "likeCount" BIGINT,  -- likes received
  "voteCount" BIGINT,  -- likes given
  "userFlags" BIGINT
);

-- What only the member may know.
CREATE TABLE IF NOT EXISTS "Private" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "cloudDevices" TEXT  -- a list, in JSON
);

-- The community's settings: one record, named "settings".
CREATE TABLE IF NOT EXISTS "Settings" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "popularVotes" BIGINT  -- the fewest likes of a popular post
);

-- A usage report.
CREATE TABLE IF NOT EXISTS "Analytics" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "report" TEXT,  -- asset: a property list
  "appName" TEXT, "appVersion" DOUBLE PRECISION, "systemVersion" DOUBLE PRECISION
);

-- A movie of the tutorial folder.
CREATE TABLE IF NOT EXISTS "TutorialVideo" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "Title" TEXT, "preferredIndex" BIGINT, "backgroundColor" TEXT,
  "videoPreview" TEXT, "videoFile" TEXT  -- assets
);

-- A daily activity.
CREATE TABLE IF NOT EXISTS "Activity" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "title" TEXT,         -- plain, or a JSON object with a title for each language
  "author" TEXT, "link" TEXT,
  "availability" TEXT,  -- yyyy-MM-dd
  "media" TEXT          -- a record of "ActivityMedia"
);

-- The picture of a daily activity.
CREATE TABLE IF NOT EXISTS "ActivityMedia" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "iPad" TEXT, "iPhone" TEXT  -- assets
);

-- A file of a brush preset that is being tried.
CREATE TABLE IF NOT EXISTS "Preset" (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  "Path" TEXT, "Timestamp" BIGINT,
  "File" TEXT  -- asset
);

-- An asset never changes, and goes with its record.
CREATE TABLE IF NOT EXISTS assets (
  id TEXT PRIMARY KEY, creator TEXT NOT NULL, created BIGINT NOT NULL, tag BIGINT NOT NULL,
  record TEXT NOT NULL,  -- type/name
  field TEXT NOT NULL,
  data BYTEA NOT NULL
);
CREATE INDEX IF NOT EXISTS assets_by_record ON assets (record);
