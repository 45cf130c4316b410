-- What the rail keeps: who is connected with whom, and what they have told each other. Runs at every
-- start. Tokens are kept as hashes: whoever reads the tables can't use them.

create table if not exists invites (
  -- The invite's name, which both the business and the link carry.
  jti text primary key,
  -- The owner of the business.
  business uuid not null,
  kind text not null check (kind in ('pm', 'employee')),
  -- How the business introduces itself.
  profile jsonb not null,
  owner_token text not null,
  link_token text not null unique,
  -- The six digits that a crew member types.
  code text,
  expires_at timestamptz not null,
  -- The number of the place in the crew.
  slot integer,
  created_at timestamptz not null default now()
);

create index if not exists invites_business on invites (business, created_at);

create table if not exists connections (
  id text primary key,
  -- An invite makes one connection.
  jti text not null unique references invites (jti),
  business uuid not null,
  kind text not null check (kind in ('pm', 'employee')),
  slot integer,
  owner_name text not null,
  peer_name text not null,
  owner_token text not null,
  peer_token text not null,
  -- The accepting end has proved that it has its token: nobody else gets one for the same invite.
  peer_known boolean not null default false,
  -- The last event of the log, and how far each end has read it.
  last_seq bigint not null default 0,
  owner_read bigint not null default 0,
  peer_read bigint not null default 0,
  revoked_at timestamptz,
  created_at timestamptz not null default now()
);

create index if not exists connections_business on connections (business);

-- The logs. A change is a new event, never an edit of an old one.
create table if not exists events (
  connection_id text not null references connections (id),
  seq bigint not null,
  id uuid not null default gen_random_uuid(),
  sender text not null check (sender in ('owner', 'peer')),
  type text not null,
  payload json not null,
  client_event_id text not null,
  created_at timestamptz not null default clock_timestamp(),
  primary key (connection_id, seq),
  unique (connection_id, client_event_id)
);

-- Where the devices of each end can be knocked.
create table if not exists push_tokens (
  connection_id text not null references connections (id),
  token text not null,
  platform text not null,
  updated_at timestamptz not null default now(),
  primary key (connection_id, token)
);

create table if not exists receipt_scans (
  connection_id text not null references connections (id),
  scanned_at timestamptz not null default now()
);

create index if not exists receipt_scans_connection on receipt_scans (connection_id, scanned_at);

-- Only the rail itself works with them. A host may open every new table to everybody.
alter table invites enable row level security;
alter table connections enable row level security;
alter table events enable row level security;
alter table push_tokens enable row level security;
alter table receipt_scans enable row level security;
