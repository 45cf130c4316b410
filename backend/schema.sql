-- The tables of the backend with the rules that hold for every device. The hosted project and the
-- local one run the same file; it can be run again at any time.
--
-- Callers arrive as `authenticated` (a signed-in person), `anon` (the publishable key alone) or
-- `service_role` (the server's own functions, which the row rules let through). Who is asking
-- stands in the claims of the access token.

create schema if not exists private;
grant usage on schema private to anon, authenticated, service_role;

create or replace function private.person() returns uuid
language sql stable
as $$
  select (nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'sub')::uuid
$$;


-- Team members: other people's logins that work in the owner's business.

create table if not exists public.business_members (
  owner_uid uuid not null references auth.users (id) on delete cascade,
  member_uid uuid not null references auth.users (id) on delete cascade,
  display_name text not null default '',
  role text not null check (role in ('office', 'supervisor')),
  status text not null default 'pending' check (status in ('pending', 'live')),
  created_at timestamptz not null default now(),
  primary key (owner_uid, member_uid),
  check (owner_uid <> member_uid)
);

-- A session works on one business, so a person can be a live member of one only.
create unique index if not exists business_members_live
  on public.business_members (member_uid) where status = 'live';

-- The businesses that the caller may work in: their own, and the one where they are a live member
-- in one of the given roles. It reads the table and not the token's claims, so whoever is removed
-- from a team is out at once.
create or replace function private.businesses(variadic roles text[]) returns uuid[]
language sql stable security definer set search_path = ''
as $$
  select array_agg(owner_uid) || private.person()
  from public.business_members
  where member_uid = private.person() and status = 'live' and role = any (roles)
$$;

-- Puts the membership into the claims that the person's next access token carries.
create or replace function private.claim_membership() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  member uuid := coalesce(new.member_uid, old.member_uid);
begin
  update auth.users
  set raw_app_meta_data =
    (coalesce(raw_app_meta_data, '{}') - 'sup_owner' - 'sup_role') || coalesce(
      (
        select jsonb_build_object('sup_owner', owner_uid, 'sup_role', role)
        from public.business_members
        where member_uid = member and status = 'live'
      ),
      '{}'
    )
  where id = member;
  return null;
end
$$;

create or replace trigger claim_membership
  after insert or update or delete on public.business_members
  for each row execute function private.claim_membership();

alter table public.business_members enable row level security;

drop policy if exists own_memberships on public.business_members;
create policy own_memberships on public.business_members for select to authenticated
  using (member_uid = (select private.person()));


-- The records of every business, one row each.

create table if not exists public.vlm_records (
  user_id uuid not null references auth.users (id) on delete cascade,
  type text not null,
  record_id text not null,
  payload jsonb not null,
  deleted boolean not null default false,
  updated_at timestamptz not null default now(),
  server_updated_at timestamptz not null,
  primary key (user_id, type, record_id)
);

create index if not exists vlm_records_changes
  on public.vlm_records (user_id, server_updated_at, record_id);

-- A time that a device has noted on a record, in milliseconds; 0 when there is none.
create or replace function private.noted_time(noted jsonb) returns numeric
language sql immutable
as $$
  select case jsonb_typeof(noted) when 'number' then noted::numeric else 0 end
$$;

-- When a record was last changed on a device.
create or replace function private.changed_at(payload jsonb) returns numeric
language sql immutable
as $$
  select private.noted_time(payload -> '_u')
$$;

-- When somebody last gave a paid record another status, or deleted it.
create or replace function private.unpaid_at(payload jsonb) returns numeric
language sql immutable
as $$
  select private.noted_time(payload -> case when payload -> 'deleted' = 'true' then '_u' else '_unpaid' end)
$$;

-- The leading number of an amount as it was typed; 0 when there is none.
create or replace function private.amount(typed jsonb) returns numeric
language sql immutable
as $$
  select coalesce(substring(typed #>> '{}' from '^\s*([-+]?(?:\d+\.?\d*|\.\d+))')::numeric, 0)
$$;

-- One version of a document with the payments that only another version of it knows. Devices add
-- payments and never take one away, so whichever version wins, all money that came in stays listed.
create or replace function private.with_payments_of(doc jsonb, other jsonb) returns jsonb
language plpgsql immutable
as $$
declare
  missing jsonb;
  received numeric;
  total numeric;
begin
  select jsonb_agg(payment), sum(private.amount(payment -> 'amount')) into missing, received
  from jsonb_path_query(other, '$.payments[*]') as payment
  where not exists (
    select
    from jsonb_path_query(doc, '$.payments[*]') as known
    where (known -> 'date', known -> 'amount', known -> 'method')
      is not distinct from (payment -> 'date', payment -> 'amount', payment -> 'method')
  );
  if missing is null then
    return doc;
  end if;
  received := round(received + private.amount(doc -> 'amountPaid'), 2);
  doc := doc || jsonb_build_object('amountPaid', received, 'payments', (
    select jsonb_agg(payment order by payment ->> 'date')
    from jsonb_path_query(jsonb_build_array(doc -> 'payments', missing), '$[*][*]') as payment
    where payment <> 'null'
  ));
  select coalesce(sum(private.amount(line -> 'qty') * private.amount(line -> 'price')), 0)
    * case when doc -> 'gst' = '"10"' then 1.1 else 1 end
  into total
  from jsonb_path_query(doc, '$.items[*]') as line;
  if total > 0 and received >= total - 0.005 then
    doc := doc || jsonb_build_object(
      'status', 'paid',
      'paidAt', coalesce(doc ->> 'paidAt', other ->> 'paidAt', doc #>> '{payments,-1,date}'),
      'paidBy', coalesce(doc ->> 'paidBy', other ->> 'paidBy')
    );
  end if;
  return doc;
end
$$;

-- One version of a record, paid when another version of it is. As on the devices, only somebody who
-- saw it paid can turn it back.
create or replace function private.with_status_of(record jsonb, other jsonb) returns jsonb
language plpgsql immutable
as $$
begin
  if private.unpaid_at(other) > private.unpaid_at(record) then
    record := record || jsonb_build_object('_unpaid', private.unpaid_at(other));
  end if;
  if 'paid' = other ->> 'status' and 'paid' is distinct from record ->> 'status'
    and private.changed_at(other) >= private.unpaid_at(record)
  then
    record := record || (
      select jsonb_object_agg(key, value)
      from jsonb_each(other)
      where key in ('status', 'paidAt', 'paidBy')
        -- Listed payments have been added up already.
        or key = 'amountPaid' and record #> '{payments,0}' is null
    );
  end if;
  return record;
end
$$;

-- Decides between the stored version of a record and the incoming one, in the same statement as the
-- write. The row's time moves whichever wins, so the sender's next pull brings it the truth.
create or replace function private.settle_record() returns trigger
language plpgsql
as $$
declare
  other jsonb := old.payload;
  both_live constant boolean := not old.deleted and not new.deleted;
begin
  if private.changed_at(old.payload) > private.changed_at(new.payload) then
    other := new.payload;
    new.payload := old.payload;
    new.deleted := old.deleted;
  end if;
  if both_live and new.type = 'docs' then
    new.payload := private.with_payments_of(new.payload, other);
  end if;
  if not new.deleted then
    new.payload := private.with_status_of(new.payload, other);
  end if;
  return new;
end
$$;

create or replace trigger settle_record
  before update on public.vlm_records
  for each row execute function private.settle_record();

-- Devices read the rows whose time is greater than the greatest they have seen, so no row may ever
-- appear with a smaller time than one that could already be read. Two things see to that:
-- the lock lets only one transaction at a time write for a business, and it holds until that one has
-- committed; and each row gets a time of its own after all of the business's others, even when the
-- clock stands still or is set back. A statement's or transaction's time would be taken too early.
--
-- An insert, upserts included, takes the lock before any row. A plain update would lock its row first
-- and could so run into a deadlock with a batch: the server takes the lock itself before one.
create or replace function private.lock_business(business uuid) returns void
language sql
as $$
  select pg_advisory_xact_lock(hashtextextended(business::text, 0))
$$;

create or replace function private.stamp_record() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  latest timestamptz;
begin
  perform private.lock_business(new.user_id);
  select max(server_updated_at) into latest from public.vlm_records where user_id = new.user_id;
  new.server_updated_at := greatest(clock_timestamp(), latest + interval '1 microsecond');
  return new;
end
$$;

create or replace trigger stamp_record
  before insert or update on public.vlm_records
  for each row execute function private.stamp_record();

alter table public.vlm_records enable row level security;

drop policy if exists read_records on public.vlm_records;
create policy read_records on public.vlm_records for select to authenticated
  using (user_id = any ((select private.businesses('office', 'supervisor'))::uuid[]));

drop policy if exists add_records on public.vlm_records;
create policy add_records on public.vlm_records for insert to authenticated
  with check (
    user_id = any ((select private.businesses('office'))::uuid[])
    or type in ('jobs', 'docs', 'cust', 'crew')
    and user_id = any ((select private.businesses('supervisor'))::uuid[])
  );

drop policy if exists change_records on public.vlm_records;
create policy change_records on public.vlm_records for update to authenticated
  using (
    user_id = any ((select private.businesses('office'))::uuid[])
    or type in ('jobs', 'docs', 'cust', 'crew')
    and user_id = any ((select private.businesses('supervisor'))::uuid[])
  );


-- Usage events: written by the app, read by the makers.

create table if not exists public.vlm_events (
  id bigint generated always as identity primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  event text not null,
  label text,
  ts timestamptz not null default now()
);

alter table public.vlm_events enable row level security;

drop policy if exists add_events on public.vlm_events;
create policy add_events on public.vlm_events for insert to authenticated
  with check (user_id = (select private.person()));


-- Reports of AI-written text. People who are signed out may report too.

create table if not exists public.vlm_ai_reports (
  id bigint generated always as identity primary key,
  user_id uuid references auth.users (id) on delete set null,
  source text not null,
  content text not null,
  created_at timestamptz not null default now()
);

alter table public.vlm_ai_reports enable row level security;

drop policy if exists add_ai_reports on public.vlm_ai_reports;
create policy add_ai_reports on public.vlm_ai_reports for insert to anon, authenticated
  with check (user_id is not distinct from (select private.person()));


-- What each person has used of the month's AI allowance: the server function's own.

create table if not exists public.vlm_ai_usage (
  user_id uuid not null references auth.users (id) on delete cascade,
  month date not null,
  tokens bigint not null,
  primary key (user_id, month)
);

alter table public.vlm_ai_usage enable row level security;


-- The links that customers approve quotes and pay invoices through: one row per document.

create table if not exists public.vlm_approvals (
  id text primary key,
  quote_id text not null,
  token text not null,
  status text not null check (status in ('pending', 'pay', 'approved')),
  user_id uuid not null references auth.users (id) on delete cascade,
  metadata jsonb not null default '{}',
  approved_at timestamptz,
  -- Nobody can take the id of another business's document.
  check (id = user_id::text || '_' || quote_id)
);

-- A link leads to one document: whoever knows one can't lead it to a business of their own.
create unique index if not exists vlm_approvals_token on public.vlm_approvals (token);

-- The total that the customer approved: the quote's price may change afterwards.
alter table public.vlm_approvals add column if not exists approved_total text;

-- Registering a link again refreshes what its page shows, and an approval given on it stands. A new
-- link for the same document starts afresh.
create or replace function private.keep_approval() returns trigger
language plpgsql
as $$
begin
  if old.token <> new.token then
    new.approved_at := null;
    new.approved_total := null;
  elsif old.status = 'approved' and new.approved_total is not distinct from old.approved_total then
    new.status := old.status;
    new.approved_at := old.approved_at;
  end if;
  return new;
end
$$;

create or replace trigger keep_approval
  before update on public.vlm_approvals
  for each row execute function private.keep_approval();

alter table public.vlm_approvals enable row level security;

drop policy if exists own_approvals on public.vlm_approvals;
create policy own_approvals on public.vlm_approvals to authenticated
  using (user_id = any ((select private.businesses('office', 'supervisor'))::uuid[]));


-- The account of each business at the card payment service, and the organisation that it has linked
-- in the accounting service: the server functions' own.

create table if not exists public.vlm_card_accounts (
  user_id uuid primary key references auth.users (id) on delete cascade,
  account_id text not null unique,
  -- Until then a phone's card reader may connect to the account.
  reader_until timestamptz
);

alter table public.vlm_card_accounts enable row level security;

create table if not exists public.vlm_accounting_links (
  user_id uuid primary key references auth.users (id) on delete cascade,
  organisation text not null
);

alter table public.vlm_accounting_links enable row level security;


-- What each kind of caller may do at all; the rules above say with which rows.

revoke all on all tables in schema public from anon, authenticated;
grant select on public.business_members to authenticated;
grant select, insert, update on public.vlm_records, public.vlm_approvals to authenticated;
grant insert on public.vlm_events to authenticated;
grant insert on public.vlm_ai_reports to anon, authenticated;
grant all on all tables in schema public to service_role;
