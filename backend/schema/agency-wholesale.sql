-- An agency's review of wholesale applicants, and the notices that tell them the outcome.

create table agency_applicant_notices (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid not null,
  subject_kind text check (subject_kind in ('b2b_conversion', 'supplier_application')),
  subject_id uuid,
  decision text,
  recipient_email text,
  subject text,
  body text,
  status text default 'draft' check (status in ('draft', 'sent', 'failed')),
  sent_at timestamptz,
  error text,
  -- Until then a sending is under way.
  claimed_until timestamptz,
  created_at timestamptz not null default now()
);

create table agency_b2b_conversion_requests (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  -- Null where the store asked for itself.
  agency_id uuid,
  environment text not null default 'production',
  vendor_type text check (vendor_type in ('wholesaler', 'distributor', 'manufacturer', 'supplier')),
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected', 'withdrawn', 'needs_clarification')),
  rationale text,
  clarification_reason text,
  review_notes text,
  requested_at timestamptz not null default now()
);

-- The know-your-business details that the platform verifies. An item without countries is asked of everyone.
create table app.kyb_requirements (
  key text primary key,
  position integer not null,
  kind text not null check (kind in ('text', 'document')),
  label text not null,
  description text,
  countries text[]
);

-- == keys and policies ==

alter table agency_applicant_notices add constraint agency_applicant_notices_agency_id_fkey foreign key (agency_id) references agencies (id);
alter table agency_b2b_conversion_requests add constraint agency_b2b_conversion_requests_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;
alter table agency_b2b_conversion_requests add constraint agency_b2b_conversion_requests_agency_id_fkey foreign key (agency_id) references agencies (id);

create index on agency_applicant_notices (agency_id);
create index on agency_b2b_conversion_requests (store_id);
create index on agency_b2b_conversion_requests (agency_id);
create index on agency_applicant_notices (subject_id);

select app.agency_team('agency_applicant_notices', 'merchants');

-- == procedures ==

-- Raise the version in app.kyb_version with every change.
insert into app.kyb_requirements (position, key, kind, label, description, countries) values
  (1, 'legal_name', 'text', 'Registered business name', 'As it appears on the registration.', null),
  (2, 'registration_number', 'text', 'Registration number', null, null),
  (3, 'business_address', 'text', 'Business address', null, null),
  (4, 'kra_pin', 'text', 'KRA PIN', 'The business''s tax number.', '{ke,kenya}'),
  (4, 'tin', 'text', 'Tax Identification Number', null, '{ng,nigeria,gh,ghana,ug,uganda,tz,tanzania}'),
  (4, 'ein', 'text', 'Employer Identification Number', null, '{us,usa,united states}'),
  (4, 'utr', 'text', 'Unique Taxpayer Reference', null, '{gb,uk,united kingdom}'),
  (5, 'registration_certificate', 'document', 'Certificate of registration', null, null),
  (6, 'owner_id', 'document', 'Owner or director ID', 'A passport or national identity card.', null);

create function app.kyb_version() returns text language sql immutable as $$ select '1' $$;

create function app.kyb_items(country text) returns setof app.kyb_requirements language sql stable as $$
  select * from app.kyb_requirements where countries is null or lower(trim(country)) = any (countries)
$$;

create function kyb_requirements_for(p_country text) returns json
language sql stable security definer set search_path = public as $$
  select json_build_object('version', app.kyb_version(), 'items', json_agg(
    json_build_object('key', key, 'label', label, 'description', description, 'kind', kind) order by position))
  from app.kyb_items(p_country)
$$;
select app.callable('kyb_requirements_for');
comment on function kyb_requirements_for is
  '{{ version: string; items: { key: string; label: string; description: string | null; kind: string }[] }}';

create function app.application_to_review(application uuid) returns b2b_supplier_applications
language plpgsql set search_path = public as $$
declare
  waiting b2b_supplier_applications;
begin
  select * into waiting from b2b_supplier_applications where id = application for no key update;
  perform app.require_agency(waiting.agency_id, 'merchants', writing => true);
  if waiting.status <> 'agency_review' then raise exception 'This application is no longer waiting for you.'; end if;
  return waiting;
end $$;

create function agency_forward_supplier_application(p_application_id uuid, p_dossier jsonb, p_recommendation text)
returns json language plpgsql security definer set search_path = public as $$
declare
  application b2b_supplier_applications := app.application_to_review(p_application_id);
  lacking text;
begin
  if jsonb_typeof(p_dossier) <> 'object' or length(p_dossier::text) > 50000 or length(p_recommendation) > 5000 then
    raise exception 'These details are too long, or not in the expected form.';
  end if;
  select string_agg(key, ',' order by position) into lacking from app.kyb_items(application.country)
  where coalesce(p_dossier ->> key, '') !~ '\S' or p_dossier -> key = '[]';
  if lacking is not null then raise exception 'dossier_incomplete:%', lacking; end if;
  update b2b_supplier_applications set status = 'pending_platform', kyb_dossier = p_dossier,
    kyb_requirements_version = app.kyb_version(), agency_recommendation = nullif(trim(p_recommendation), ''),
    agency_reviewed_at = app.now()
  where id = application.id;
  return json_build_object('status', 'pending_platform');
end $$;
select app.callable('agency_forward_supplier_application');
comment on function agency_forward_supplier_application is '{{ status: string }}';

create function agency_reject_supplier_application(p_application_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.application_to_review(p_application_id);
  if coalesce(length(trim(p_reason)), 0) not between 1 and 5000 then
    raise exception 'Give a reason of at most 5,000 characters.';
  end if;
  update b2b_supplier_applications
  set status = 'rejected', rejection_reason = trim(p_reason), agency_reviewed_at = app.now()
  where id = p_application_id;
end $$;
select app.callable('agency_reject_supplier_application');

-- == notices ==

/**
 * Writes the message about a decision on a 'supplier_application' or a 'b2b_conversion', and queues it where the
 * agency has chosen so. Does nothing for an applicant without an agency, or who has this notice already. Of the
 * agency, whoever may have asked for the decision is mailed too, unless it is the agency's own.
 */
create function app.prepare_applicant_notice(
  kind text, about uuid, outcome text, reason text, by_agency boolean default false
) returns void language plpgsql security definer set search_path = public as $$
declare
  applicant record;
  agency agencies;
  message text;
  notice uuid;
begin
  select * into applicant from (
    select agency_id, applicant_email as email, applicant_name as name, business_name as business
    from b2b_supplier_applications where kind = 'supplier_application' and id = about
    union all
    select s.agency_id, u.email, u.name, s.store_name
    from agency_b2b_conversion_requests r join stores s on s.id = r.store_id join users u on u.id = s.owner_id
    where kind = 'b2b_conversion' and r.id = about) request;
  select * into agency from agencies where id = applicant.agency_id for no key update;
  if not found then return; end if;

  message := concat_ws(E'\n\n', concat('Hello', ' ' || nullif(trim(applicant.name), ''), ','),
    format(case
      when outcome = 'needs_clarification' then 'We need a little more detail before %s can sell wholesale with %s.'
      when outcome <> 'approved' then 'We are unable to approve %s to sell wholesale with %s at this time.'
      when kind = 'b2b_conversion' then '%s has been approved to sell wholesale with %s.'
      else '%s has been approved to sell wholesale with %s. The link to set up your store comes in a separate email.'
    end, applicant.business, app.agency_name(agency)),
    case when outcome <> 'approved' then nullif(trim(reason), '') end,
    case when outcome = 'needs_clarification' then 'Please reply to this email with the details.' end);
  -- More detail may be asked for several times; the other decisions are made once.
  if exists (select from agency_applicant_notices where subject_id = about and decision = outcome
    and (outcome <> 'needs_clarification' or body = message and created_at > now() - interval '1 hour')) then
    return;
  end if;
  insert into agency_applicant_notices (agency_id, subject_kind, subject_id, decision, recipient_email, subject, body)
  values (agency.id, kind, about, outcome, applicant.email, case outcome
    when 'approved' then 'Your wholesale application is approved'
    when 'needs_clarification' then 'More detail needed for your wholesale application'
    else 'About your wholesale application' end, message)
  returning id into notice;
  if agency.applicant_notification_mode = 'automatic' then
    perform app.enqueue('agencies.send-notice', jsonb_build_object('noticeId', notice));
  end if;
  perform app.mail_agency(agency.id, 'merchants', jsonb_build_object(
    'subject', format('%s: %s', applicant.business, case outcome when 'approved' then 'approved for wholesale'
      when 'needs_clarification' then 'more detail needed' else 'declined for wholesale' end),
    'text', array[nullif(trim(reason), ''), case agency.applicant_notification_mode
      when 'automatic' then 'Your applicant is being told.'
      else 'The message to your applicant is under "Messages to send".' end],
    'button', jsonb_build_object('label', 'Open applications', 'url', '/agency/wholesale-applications')))
  where not by_agency;
end $$;

create function app.tell_supplier_applicant() returns trigger language plpgsql as $$
begin
  perform app.prepare_applicant_notice('supplier_application', new.id, new.status, new.rejection_reason,
    by_agency => old.status = 'agency_review');
  return null;
end $$;
create trigger tell_applicant after update of status on b2b_supplier_applications for each row
  when (new.agency_id is not null and new.status <> old.status and new.status in ('approved', 'rejected'))
  execute function app.tell_supplier_applicant();

create function agency_update_applicant_notice(p_notice_id uuid, p_subject text, p_body text) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_agency((select agency_id from agency_applicant_notices where id = p_notice_id), 'merchants',
    writing => true);
  if not coalesce(p_subject ~ '\S' and p_body ~ '\S', false) then
    raise exception 'A subject and a message are both required.';
  elsif length(p_subject) > 200 or length(p_body) > 20000 then
    raise exception 'A subject has at most 200 characters, and a message 20,000.';
  end if;
  update agency_applicant_notices set subject = p_subject, body = p_body where id = p_notice_id and status <> 'sent';
  if not found then raise exception 'This message has already been sent.'; end if;
end $$;
select app.callable('agency_update_applicant_notice');

create function agency_set_applicant_notification_mode(p_agency_id uuid, p_mode text) returns void
language plpgsql security definer set search_path = public as $$
begin
  perform app.require_agency(p_agency_id, 'merchants', writing => true);
  update agencies set applicant_notification_mode = coalesce(p_mode, 'manual') where id = p_agency_id;
end $$;
select app.callable('agency_set_applicant_notification_mode');
