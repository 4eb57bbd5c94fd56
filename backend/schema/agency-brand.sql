-- An agency's looks. A version is the draft, live, or retired; only retired ones can be gone back to.

create table agency_appearance_versions (
  agency_id uuid not null,
  version integer,
  overrides jsonb,
  notes text,
  state text,
  created_at timestamptz not null default now(),
  primary key (agency_id, version)
);

-- == keys and policies ==

alter table agency_appearance_versions add constraint agency_appearance_versions_agency_id_fkey foreign key (agency_id) references agencies (id);

create unique index on agency_appearance_versions (agency_id, state) where state in ('draft', 'live');

-- == procedures ==

create function agency_appearance_get(p_agency_id uuid) returns json
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'branding');
  return (
    select json_build_object(
      'live', json_agg(look) filter (where state = 'live') -> 0,
      'draft', json_agg(look) filter (where state = 'draft') -> 0,
      'history', coalesce(json_agg(look order by version desc) filter (where state = 'retired'), '[]'))
    from agency_appearance_versions,
      json_build_object('version', version, 'overrides', overrides, 'notes', notes) look
    where agency_id = p_agency_id);
end $$;
select app.callable('agency_appearance_get');
comment on function agency_appearance_get is $${{
  live: Database['public']['Functions']['agency_appearance_get']['Returns']['history'][number] | null
  draft: Database['public']['Functions']['agency_appearance_get']['Returns']['history'][number] | null
  history: {
    version: number; notes: string | null
    overrides: NonNullable<Database['public']['Functions']['resolve_branding']['Returns']['appearance']>
  }[]
}}$$;

/** Authorises a change of the look, and makes concurrent changes take turns. */
create function app.lock_appearance(agency uuid) returns void language plpgsql set search_path = public as $$
begin
  perform app.require_agency(agency, 'branding', writing => true);
  perform from agencies where id = agency for no key update;
end $$;

create function app.save_appearance_draft(agency uuid, look jsonb, what_changed text) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.lock_appearance(agency);
  delete from agency_appearance_versions where agency_id = agency and state = 'draft';
  insert into agency_appearance_versions (agency_id, version, overrides, notes, state)
  select agency, coalesce(max(version), 0) + 1, look, what_changed, 'draft'
  from agency_appearance_versions where agency_id = agency;
end $$;

/** Null leaves no version live. */
create function app.make_appearance_live(agency uuid, version_number integer, code text) returns void
language plpgsql set search_path = public as $$
begin
  perform app.confirm('agency_pricing', code);
  update agency_appearance_versions set state = 'retired' where agency_id = agency and state = 'live';
  update agency_appearance_versions set state = 'live' where agency_id = agency and version = version_number;
end $$;

create function agency_appearance_approve(p_agency_id uuid, p_otp_code text) returns void
language plpgsql security definer set search_path = public as $$
declare
  draft integer;
begin
  perform app.lock_appearance(p_agency_id);
  select version into draft from agency_appearance_versions where agency_id = p_agency_id and state = 'draft';
  if not found then raise exception 'There is no new look to apply.' using errcode = 'P0002'; end if;
  perform app.make_appearance_live(p_agency_id, draft, p_otp_code);
end $$;
select app.callable('agency_appearance_approve');

/** Without a version, merchants get the standard look. A draft stays. */
create function agency_appearance_revert(p_agency_id uuid, p_version integer, p_otp_code text) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.lock_appearance(p_agency_id);
  if p_version is not null and not exists (select from agency_appearance_versions
    where agency_id = p_agency_id and version = p_version and state <> 'draft') then
    raise exception 'There is no such version.' using errcode = 'P0002';
  end if;
  perform app.make_appearance_live(p_agency_id, p_version, p_otp_code);
end $$;
select app.callable('agency_appearance_revert');
