-- What the hosted project brings along and the local one has to make: roles, the auth service's
-- tables, and the mail that isn't sent. Runs before schema.sql, and again at every start.

do $$
begin
  if not exists (select from pg_roles where rolname = 'authenticated') then
    create role anon nologin;
    create role authenticated nologin;
    begin
      create role service_role nologin bypassrls;
    exception when insufficient_privilege then
      -- Many hosts keep that right to themselves, and here nobody comes as this role.
      create role service_role nologin;
    end;
  end if;
end
$$;

-- The server works as whoever asks.
do $$
begin
  grant anon, authenticated to current_user;
exception when insufficient_privilege then
  -- Another database's user has made them, and somebody else may have granted them. Else this is refused, too.
  set local role anon;
  set local role authenticated;
  reset role;
end
$$;

create schema if not exists auth;

create table if not exists auth.users (
  id uuid primary key default gen_random_uuid(),
  email text not null unique,
  encrypted_password text not null,
  email_confirmed_at timestamptz,
  -- The claims that only the server writes.
  raw_app_meta_data jsonb not null default '{}',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

create table if not exists auth.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  created_at timestamptz not null default now()
);

-- Tokens are kept as hashes: whoever reads the table can't use them.
create table if not exists auth.refresh_tokens (
  token_hash text primary key,
  session_id uuid not null references auth.sessions (id) on delete cascade,
  -- The token that this one was given out for, if any.
  parent text,
  used boolean not null default false,
  created_at timestamptz not null default now()
);

create index if not exists refresh_tokens_parent on auth.refresh_tokens (parent);

-- What goes with an account and its sessions is found without reading everybody's.
create index if not exists sessions_user on auth.sessions (user_id);
create index if not exists refresh_tokens_session on auth.refresh_tokens (session_id);

-- Links in mails that work once.
create table if not exists auth.one_time_tokens (
  token_hash text primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  purpose text not null check (purpose in ('reset', 'confirm')),
  -- The address that a 'confirm' link proves.
  email text not null,
  created_at timestamptz not null default now()
);

-- The addresses that accounts have left of late. A thief may have moved the account, so whoever reads the mail
-- there can take it back, and nobody else gets the address until then.
create table if not exists auth.former_addresses (
  -- In the order in which the account left them, whatever the clock did.
  place bigint generated always as identity primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  email text not null,
  left_at timestamptz not null default now(),
  kept_until timestamptz not null default now() + interval '14 days',
  -- The tokens of the links that were mailed there, as hashes.
  links text[] not null default '{}',
  mailed_at timestamptz
);

-- Whoever waited for an address while its account was leaving it finds it free: only now can they see that
-- it's kept.
create or replace function auth.keep_address() returns trigger
language plpgsql
as $$
begin
  if exists (
    select from auth.former_addresses
    where email = new.email and user_id <> new.id and kept_until > now()
  ) then
    raise unique_violation using message = 'This address is kept for an account that has left it';
  end if;
  return null;
end
$$;

create or replace trigger keep_address
  after insert or update of email on auth.users
  for each row execute function auth.keep_address();

create table if not exists auth.signing_keys (
  secret text not null,
  created_at timestamptz not null default now()
);

-- Servers that start at once must not sign with two.
create unique index if not exists signing_keys_only on auth.signing_keys ((true));

create schema if not exists mail;

create table if not exists mail.messages (
  id bigint generated always as identity primary key,
  sent_at timestamptz not null default now(),
  sender text not null,
  reply_to text not null,
  recipient text not null,
  cc text not null,
  subject text not null,
  html text not null,
  -- Mail to a customer. A copy that is forwarded back to the inbox is no new work.
  outbound boolean not null,
  attachments jsonb not null
);

-- What the outside services would keep: small stand-ins of this machine's own play them.

create schema if not exists outside;

create table if not exists outside.card_accounts (
  id text primary key,
  business text not null,
  details_submitted boolean not null default false,
  charges_enabled boolean not null default false
);

-- Whoever asks again under one name gets the account that was opened for it.
alter table outside.card_accounts add column if not exists request text unique;

create table if not exists outside.card_payments (
  id text primary key,
  account_id text not null references outside.card_accounts (id),
  description text not null,
  amount numeric(12, 2) not null check (amount > 0),
  status text not null check (status in ('waiting', 'succeeded')),
  created_at timestamptz not null default now()
);

create table if not exists outside.accounting_drafts (
  id uuid primary key default gen_random_uuid(),
  organisation text not null,
  number text not null,
  customer text not null,
  total numeric(12, 2) not null,
  created_at timestamptz not null default now()
);

-- Whoever asks again under one name gets the draft that was made for it.
alter table outside.accounting_drafts add column if not exists request text;
create unique index if not exists accounting_drafts_request
  on outside.accounting_drafts (organisation, request);

create table if not exists outside.images (
  id text primary key,
  type text not null,
  bytes bytea not null
);
