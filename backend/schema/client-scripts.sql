-- The client's scripts, for processes and pages of other versions. See backend/server/client-scripts/.

/** Scripts and styles of each version that runs or ran lately. A name goes with its content. */
create table app.client_scripts (
  name text primary key,
  -- As gzip.
  packed bytea not null,
  in_use_at timestamptz not null default now()
);

-- == keys and policies ==

-- == procedures ==
