-- One-off notices by e-mail: from the operators to merchants and agencies, or from an agency to its merchants.

create table broadcasts (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid,
  preset text not null check (preset in ('announcement', 'feature_launch', 'maintenance', 'incident',
    'policy_update', 'security_notice', 'onboarding_tip', 'other', 'billing_notice')),
  type_label text,
  audience text not null check (audience in ('merchants', 'agencies', 'both')),
  subject text not null,
  body text not null,
  filter jsonb not null default '{}',
  status text not null default 'draft' check (status in ('draft', 'sending', 'sent', 'failed', 'cancelled')),
  sent_count integer not null default 0,
  failed_count integer not null default 0,
  sent_at timestamptz,
  created_at timestamptz not null default now()
);

-- The audience as it stood when the send began: one row an address, which is what sends it once.
create table app.broadcast_recipients (
  id uuid primary key default gen_random_uuid(),
  broadcast_id uuid not null,
  email text not null,
  status text not null default 'pending' check (status in ('pending', 'sent', 'failed')),
  attempts integer not null default 0,
  -- Set while someone is sending to this address, and after a failure that is worth a retry.
  retry_at timestamptz,
  unique (broadcast_id, email)
);

-- == keys and policies ==

alter table broadcasts add constraint broadcasts_agency_id_fkey foreign key (agency_id) references agencies (id);

alter table app.broadcast_recipients add foreign key (broadcast_id) references broadcasts (id) on delete cascade;

create index on app.broadcast_recipients (broadcast_id, status);
create index on broadcasts (agency_id, created_at desc);

-- == procedures ==

/** Without an agency: an operator with the capability. With one: its owner or admin, past its second factor. */
create function app.may_broadcast(agency uuid) returns boolean
language sql stable security definer set search_path = public as $$
  select case when agency is null then app.is_operator('broadcasts')
    else app.may_agency(agency, 'merchants', writing => true) end
$$;

create function app.require_broadcaster(agency uuid) returns void language plpgsql stable as $$
begin
  if agency is null then
    perform app.require_operator('broadcasts');
  elsif not app.may_broadcast(agency) then
    perform app.refuse('Only an owner or admin of the agency sends its messages.');
  end if;
end $$;

/** The owners of active stores and of agencies, each address once. An agency reaches only its own merchants. */
create function app.broadcast_audience(agency uuid, audience text, narrowing jsonb) returns setof text
language plpgsql stable set search_path = public as $$
begin
  -- Ignoring a filter would mail more people than the sender meant.
  if coalesce(narrowing, '{}') <> '{}' then
    raise exception 'An audience cannot be filtered.' using errcode = '22023';
  end if;
  return query
  select distinct lower(u.email) from users u where u.id in (
    select s.owner_id from stores s
    where audience in ('merchants', 'both') and s.is_active and (agency is null or s.agency_id = agency)
    union all
    select m.user_id from agency_members m join agencies a on a.id = m.agency_id and a.status <> 'suspended'
    where audience in ('agencies', 'both') and agency is null and m.role = 'owner' and m.status = 'active');
end $$;

create function broadcast_audience_count(p_agency_id uuid, p_audience text, p_filter jsonb default '{}')
returns integer language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_broadcaster(p_agency_id);
  return (select count(*) from app.broadcast_audience(p_agency_id, p_audience, p_filter));
end $$;
select app.callable('broadcast_audience_count');

create function broadcast_list(p_agency_id uuid, p_limit integer default 50)
returns table (
  id uuid, agency_id uuid, preset text, type_label text, audience text, subject text, body text, filter jsonb,
  status text, sent_count integer, failed_count integer, sent_at timestamptz, created_at timestamptz,
  failed_recipients text[]
) language plpgsql stable security definer set search_path = public as $$
begin
  if not app.may_agency(p_agency_id, 'merchants') then perform app.require_broadcaster(p_agency_id); end if;
  return query
  select b.id, b.agency_id, b.preset, b.type_label, b.audience, b.subject, b.body, b.filter, b.status,
    b.sent_count, b.failed_count, b.sent_at, b.created_at,
    array(select r.email from app.broadcast_recipients r
      where r.broadcast_id = b.id and r.status = 'failed' order by r.email)
  from broadcasts b where b.agency_id is not distinct from p_agency_id
  order by b.created_at desc limit p_limit;
end $$;
select app.callable('broadcast_list');
comment on function broadcast_list is
  '{(Database[''public''][''Tables''][''broadcasts''][''Row''] & { failed_recipients: string[] })[]}';

/**
 * Creates a draft, or with `p_id` changes one. Saving again what was sent already does nothing. A new draft gets
 * `p_new_id`: sent again, it changes the draft that the first call made.
 */
create function broadcast_save(
  p_agency_id uuid, p_preset text, p_audience text, p_subject text, p_body text,
  p_type_label text default null, p_filter jsonb default '{}', p_id uuid default null,
  p_new_id uuid default gen_random_uuid()
) returns uuid language plpgsql security definer set search_path = public as $$
declare
  label text := case when p_preset = 'other' then p_type_label end;
  broadcast_id uuid;
begin
  perform app.require_broadcaster(p_agency_id);
  if coalesce(p_subject, '') !~ '\S' or coalesce(p_body, '') !~ '\S'
    or p_preset = 'other' and coalesce(label, '') !~ '\S' then
    raise exception 'A message needs a kind, a subject and a text.' using errcode = '22023';
  elsif length(p_subject) > 200 or length(label) > 40 then
    raise exception 'The subject or the name of the kind is too long.' using errcode = '22023';
  elsif p_agency_id is not null and p_audience <> 'merchants' then
    perform app.refuse('An agency writes only to its own merchants.');
  end if;
  p_id := coalesce(p_id, (select id from broadcasts where id = p_new_id and agency_id is not distinct from p_agency_id));
  if p_id is null then
    insert into broadcasts (id, agency_id, preset, type_label, audience, subject, body, filter)
    values (coalesce(p_new_id, gen_random_uuid()), p_agency_id, p_preset, label, p_audience, p_subject, p_body, coalesce(p_filter, '{}'))
    returning id into broadcast_id;
  else
    update broadcasts set preset = p_preset, type_label = label, audience = p_audience, subject = p_subject,
      body = p_body, filter = coalesce(p_filter, '{}')
    where id = p_id and agency_id is not distinct from p_agency_id and status = 'draft'
    returning id into broadcast_id;
    if found then return broadcast_id; end if;
    select id into broadcast_id from broadcasts
    where id = p_id and agency_id is not distinct from p_agency_id
      and (preset, audience, subject, body) = (p_preset, p_audience, p_subject, p_body)
      and type_label is not distinct from label;
    if not found then
      raise exception 'This message can no longer be changed.' using errcode = 'P0002';
    end if;
  end if;
  return broadcast_id;
end $$;
select app.callable('broadcast_save');

/** Fixes the recipients and queues the delivery. A repeated call only answers their number again. */
create function broadcast_begin_send(p_id uuid, p_agency_id uuid, p_otp_code text) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  notice broadcasts;
  reach integer;
begin
  perform app.require_broadcaster(p_agency_id);
  select * into notice from broadcasts where id = p_id and agency_id is not distinct from p_agency_id for update;
  if not found then raise exception 'There is no such message.' using errcode = 'P0002'; end if;
  if notice.status <> 'draft' then
    select count(*) into reach from app.broadcast_recipients where broadcast_id = p_id;
    return jsonb_build_object('recipient_count', reach);
  end if;

  perform app.confirm(case when p_agency_id is null then 'broadcast_send' else 'agency_broadcast' end, p_otp_code);
  insert into app.broadcast_recipients (broadcast_id, email)
  select p_id, address from app.broadcast_audience(p_agency_id, notice.audience, notice.filter) address;
  get diagnostics reach = row_count;
  if reach = 0 then
    update broadcasts set status = 'cancelled' where id = p_id;
  else
    update broadcasts set status = 'sending', sent_at = app.now() where id = p_id;
    perform app.enqueue('operator.deliver-notice', jsonb_build_object('broadcastId', p_id));
    if p_agency_id is null then
      perform app.audit_operator('SEND_BROADCAST', 'broadcasts', p_id::text,
        jsonb_build_object('audience', notice.audience, 'recipient_count', reach));
    end if;
  end if;
  return jsonb_build_object('recipient_count', reach);
end $$;
select app.callable('broadcast_begin_send');
comment on function broadcast_begin_send is '{{ recipient_count: number }}';
