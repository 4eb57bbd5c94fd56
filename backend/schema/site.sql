-- The two forms of the public site.

-- Addresses that were proved with a mailed code; an application uses the proof up.
create table app.verified_applicants (
  email text primary key,
  expires_at timestamptz not null default now() + interval '2 hours'
);
create table contact_submissions (
  id uuid primary key default gen_random_uuid(),
  name text not null,
  email text not null,
  subject text,
  message text not null,
  status text not null default 'new' check (status in ('new', 'in-progress', 'resolved', 'spam')),
  priority text check (priority in ('urgent', 'important', 'normal', 'low', 'spam')),
  inquiry_type text,
  priority_source text,
  priority_reason text,
  spam_since timestamptz,
  phone text,
  company text,
  source_url text,
  created_at timestamptz not null default now()
);

comment on column contact_submissions.status is $${'new' | 'in-progress' | 'resolved' | 'spam'}$$;

create table contact_replies (
  id uuid primary key default gen_random_uuid(),
  submission_id uuid not null,
  from_persona text not null,
  to_email text not null,
  subject text not null,
  body text not null,
  sent_at timestamptz not null default now(),
  error text
);

-- == keys and policies ==

alter table contact_replies add constraint contact_replies_submission_id_fkey foreign key (submission_id) references contact_submissions (id) on delete cascade;

-- A rejected applicant may apply again.
create unique index agency_applications_open_email_key on agency_applications (lower(applicant_email))
  where status <> 'rejected';

create index on contact_replies (submission_id);

-- == procedures ==

/** Refuses a form field that is too long, or blank although it is required. */
create function app.check_form_field(label text, value text, longest integer, is_required boolean default false)
returns void language plpgsql immutable as $$
begin
  if is_required and coalesce(value, '') !~ '\S' then
    raise exception '% is required.', label using errcode = '22023';
  end if;
  if length(value) > longest then
    raise exception '% can be at most % characters long.', label, longest using errcode = '22023';
  end if;
end $$;

/**
 * Stores a visitor's message in the operators' inbox, rate-limited by address and by network sender. The same message
 * within the hour was sent again after a lost response.
 */
create function submit_contact_message(
  p_name text, p_email text, p_subject text, p_message text, p_inquiry_type text default null,
  p_phone text default null, p_company text default null, p_source_url text default null
) returns void language plpgsql security definer set search_path = public as $$
declare
  sender text := nullif(current_setting('request.headers', true), '')::jsonb ->> 'x-forwarded-for';
begin
  perform app.check_form_field('Your name', p_name, 200, true);
  perform app.check_form_field('Your email address', p_email, 320, true);
  perform app.check_form_field('The subject', p_subject, 200, true);
  perform app.check_form_field('The message', p_message, 10000, true);
  perform app.check_form_field('The phone number', p_phone, 50);
  perform app.check_form_field('The company', p_company, 200);
  if p_email !~ '^[^\s@]+@[^\s@]+$' then
    raise exception 'Enter a valid email address.' using errcode = '22023';
  end if;
  if auth.attempt('contact:' || lower(p_email), 5, interval '1 hour') > 0
    or auth.attempt('contact:' || coalesce(sender, 'unknown'), 20, interval '1 hour') > 0 then
    raise exception 'You have sent several messages already. Please try again in an hour.';
  end if;
  -- The type and the source come from the page's address, which the visitor can't correct: they are cut.
  insert into contact_submissions (name, email, subject, message, inquiry_type, phone, company, source_url)
  select p_name, p_email, p_subject, p_message, left(p_inquiry_type, 100), p_phone, p_company,
    case when p_source_url ~* '^https?://' then left(p_source_url, 2000) end
  where not exists (select from contact_submissions
    where email = p_email and subject = p_subject and message = p_message and created_at > now() - interval '1 hour');
end $$;
select app.callable('submit_contact_message', true);

/** Files an application under a verified address, and returns its id. */
create function submit_agency_application(
  p_applicant_name text, p_applicant_email text, p_business_name text, p_country text default null,
  p_phone text default null, p_desired_slug text default null, p_business_details jsonb default null,
  p_terms_version text default 'reseller-v1'
) returns uuid language plpgsql security definer set search_path = public as $$
declare
  address text := lower(trim(p_applicant_email));
  application_id uuid;
begin
  perform app.check_form_field('Your name', p_applicant_name, 200, true);
  perform app.check_form_field('Your email address', address, 320, true);
  perform app.check_form_field('The business name', p_business_name, 200, true);
  perform app.check_form_field('The country', p_country, 100);
  perform app.check_form_field('The phone number', p_phone, 50);
  perform app.check_form_field('The description of your business', p_business_details::text, 10000);
  perform app.check_form_field('The terms version', p_terms_version, 50);
  if p_desired_slug !~ '^[a-z0-9]([a-z0-9-]{0,48}[a-z0-9])?$' then
    raise exception 'Use lowercase letters, numbers, and hyphens only.' using errcode = '22023';
  end if;
  if jsonb_typeof(p_business_details) <> 'object' then
    raise exception 'The business details must be an object.' using errcode = '22023';
  end if;
  -- Reserved names only: throwaway mailboxes get no code, so they fail the next check.
  if address ~ '[@.](example\.(com|org|net)|test|invalid|localhost)$' then
    raise exception 'dummy_email_not_allowed';
  end if;
  -- Checked before duplicates, so that only an address's owner learns whether it has applied.
  delete from app.verified_applicants where email = address and expires_at > now();
  if not found then raise exception 'email_not_verified'; end if;

  insert into agency_applications (
    applicant_name, applicant_email, business_name, country, phone, desired_slug, business_details,
    terms_version
  ) values (
    trim(p_applicant_name), address, trim(p_business_name), p_country, p_phone, p_desired_slug,
    p_business_details, coalesce(p_terms_version, 'reseller-v1')
  ) on conflict do nothing returning id into application_id;
  if application_id is null then raise exception 'application_already_exists'; end if;
  return application_id;
end $$;
select app.callable('submit_agency_application', true);

/** Files a contact message by hand; a null status leaves the status as it is. */
create function contact_set_priority(p_id uuid, p_priority text, p_status text default null)
returns void language plpgsql security definer set search_path = public as $$
begin
  if not app.is_operator('broadcasts') then
    raise exception 'You may not file contact messages.' using errcode = '42501';
  end if;
  perform app.check_form_field('The priority', p_priority, 20, true);
  update contact_submissions
  set priority = p_priority, priority_source = 'operator', status = coalesce(p_status, status)
  where id = p_id;
  if not found then raise exception 'That message no longer exists.' using errcode = 'P0002'; end if;
end $$;
select app.callable('contact_set_priority');
