create table b2b_supplier_applications (
  id uuid primary key default gen_random_uuid(),
  agency_id uuid,
  business_name text not null,
  applicant_name text,
  applicant_email text not null,
  country text,
  phone text,
  vendor_type text check (vendor_type in ('supplier', 'manufacturer', 'distributor', 'wholesaler')),
  status text not null default 'pending' check (status in ('pending', 'agency_review', 'pending_platform', 'approved', 'rejected', 'withdrawn')),
  business_details jsonb,
  kyb_dossier jsonb,
  kyb_requirements_version text,
  agency_recommendation text,
  rejection_reason text,
  agency_reviewed_at timestamptz,
  created_at timestamptz not null default now()
);

create table b2b_supplier_invites (
  id uuid primary key default gen_random_uuid(),
  applicant_email text not null,
  status text not null default 'pending' check (status in ('pending', 'accepted', 'expired', 'revoked')),
  expires_at timestamptz not null,
  sent_count integer not null default 1,
  last_sent_at timestamptz,
  created_at timestamptz not null default now()
);
-- The mailed links of supplier invitations, apart from what the operators' console reads of them.
create table app.supplier_links (
  invite_id uuid primary key,
  application_id uuid not null,
  link_hash text not null unique
);

-- == keys and policies ==

alter table b2b_supplier_applications add constraint b2b_supplier_applications_agency_id_fkey
  foreign key (agency_id) references agencies (id);

alter table app.supplier_links add foreign key (invite_id) references b2b_supplier_invites (id) on delete cascade;
alter table app.supplier_links add foreign key (application_id) references b2b_supplier_applications (id) on delete cascade;

create index on b2b_supplier_applications (agency_id);

select app.agency_team('b2b_supplier_applications', 'merchants');

comment on column b2b_supplier_applications.vendor_type is
  $${'supplier' | 'manufacturer' | 'distributor' | 'wholesaler' | null}$$;
comment on column b2b_supplier_invites.status is $${'pending' | 'accepted' | 'expired' | 'revoked'}$$;
select app.operators('b2b_supplier_applications', 'merchant_admin');
select app.operators('b2b_supplier_invites', 'merchant_admin');

-- == procedures ==

/** What the owner of a mailed link may know; of a link that no longer opens a store, only why. */
create function validate_supplier_invite(p_token text) returns table (
  valid boolean, reason text, applicant_email text, business_name text, vendor_type text, has_account boolean
) language sql stable security definer set search_path = public as $$
  select why is null, why, case when why is null then i.applicant_email end, case when why is null then a.business_name end,
    case when why is null then a.vendor_type end,
    -- An account whose address isn't proven goes to the owner of the link.
    why is null and exists (select from users u join auth.accounts account using (id)
      where u.email = lower(i.applicant_email) and account.confirmed_at is not null)
  from (select encode(sha256(convert_to(p_token, 'UTF8')), 'hex') as link_hash) link
  left join app.supplier_links l on l.link_hash = link.link_hash
  left join b2b_supplier_invites i on i.id = l.invite_id
  left join b2b_supplier_applications a on a.id = l.application_id
  cross join lateral (select case
    when i.id is null then 'not_found'
    when i.status <> 'pending' then i.status
    when i.expires_at <= now() then 'expired' end as why) state
$$;
select app.callable('validate_supplier_invite', true);
