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

-- Whoever has lost their access, or has another role now, would work on with a token that tells of the old
-- one: their requests would be answered with nothing, and their windows go on showing the business. To
-- their devices this token has expired, and the next one tells how things are. Runs before every request.
create or replace function private.check_membership() returns void
language plpgsql stable security definer set search_path = ''
as $$
declare
  told constant jsonb := nullif(current_setting('request.jwt.claims', true), '')::jsonb -> 'app_metadata';
begin
  if told ? 'sup_owner' and not exists (
    select from public.business_members
    where member_uid = private.person() and status = 'live'
      and owner_uid::text = told ->> 'sup_owner' and role = told ->> 'sup_role'
  ) then
    raise sqlstate 'PT401' using message = 'JWT expired';
  end if;
end
$$;

do $$
begin
  -- The local server asks by itself, and has nobody who comes as this role.
  if exists (select from pg_roles where rolname = 'authenticator') then
    alter role authenticator set pgrst.db_pre_request = 'private.check_membership';
  end if;
end
$$;

alter table public.business_members enable row level security;

drop policy if exists own_memberships on public.business_members;
create policy own_memberships on public.business_members for select to authenticated
  using (member_uid = (select private.person()));

-- Invitations stand under the address that they went to: its owner needn't have a login yet, and the
-- business must not learn whether they have one.
create table if not exists public.business_invitations (
  id uuid primary key default gen_random_uuid(),
  owner_uid uuid not null references auth.users (id) on delete cascade,
  email text not null,
  display_name text not null,
  role text not null check (role in ('office', 'supervisor')),
  created_at timestamptz not null default now(),
  unique (owner_uid, email)
);

alter table public.business_invitations enable row level security;

-- What a pending membership comes from, and goes with.
alter table public.business_members add column if not exists
  invitation uuid references public.business_invitations (id) on delete cascade;

-- The invitation that a member accepted: a device that hasn't heard of it yet removes them by this id.
alter table public.business_members add column if not exists accepted uuid;

-- Shows an invitation to the person who has its address, now or later.
create or replace function private.offer_membership() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  -- Somebody who signs up while they're invited would else miss it: neither sees the other's new row.
  perform pg_advisory_xact_lock(hashtextextended(new.email, 0));
  insert into public.business_members (owner_uid, member_uid, display_name, role, invitation)
  select invitations.owner_uid, people.id, invitations.display_name, invitations.role, invitations.id
  from public.business_invitations as invitations
    join auth.users as people on people.email = invitations.email
    join auth.users as owners on owners.id = invitations.owner_uid
  where new.id in (invitations.id, people.id) and people.id <> owners.id
  -- One that is just being taken back, or whose owner is leaving, would end the sign-up.
  for key share
  on conflict (owner_uid, member_uid) do update
    set display_name = excluded.display_name, role = excluded.role, invitation = excluded.invitation
    where business_members.status = 'pending';
  return null;
end
$$;

create or replace trigger offer_membership
  after insert or update on public.business_invitations
  for each row execute function private.offer_membership();

create or replace trigger offer_membership
  after insert or update of email on auth.users
  for each row execute function private.offer_membership();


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

-- The images that a record names by their folder and name at the image host.
create or replace function private.named_images(payload jsonb) returns text[]
language sql immutable
as $$
  select array_agg(found[1])
  from regexp_matches(
    payload::text, '((?:job_photos|doc_photos|receipts|rail_invoices)/[\w-]+)', 'g'
  ) as found
$$;

create index if not exists vlm_records_images
  on public.vlm_records using gin (private.named_images(payload));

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

-- When somebody last gave a paid invoice, or anything else, another status, or deleted it.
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

-- How two versions of a record become one: what one person changed stands until somebody changes that
-- very thing. It's the rule of src/core/record-versions.ts, which also tells what `_when` holds, in the
-- same steps: what changes here changes there. `held` and `other` are the versions, `ours` and `theirs`
-- the times of what changed on them. It's the same whichever comes first: of two changes from one moment
-- the one with the greater text stands.

-- The functions stand in the order in which they're read, not in that in which they need each other.
set check_function_bodies = off;

create or replace function private.joined(held jsonb, other jsonb) returns jsonb
language sql immutable
as $$
  select case when held = other or jsonb_typeof(held) <> 'object' then other
    else private.joined(held, other, private.times_of(held), private.times_of(other)) end
$$;

create or replace function private.joined(held jsonb, other jsonb, ours jsonb, theirs jsonb) returns jsonb
language plpgsql immutable
as $$
declare
  newest constant jsonb := case
    when (private.changed_at(other), private.text_of(other -> '_by'))
      > (private.changed_at(held), private.text_of(held -> '_by'))
    then other else held
  end;
  unpaid constant numeric :=
    greatest(private.noted_time(held -> '_unpaid'), private.noted_time(other -> '_unpaid'));
  choices constant jsonb :=
    private.joined_choices(private.choices(held, ours) || private.choices(other, theirs), unpaid);
  sent constant jsonb := private.sent_version(held, other, ours, theirs);
  times constant jsonb := private.joined_times(ours, theirs, held <> sent, other <> sent);
  record jsonb;
begin
  -- What came in is reckoned below, where either of them tells of it.
  select coalesce(jsonb_object_agg(field, value) filter (where value is not null or field = 'amountPaid'), '{}')
    into record
  from jsonb_object_keys(held || other) as field
    cross join lateral (
      select case
        when held -> field = other -> field then other -> field
        when sent is not null and field = any (private.asked()) then sent -> field
        when field in ('photos', 'items', 'pieces', 'lineItems', 'payments', 'msgs')
          and private.has_entries(held, field) and private.has_entries(other, field)
        then private.joined_list(field, held, other, ours, theirs)
        else private.later_of(field, held, other, ours, theirs) -> field
      end as value
    ) as joined
  where field not in ('_u', '_by', '_when', '_unpaid', '_set', '_log');
  record := private.settled(record, choices -> 0) || (
    select coalesce(jsonb_object_agg(key, value) filter (where value <> 'null'), '{}')
    from jsonb_each(jsonb_build_object(
      '_u', newest -> '_u',
      '_by', newest -> '_by',
      -- One time for everything is what `_u` says. Apps that leave it out would send the record again and again.
      '_when', nullif(times, jsonb_build_object('*', newest -> '_u')),
      '_unpaid', nullif(unpaid, 0),
      '_log', private.joined_log(held, other)
    ))
  );
  return case when private.choices(record, private.times_of(record)) = choices then record
    else record || jsonb_build_object('_when', times, '_set', choices) end;
end
$$;

-- The version of which a field stands.
create or replace function private.later_of(field text, held jsonb, other jsonb, ours jsonb, theirs jsonb)
returns jsonb
language sql immutable
as $$
  select case
    when (private.time_of(theirs, field), private.text_of(private.changed_with(other, field)))
      > (private.time_of(ours, field), private.text_of(private.changed_with(held, field)))
    then other else held end
$$;

-- The version of an invoice that its customer was sent, where the other one hasn't heard of that.
create or replace function private.sent_version(held jsonb, other jsonb, ours jsonb, theirs jsonb)
returns jsonb
language sql immutable
as $$
  select sent
  from private.later_of('sentAt', held, other, ours, theirs) as sent
  where held -> 'sentAt' is distinct from other -> 'sentAt' and sent ->> 'sentAt' <> ''
    and private.later_of('type', held, other, ours, theirs) ->> 'type' = 'invoice'
$$;

-- What an invoice asks its customer for.
create or replace function private.asked() returns text[]
language sql immutable
as $$
  select array['items', 'pieces', 'gst']
$$;

-- When work is done. Whoever moves it sets all of that.
create or replace function private.planned() returns text[]
language sql immutable
as $$
  select array['date', 'time', 'dateTo', 'multiDay', 'ongoing']
$$;

-- What a field of a record is set together with, or the field alone.
create or replace function private.changed_with(record jsonb, field text) returns jsonb
language sql immutable
as $$
  select case when field = any (private.planned())
    then private.with_fields_of('{}', record, variadic private.planned())
    else record -> field end
$$;

create or replace function private.joined_list(
  list text, held jsonb, other jsonb, ours jsonb, theirs jsonb
) returns jsonb
language plpgsql immutable
as $$
declare
  is_theirs constant boolean :=
    (
      private.time_of(theirs, list),
      jsonb_array_length(private.entries(other, list)),
      private.text_of(other -> list)
    ) > (
      private.time_of(ours, list),
      jsonb_array_length(private.entries(held, list)),
      private.text_of(held -> list)
    );
  ordered_at constant numeric := greatest(private.time_of(ours, list), private.time_of(theirs, list));
  entries jsonb;
begin
  select jsonb_agg(
    entry || case when entry ->> 'id' = key then '{}' else jsonb_build_object('id', key) end
    order by
      -- Payments come in the order in which the money did, each before its corrections, which have its date.
      -- What else came since somebody put the list in order follows in the order in which it came.
      case when list = 'payments' then coalesce(entry ->> 'date', '') end collate "C",
      case when list <> 'payments' and came > ordered_at then came else 0 end,
      case when is_theirs then their_place else our_place end,
      case when is_theirs then our_place else their_place end
  ) into entries
  from (
    select
      key,
      private.joined_entry(list || '/' || key, our.entry, their.entry, ours, theirs) as entry,
      greatest(
        (ours ->> (list || '/' || key))::numeric, (theirs ->> (list || '/' || key))::numeric
      ) as came,
      our.place as our_place,
      their.place as their_place
    from private.keyed(held, list) as our
      full join private.keyed(other, list) as their using (key)
    where case
      when our.key is null then
        private.last_change(theirs, list || '/' || key)
          >= private.removed_at(ours, list, list || '/' || key, their.entry)
      when their.key is null then
        private.last_change(ours, list || '/' || key)
          >= private.removed_at(theirs, list, list || '/' || key, our.entry)
      else true
    end
  ) as kept;
  return coalesce(entries, '[]');
end
$$;

create or replace function private.joined_entry(
  path text, our jsonb, their jsonb, ours jsonb, theirs jsonb
) returns jsonb
language sql immutable
as $$
  select case when our is null or their is null or our = their then coalesce(their, our) else (
    select jsonb_object_agg(name, value) filter (where value is not null)
    from jsonb_object_keys(our || their) as name
      cross join lateral (
        select case
          when (
            greatest(private.time_of(theirs, path), private.time_of(theirs, path || '/' || name)),
            private.text_of(their -> name)
          ) > (
            greatest(private.time_of(ours, path), private.time_of(ours, path || '/' || name)),
            private.text_of(our -> name)
          )
          then their else our
        end -> name as value
      ) as later
  ) end
$$;

-- A value's text as bytes, which compare the same in every database; nothing is less than anything.
create or replace function private.text_of(value jsonb) returns bytea
language sql immutable
as $$
  select convert_to(coalesce(value::text, ''), 'UTF8')
$$;

-- What somebody has set of a record's status: it goes together, and with what the money covered then. A
-- version of the app that doesn't know them passes them on with a status that was set later.
create or replace function private.choices(record jsonb, times jsonb) returns jsonb
language sql immutable
as $$
  select case when private.is_known(record) and exists (
      select from jsonb_array_elements(private.entries(record, '_set')) as choice
      where private.noted_time(choice -> 'at') >= coalesce((times ->> 'status')::numeric, 0)
    ) then record -> '_set'
    else jsonb_build_array(private.with_fields_of(
      jsonb_build_object(
        'at', private.time_of(times, 'status'),
        'beside', private.unlisted(record),
        'covered', private.is_covered(record)
      ),
      record, 'status', 'paidAt', 'paidBy'
    )) end
$$;

-- What stands of them comes first. Only somebody who saw an invoice paid can turn it back, whatever the times
-- of other changes say; but then the latest of those stands.
create or replace function private.joined_choices(choices jsonb, unpaid numeric) returns jsonb
language sql immutable
as $$
  with latest as (
    select distinct on (kind) kind, choice, at
    from jsonb_array_elements(choices) as choice
      cross join private.noted_time(choice -> 'at') as at
      cross join lateral (
        select case when choice -> 'status' = '"paid"' then 'paid' when choice ? 'status' then 'open' else 'none' end
      ) as named (kind)
    order by kind, at desc, private.text_of(choice) desc
  )
  select case
    when paid.at < unpaid and open.at is not null then jsonb_build_array(open.choice)
    when open.at > paid.at then jsonb_build_array(paid.choice, open.choice)
    else jsonb_build_array(coalesce(paid.choice, open.choice, none.choice))
  end
  from (values (1)) as one
    left join latest as paid on paid.kind = 'paid'
    left join latest as open on open.kind = 'open'
    left join latest as none on none.kind = 'none'
$$;

-- What the payments of both versions cover is paid, and what one has put on top of a paid invoice is owing.
create or replace function private.settled(record jsonb, choice jsonb) returns jsonb
language plpgsql immutable
as $$
declare
  payments constant jsonb := private.entries(record, 'payments');
  paid constant numeric :=
    trim_scale(round(private.amount(choice -> 'beside') + private.sum_of(payments), 2));
  is_covered_now boolean;
begin
  if paid <> 0 or record ? 'amountPaid' then
    record := record || jsonb_build_object('amountPaid', paid);
  end if;
  record := private.with_fields_of(record, choice, 'status', 'paidAt', 'paidBy');
  is_covered_now := private.is_covered(record);
  if is_covered_now = (choice -> 'covered' = 'true') then
    return record;
  end if;
  if is_covered_now then
    return record || jsonb_strip_nulls(jsonb_build_object(
      'status', 'paid', 'paidAt', coalesce(record ->> 'paidAt', payments #>> '{-1,date}')
    ));
  end if;
  return case when record -> 'status' = '"paid"' then record || '{"status": "sent"}' else record end;
end
$$;

create or replace function private.with_fields_of(record jsonb, other jsonb, variadic names text[])
returns jsonb
language sql immutable
as $$
  select (record - names) || coalesce(jsonb_object_agg(key, value), '{}')
  from jsonb_each(other) where key = any (names)
$$;

create or replace function private.sum_of(payments jsonb) returns numeric
language sql immutable
as $$
  select coalesce(sum(private.amount(payment -> 'amount')), 0) from jsonb_array_elements(payments) as payment
$$;

-- What came in beside the listed payments.
create or replace function private.unlisted(doc jsonb) returns numeric
language sql immutable
as $$
  select trim_scale(round(
    private.amount(doc -> 'amountPaid') - private.sum_of(private.entries(doc, 'payments')), 2
  ))
$$;

create or replace function private.is_covered(doc jsonb) returns boolean
language sql immutable
as $$
  select total > 0 and private.as_on_devices(doc -> 'amountPaid') >= total - 0.005::float8
  from (
    select coalesce(
      sum(private.as_on_devices(line -> 'qty') * private.as_on_devices(line -> 'price') order by place), 0
    ) as subtotal
    from jsonb_array_elements(private.entries(doc, 'items')) with ordinality as lines (line, place)
  ) as priced
    cross join lateral (
      select subtotal + case when doc -> 'gst' = '"10"' then subtotal * 0.1::float8 else 0 end as total
    ) as taxed
$$;

-- An amount with the devices' own rounding errors: where a total ends in half a cent, they decide whether
-- a sum covers it. No honest amount is too large for a product.
create or replace function private.as_on_devices(typed jsonb) returns float8
language sql immutable
as $$
  select case when abs(amount) between 1e-100 and 1e100 then amount::float8 else 0 end
  from private.amount(typed) as amount
$$;

-- What a version asks for that hasn't heard of a send doesn't stand, and must not decide about a third version.
-- The log decides nothing, and `_u` may be this time.
create or replace function private.joined_times(
  ours jsonb, theirs jsonb, is_ours_unheard boolean, is_theirs_unheard boolean
) returns jsonb
language sql immutable
as $$
  select jsonb_object_agg(path, latest)
  from (
    select path, max(time::numeric) as latest
    from (
      select *, is_ours_unheard from jsonb_each_text(ours)
      union all select *, is_theirs_unheard from jsonb_each_text(theirs)
    ) as changes (changed, time, is_dropped)
      cross join lateral (
        select case
          when is_dropped and split_part(changed, '/', 1) = any (private.asked()) then '_log' else changed
        end
      ) as named (path)
    group by path
  ) as joined
  where path = '*' or starts_with(path, 'payments/')
    or latest > greatest(private.time_of(ours, '*'), private.time_of(theirs, '*'))
$$;

drop function if exists private.joined_times(jsonb, jsonb);

create or replace function private.joined_log(held jsonb, other jsonb) returns jsonb
language sql immutable
as $$
  select jsonb_agg(entry order by time, private.text_of(entry))
  from (
    select entry, private.noted_time(entry -> 't') as time
    from (
      select jsonb_array_elements(private.entries(held, '_log'))
      union
      select jsonb_array_elements(private.entries(other, '_log'))
    ) as entries (entry)
    order by time desc, private.text_of(entry) desc
    limit 40
  ) as latest
$$;

-- An older version of the app changes `_u` and passes the other stamps on as they were.
create or replace function private.is_known(record jsonb) returns boolean
language sql immutable
as $$
  select coalesce(private.changed_at(record) = (
    select max(case jsonb_typeof(value) when 'number' then value::numeric else 'infinity' end)
    from jsonb_each(case jsonb_typeof(record -> '_when') when 'object' then record -> '_when' else '{}' end)
  ), false)
$$;

-- The times of a version. Each payment has one of its own. Of when work is done older versions of the app
-- noted a time for each field: the latest counts for all of them.
create or replace function private.times_of(record jsonb) returns jsonb
language sql immutable
as $$
  select times || (
    select coalesce(jsonb_object_agg(path, coalesce(times -> path, times -> '*', '0')), '{}')
    from (select 'payments/' || key from private.keyed(record, 'payments')) as payments (path)
  ) || (
    select coalesce(jsonb_object_agg(field, moved), '{}')
    from unnest(private.planned()) as field
      cross join (
        select max((times ->> changed)::numeric) from unnest(private.planned()) as changed
      ) as latest (moved)
    where moved > 0
  )
  from (
    select case when private.is_known(record) then record -> '_when'
      else jsonb_build_object('*', private.changed_at(record)) end as times
  ) as noted
$$;

-- What else has changed tells nothing of payments.
create or replace function private.time_of(times jsonb, path text) returns numeric
language sql immutable
as $$
  select greatest(
    0,
    case when not starts_with(path, 'payments/') then (times ->> '*')::numeric end,
    (times ->> path)::numeric
  )
$$;

-- When an entry that is there came or was last changed.
create or replace function private.last_change(times jsonb, path text) returns numeric
language sql immutable
as $$
  select greatest(private.time_of(times, path), max(value::numeric))
  from jsonb_each_text(times) where starts_with(key, path || '/')
$$;

-- Since when an entry is known to be missing. A removal stands against a change from its moment. What a
-- customer has paid by card on the web no restore takes back, but what somebody typed to correct it.
create or replace function private.removed_at(times jsonb, list text, path text, entry jsonb)
returns numeric
language sql immutable
as $$
  select greatest(
    case
      when list <> 'payments' then private.time_of(times, '*')
      when entry -> 'method' = '"stripe"' and not starts_with(coalesce(entry ->> 'id', ''), 'fix_') then -1
      else coalesce((times ->> 'payments/*')::numeric, -1)
    end,
    (times ->> path)::numeric + 0.5
  )
$$;

drop function if exists private.removed_at(jsonb, text, text);

-- The entries of a list by what tells them apart: their id or their text, numbered where equal.
create or replace function private.keyed(record jsonb, list text)
returns table (key text, entry jsonb, place bigint)
language sql immutable
as $$
  select text || case when number > 1 then ' ' || number else '' end, entry, place
  from (
    select text, entry, place, row_number() over (partition by text order by place) as number
    from jsonb_array_elements(private.entries(record, list)) with ordinality as entries (entry, place)
      cross join lateral (
        select coalesce(nullif(entry ->> 'id', ''), private.telling_text(entry)) as text
      ) as named
  ) as numbered
$$;

create or replace function private.telling_text(entry jsonb) returns text
language sql immutable
as $$
  select coalesce(left(string_agg(entry ->> field, ' ' order by place), 60), '')
  from unnest(array['date', 'amount', 'method', 'qty', 'price', 'desc', 'url', 'at', 'text'])
    with ordinality as telling (field, place)
  where jsonb_typeof(entry -> field) in ('string', 'number', 'boolean')
$$;

create or replace function private.entries(record jsonb, list text) returns jsonb
language sql immutable
as $$
  select case when private.has_entries(record, list) and jsonb_typeof(record -> list) = 'array'
    then record -> list else '[]' end
$$;

-- False for what isn't a list of entries, as odd records have it.
create or replace function private.has_entries(record jsonb, list text) returns boolean
language sql immutable
as $$
  select coalesce(jsonb_typeof(record -> list), 'null') = 'null'
    or jsonb_typeof(record -> list) = 'array'
    and not jsonb_path_exists(record -> list, 'strict $[*] ? (@.type() <> "object")')
$$;

reset check_function_bodies;

create or replace function private.payment_times(payload jsonb) returns jsonb
language sql immutable
as $$
  select coalesce(jsonb_object_agg(key, value), '{}')
  from jsonb_each(private.times_of(payload)) where starts_with(key, 'payments/')
$$;

-- What has been paid on an invoice that its delete doesn't know of. Older devices don't list what they know.
create or replace function private.unheard_money(invoice jsonb, deleted jsonb) returns numeric
language sql immutable
as $$
  select case when deleted ? 'payments' then coalesce(sum(private.amount(entry -> 'amount')), 0) else 0 end
  from private.times_of(invoice) as ours
    cross join private.times_of(deleted) as known
    cross join private.keyed(invoice, 'payments')
    cross join lateral (select 'payments/' || key as path) as named
  where not known ? path and private.time_of(ours, path) >= private.removed_at(known, 'payments', path, entry)
$$;

-- Whoever deletes a draft that had gone out by then hasn't heard of it: the customer has that invoice and
-- its link, so it counts as changed after the delete. So does one on which somebody else had recorded money.
create or replace function private.outlasting(payload jsonb, other jsonb) returns jsonb
language sql immutable
as $$
  select case
    when other -> 'deleted' = 'true' and payload ->> 'type' = 'invoice'
      and private.changed_at(payload) <= private.changed_at(other)
      and (other -> 'unsent' = 'true' and payload ->> 'sentAt' <> '' or private.unheard_money(payload, other) > 0)
    then payload || jsonb_build_object(
      '_u', time,
      -- What is on its way may take a payment back.
      '_when', private.payment_times(payload) || jsonb_build_object('*', time)
    )
    else payload
  end
  from (select private.changed_at(other) + 1 as time) as later
$$;

-- Decides between the stored version of a record and the incoming one, in the same statement as the
-- write. The row's time moves whatever comes of it, so the sender's next pull brings it the truth.
--
-- A delete stands until the record is changed after it. Payments outlast it: devices ignore those of a
-- deleted record, but an invoice that comes back has to have them all.
create or replace function private.settle_record() returns trigger
language plpgsql
as $$
declare
  earlier jsonb := private.outlasting(old.payload, new.payload);
  later jsonb := private.outlasting(new.payload, old.payload);
begin
  if not old.deleted and not new.deleted then
    new.payload := private.joined(old.payload, new.payload);
    return new;
  end if;
  -- Of a delete and a change from one moment the delete stands, as on the devices.
  if private.changed_at(earlier) > private.changed_at(later)
    or old.deleted and private.changed_at(earlier) = private.changed_at(later)
  then
    new.payload := earlier;
    new.deleted := old.deleted;
    earlier := later;
  else
    new.payload := later;
  end if;
  new.payload := private.joined(
    jsonb_build_object('payments', earlier -> 'payments', '_unpaid', private.unpaid_at(earlier)),
    new.payload,
    private.payment_times(earlier),
    -- What was changed before the delete is gone with it, also where another device still has it.
    private.times_of(new.payload) || jsonb_build_object(
      '*', greatest(private.time_of(private.times_of(new.payload), '*'), private.changed_at(earlier))
    )
  );
  return new;
end
$$;

drop function if exists
  private.with_payments_of, private.with_status_of, private.joined_paid;

create or replace trigger settle_record
  before update on public.vlm_records
  for each row execute function private.settle_record();

-- Who is on the crew is for the owner and the office to say. Supervisors write to its members and pass on
-- what their phones report; anything else of theirs is left out, since a refusal would hold up the rest
-- of an upload for good.
create or replace function private.keep_crew() returns trigger
language plpgsql
as $$
declare
  held jsonb;
begin
  if private.person() is null or new.user_id = any (private.businesses('office')) then
    return new;
  end if;
  select payload into held from public.vlm_records
  where user_id = new.user_id and type = new.type and record_id = new.record_id and not deleted;
  if held is null or new.deleted then
    return null;
  end if;
  new.payload := private.with_fields_of(new.payload, held, 'connectionId', 'joinedAt', 'removedAt');
  return new;
end
$$;

create or replace trigger keep_crew
  before insert or update on public.vlm_records
  for each row when (new.type = 'crew') execute function private.keep_crew();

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

-- What supervisors may write. Of the series that have ended they end those of jobs: the ids of recurring
-- expenses begin otherwise.
create or replace function private.is_supervised(type text, record_id text) returns boolean
language sql immutable
as $$
  select type in ('jobs', 'docs', 'cust', 'crew', 'sent', 'ib')
    or type = 'recur_stop' and record_id like 's\_%'
$$;

alter table public.vlm_records enable row level security;

drop policy if exists read_records on public.vlm_records;
create policy read_records on public.vlm_records for select to authenticated
  using (user_id = any ((select private.businesses('office', 'supervisor'))::uuid[]));

drop policy if exists add_records on public.vlm_records;
create policy add_records on public.vlm_records for insert to authenticated
  with check (
    user_id = any ((select private.businesses('office'))::uuid[])
    or private.is_supervised(type, record_id)
    and user_id = any ((select private.businesses('supervisor'))::uuid[])
  );

drop policy if exists change_records on public.vlm_records;
create policy change_records on public.vlm_records for update to authenticated
  using (
    user_id = any ((select private.businesses('office'))::uuid[])
    or private.is_supervised(type, record_id)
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

create index if not exists vlm_events_person on public.vlm_events (user_id);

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

create index if not exists vlm_ai_reports_person on public.vlm_ai_reports (user_id);

alter table public.vlm_ai_reports enable row level security;

drop policy if exists add_ai_reports on public.vlm_ai_reports;
create policy add_ai_reports on public.vlm_ai_reports for insert to anon, authenticated
  with check (user_id is not distinct from (select private.person()));


-- What people tell the makers from Help, and how its answers turned out: the server function's own.

create table if not exists public.vlm_help_reports (
  user_id uuid not null references auth.users (id) on delete cascade,
  report_id uuid not null,
  kind text not null check (kind in ('bug', 'feature', 'bad_answer')),
  note text not null,
  question text not null,
  answer text not null,
  source text not null,
  kb_version text not null,
  created_at timestamptz not null default now(),
  primary key (user_id, report_id)
);

create table if not exists public.vlm_help_metrics (
  id bigint generated always as identity primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  metric jsonb not null,
  created_at timestamptz not null default now()
);

create index if not exists vlm_help_metrics_person on public.vlm_help_metrics (user_id);

alter table public.vlm_help_reports enable row level security;
alter table public.vlm_help_metrics enable row level security;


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

-- When the link was made, replaced or approved, by the server's clock. Devices poll with it:
-- `user_id=eq.…&status=eq.approved&changed_at=gt.` and the greatest time they have seen.
alter table public.vlm_approvals add column if not exists changed_at timestamptz not null default now();

create index if not exists vlm_approvals_changes on public.vlm_approvals (user_id, changed_at);

-- The number that an invoice was given out with. No other invoice of the business gets it, also when the
-- first one has been deleted since.
alter table public.vlm_approvals add column if not exists number text;

-- Links from before numbers were kept here. Of several invoices that went out with one number the first has
-- it, and their links all stay.
update public.vlm_approvals as link set number = given.number
from (
  select distinct on (user_id, number) id, user_id, number
  from (
    select links.id, links.user_id, links.changed_at,
      coalesce(records.payload ->> 'status', '') = 'draft' as is_draft,
      coalesce(records.payload ->> 'number', (
        select payload ->> 'docNumber' from public.vlm_records as mails
        where mails.user_id = links.user_id and type = 'sent' and payload ->> 'docId' = quote_id
        order by payload ->> 'at' desc limit 1
      )) as number
    from public.vlm_approvals as links
      left join public.vlm_records as records
        on records.user_id = links.user_id and records.type = 'docs' and record_id = quote_id
    where links.status = 'pay' and links.number is null
  ) as unnumbered
  where number <> ''
  order by user_id, number, is_draft, changed_at
) as given
where link.id = given.id and not exists (
  select from public.vlm_approvals as other
  where other.user_id = given.user_id and other.number = given.number
);

create unique index if not exists vlm_approvals_number on public.vlm_approvals (user_id, number);

-- A document keeps its link and its number, since a customer may have them: of two that devices register
-- before they hear of each other the first stands, and the other device learns it from the answer.
-- Registering a link again refreshes what its page shows, and an approval given on it stands. A quote that
-- has become an invoice starts afresh.
create or replace function private.keep_approval() returns trigger
language plpgsql
as $$
begin
  if (old.status = 'pay') <> (new.status = 'pay') then
    new.approved_at := null;
    new.approved_total := null;
    return new;
  end if;
  new.token := old.token;
  new.number := coalesce(old.number, new.number);
  if old.status = 'approved' and new.approved_total is not distinct from old.approved_total then
    new.status := old.status;
    new.approved_at := old.approved_at;
  end if;
  return new;
end
$$;

create or replace trigger keep_approval
  before update on public.vlm_approvals
  for each row execute function private.keep_approval();

-- As with the records no row may appear with a smaller time than one that could already be read: only
-- one transaction at a time writes links. The lock comes before any row's, so nobody waits in a circle.
create or replace function private.lock_approvals() returns trigger
language plpgsql
as $$
begin
  perform pg_advisory_xact_lock(hashtextextended('vlm_approvals', 0));
  return null;
end
$$;

create or replace trigger lock_approvals
  before insert or update on public.vlm_approvals
  for each statement execute function private.lock_approvals();

create or replace function private.stamp_approval() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  latest timestamptz;
begin
  if (new.token, new.status, new.approved_at, new.approved_total)
    is not distinct from (old.token, old.status, old.approved_at, old.approved_total)
  then
    new.changed_at := old.changed_at;
    return new;
  end if;
  select max(changed_at) into latest from public.vlm_approvals where user_id = new.user_id;
  new.changed_at := greatest(clock_timestamp(), latest + interval '1 microsecond');
  return new;
end
$$;

create or replace trigger stamp_approval
  before insert or update on public.vlm_approvals
  for each row execute function private.stamp_approval();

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

-- The charge that is under way for an invoice, until the payment stands there. The card service makes it
-- once, however often it's asked. Until it has answered, none of another amount begins.
create table if not exists public.vlm_card_charges (
  user_id uuid not null references auth.users (id) on delete cascade,
  doc_id text not null,
  charge_id uuid not null default gen_random_uuid(),
  amount numeric(12, 2) not null,
  busy_until timestamptz not null default now() + interval '10 minutes',
  primary key (user_id, doc_id)
);

alter table public.vlm_card_charges enable row level security;

create table if not exists public.vlm_accounting_links (
  user_id uuid primary key references auth.users (id) on delete cascade,
  organisation text not null
);

alter table public.vlm_accounting_links enable row level security;

-- The mails of the last day, by the ids that the devices gave them: whoever has lost the answer asks again
-- under the same one. Of a mail that was never noted as sent and isn't under way any more nobody can tell
-- what has become of it: its server has died.
create table if not exists public.vlm_sent_mails (
  user_id uuid not null references auth.users (id) on delete cascade,
  mail_id text not null,
  is_sent boolean not null default false,
  begun_at timestamptz not null default now(),
  busy_until timestamptz not null default now() + interval '1 minute',
  primary key (user_id, mail_id)
);

alter table public.vlm_sent_mails enable row level security;

-- When the customer was last mailed about an overdue invoice.
create table if not exists public.vlm_chased_invoices (
  user_id uuid not null references auth.users (id) on delete cascade,
  doc_id text not null,
  chased_at timestamptz not null,
  primary key (user_id, doc_id)
);

alter table public.vlm_chased_invoices enable row level security;


-- The nightly snapshots of each business. Only its owner's own login keeps, reads and erases them: a
-- team member's may be the one that did the damage.

create table if not exists public.vlm_backups (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  taken_at timestamptz not null,
  -- The day by the device's clock and time zone.
  local_day date not null,
  -- Kept as the text that it came as: nobody looks into it before it's restored.
  blob json not null,
  counts jsonb not null,
  bytes bigint not null,
  -- Much smaller than the last good one: it may show a business that somebody has just emptied.
  suspect boolean not null
);

create index if not exists vlm_backups_newest on public.vlm_backups (user_id, taken_at);

alter table public.vlm_backups enable row level security;

drop policy if exists own_backups on public.vlm_backups;
create policy own_backups on public.vlm_backups to authenticated
  using (user_id = (select private.person()));


-- Work that reaches a business by e-mail: its own address, and the mail that came there.

create table if not exists public.vlm_handles (
  user_id uuid primary key references auth.users (id) on delete cascade,
  -- What stands before the @ of the address.
  handle text not null unique
);

alter table public.vlm_handles enable row level security;

-- The address of the caller's business. The first call chooses it, by the name that it's given: later
-- ones answer the same, whatever the business is called by then.
create or replace function public.claim_handle(p_desired text) returns text
language plpgsql security definer set search_path = ''
as $$
declare
  business constant uuid := coalesce(
    (select owner_uid from public.business_members where member_uid = private.person() and status = 'live'),
    private.person()
  );
  plain constant text := regexp_replace(normalize(lower(p_desired), NFD), '[\u0300-\u036f''’]', '', 'g');
  words constant text := trim('-' from regexp_replace(plain, '[^a-z0-9]+', '-', 'g'));
  -- Other places on the way of a mail allow no more than 64 letters, and people type it: whole words,
  -- as many as fit.
  wished text := coalesce(substring(words from '^.{0,39}[^-](?![^-])'), left(words, 40));
  tried integer := 1;
  found text;
begin
  if not business = any (private.businesses('office')) then
    return null;
  end if;
  -- Addresses that every domain keeps for whoever runs it.
  if wished in ('', 'abuse', 'admin', 'hostmaster', 'postmaster', 'security', 'webmaster') then
    wished := trim('-' from 'business-' || wished);
  end if;
  loop
    select handle into found from public.vlm_handles where user_id = business;
    if found is not null then
      return found;
    end if;
    insert into public.vlm_handles (user_id, handle)
    values (business, wished || case when tried > 1 then '-' || tried else '' end)
    on conflict do nothing;
    tried := tried + 1;
  end loop;
end
$$;

revoke all on function public.claim_handle(text) from public, anon;
grant execute on function public.claim_handle(text) to authenticated;

create table if not exists public.vlm_inbox (
  id bigint generated always as identity primary key,
  user_id uuid not null references auth.users (id) on delete cascade,
  sender text not null,
  subject text not null,
  body text not null,
  received_at timestamptz not null default now(),
  -- Somebody has made something of it, or dismissed it.
  processed boolean not null default false,
  -- A PDF that came with it.
  attachment_mime text,
  attachment_name text,
  attachment_b64 text,
  attachment_count integer not null default 0
);

-- A mail has a row for each of its PDFs, since each may be an order of its own: the rows share its id,
-- and say how many they were.
alter table public.vlm_inbox
  add column if not exists mail_id uuid,
  add column if not exists mail_parts integer not null default 1,
  add column if not exists photo_count integer not null default 0;

-- What the sender calls themselves; `sender` is their address alone.
alter table public.vlm_inbox add column if not exists sender_name text;

-- Added with its default, the id would copy the whole inbox, PDFs included, and hold up everybody.
alter table public.vlm_inbox alter column mail_id set default gen_random_uuid();
update public.vlm_inbox set mail_id = default where mail_id is null;
alter table public.vlm_inbox alter column mail_id set not null;

create index if not exists vlm_inbox_waiting
  on public.vlm_inbox (user_id, received_at, id) where not processed;

create index if not exists vlm_inbox_business on public.vlm_inbox (user_id);

alter table public.vlm_inbox enable row level security;

drop policy if exists own_inbox on public.vlm_inbox;
create policy own_inbox on public.vlm_inbox to authenticated
  using (user_id = any ((select private.businesses('office', 'supervisor'))::uuid[]));

-- The other addresses that a business forwards its mail from. They say who forwarded a mail, never
-- whose it is: anybody can list anybody's address.
create table if not exists public.vlm_forwarding (
  user_id uuid not null references auth.users (id) on delete cascade,
  email text not null,
  primary key (user_id, email)
);

alter table public.vlm_forwarding enable row level security;

drop policy if exists own_forwarding on public.vlm_forwarding;
create policy own_forwarding on public.vlm_forwarding to authenticated
  using (user_id = any ((select private.businesses('office'))::uuid[]));


-- Which hints a person has dismissed, on each of their devices: the device is known by a hash.

create table if not exists public.user_device_hint_progress (
  user_id uuid not null references auth.users (id) on delete cascade,
  device_id text not null,
  seen jsonb not null default '{}',
  updated_at timestamptz not null default now(),
  primary key (user_id, device_id)
);

alter table public.user_device_hint_progress enable row level security;

drop policy if exists own_hints on public.user_device_hint_progress;
create policy own_hints on public.user_device_hint_progress to authenticated
  using (user_id = (select private.person()));


-- The phones that work in a business: where each can be knocked when there is something to fetch.

create table if not exists public.push_tokens (
  user_id uuid not null references auth.users (id) on delete cascade,
  token text not null,
  platform text not null,
  updated_at timestamptz not null default now(),
  primary key (user_id, token)
);

alter table public.push_tokens enable row level security;

drop policy if exists own_phones on public.push_tokens;
create policy own_phones on public.push_tokens to authenticated
  using (user_id = any ((select private.businesses('office', 'supervisor'))::uuid[]));


-- What each kind of caller may do at all; the rules above say with which rows. A host may open every new
-- table to everybody, so this stands after the last one.

revoke all on all tables in schema public from anon, authenticated;
grant select on public.business_members to authenticated;
grant select, insert, update on
  public.vlm_records, public.vlm_approvals, public.user_device_hint_progress, public.push_tokens
  to authenticated;
grant insert on public.vlm_events to authenticated;
grant insert on public.vlm_ai_reports to anon, authenticated;
grant select, insert, delete on public.vlm_backups to authenticated;
grant select, update (processed) on public.vlm_inbox to authenticated;
grant select, insert, update, delete on public.vlm_forwarding to authenticated;
grant all on all tables in schema public to service_role;


-- A row never changes its business: somebody who works in two of them could carry one's records and
-- links into the other. This holds for all tables above.

create or replace function private.keep_owner() returns trigger
language plpgsql
as $$
begin
  raise insufficient_privilege using message = 'A row stays where it is';
end
$$;

-- Nor does a record become another one: whoever may change jobs could make one of a crew member.
create or replace trigger keep_place
  before update on public.vlm_records
  for each row when ((new.type, new.record_id) <> (old.type, old.record_id))
  execute function private.keep_owner();

do $$
declare
  owned regclass;
begin
  for owned in
    select attrelid from pg_attribute join pg_class on pg_class.oid = attrelid
    where relnamespace = 'public'::regnamespace and relkind = 'r' and attname = 'user_id'
  loop
    execute format(
      'create or replace trigger keep_owner before update on %s for each row
       when (new.user_id <> old.user_id) execute function private.keep_owner()',
      owned
    );
  end loop;
end
$$;
