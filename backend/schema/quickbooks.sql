-- The one-way copy of the journal to QuickBooks. Both tables are kept for each company (realm), so that
-- reconnecting to the same one repeats nothing and another one inherits nothing.

create table app.quickbooks_accounts (
  store_id uuid not null,
  realm_id text not null,
  account_id uuid not null,
  external_id text not null,
  external_type text not null,
  primary key (store_id, realm_id, account_id)
);

create table app.quickbooks_entries (
  entry_id uuid not null,
  realm_id text not null,
  store_id uuid not null,
  status text not null default 'pending' check (status in ('pending', 'sent', 'skipped', 'failed')),
  -- The idempotency key. It changes only after QuickBooks has refused the entry.
  request_id uuid not null default gen_random_uuid(),
  attempts integer not null default 0,
  due_at timestamptz not null,
  leased_until timestamptz,
  external_id text,
  error text,
  primary key (entry_id, realm_id)
);

-- == keys and policies ==

alter table app.quickbooks_accounts add foreign key (store_id, account_id)
  references chart_of_accounts (store_id, id) on delete cascade;
alter table app.quickbooks_entries add foreign key (store_id, entry_id)
  references journal_entries (store_id, id) on delete cascade;

create index on app.quickbooks_entries (store_id, realm_id, status, due_at);

-- == procedures ==

/** Closing entries stay here: QuickBooks closes its years itself, and its reports of a year that we close would be empty. */
create function app.queue_for_quickbooks() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into app.quickbooks_entries (entry_id, realm_id, store_id, due_at)
  select new.id, quickbooks_realm_id, store_id, app.now() from integration_settings
  where store_id = new.store_id and quickbooks_enabled;
  return null;
end $$;
create trigger queue_for_quickbooks after insert on journal_entries for each row
  when (new.status = 'POSTED' and new.reference_type <> 'CLOSING') execute function app.queue_for_quickbooks();

/** Whoever closes the books there would miss what QuickBooks has refused. Said once a day at most. */
create function app.tell_of_refused_entry() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  if not exists (select from transactional_notification_logs
    where store_id = new.store_id and trigger_key = 'accounting_sync_failed' and created_at > now() - interval '1 day') then
    perform app.notify(new.store_id, 'accounting_sync_failed', new.entry_id);
  end if;
  return null;
end $$;
create trigger tell_failed after update of status on app.quickbooks_entries for each row
  when (new.status = 'failed' and old.status <> 'failed') execute function app.tell_of_refused_entry();

/**
 * Queues the next 200 entries after an id, unless they are sent or waiting. Returns the id to go on from,
 * and null at the journal's end.
 */
create function app.requeue_for_quickbooks(store uuid, realm text, after_id uuid) returns uuid
language sql set search_path = public as $$
  with batch as (
    select id, status, reference_type, created_at from journal_entries where store_id = store and id > after_id order by id limit 200
  ), queued_entries as (
    insert into app.quickbooks_entries as q (entry_id, realm_id, store_id, due_at)
    select id, realm, store, least(created_at, app.now()) from batch where status = 'POSTED' and reference_type <> 'CLOSING'
    on conflict (entry_id, realm_id) do update set status = 'pending', attempts = 0, due_at = excluded.due_at
    where q.status in ('skipped', 'failed')
  )
  select id from batch order by id offset 199
$$;

/** An entry's lines on the accounts they are mapped to; debits are positive. */
create function app.quickbooks_lines(entry uuid, realm text) returns jsonb
language sql stable set search_path = public as $$
  select coalesce(jsonb_agg(jsonb_build_object(
    'amount', round(l.debit_amount - l.credit_amount, 2), 'description', l.description,
    'accountId', m.external_id, 'accountType', m.external_type) order by l.line_number), '[]')
  from journal_entry_lines l
  left join app.quickbooks_accounts m on (m.store_id, m.realm_id, m.account_id) = (l.store_id, realm, l.account_id)
  where l.journal_entry_id = entry and round(l.debit_amount - l.credit_amount, 2) <> 0
$$;
