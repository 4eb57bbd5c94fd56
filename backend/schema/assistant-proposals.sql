-- What the assistant and the workflows prepare is a draft in its own table, with a row in `ai_action_proposals`.
-- Only `ai_approve_proposal` makes it live.

create table ai_action_proposals (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  environment text not null default 'production',
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  target_table text not null check (target_table in ('gift_cards', 'promotions', 'search_rules', 'pricing_rules')),
  target_id uuid not null,
  rationale text,
  decided_by uuid,
  decided_at timestamptz,
  decision_note text,
  created_at timestamptz not null default now()
);

-- == keys and policies ==

alter table ai_action_proposals add constraint ai_action_proposals_store_id_fkey foreign key (store_id) references stores (id) on delete cascade;

create index on ai_action_proposals (store_id, created_at desc);

create index on ai_action_proposals (target_id);

-- A proposal is seen by those who see the page of its draft.
select app.members('ai_action_proposals', '{approve_ai_actions}');
create policy "members read those of their pages" on ai_action_proposals for select to authenticated using (
  store_id = any (case target_table
    when 'gift_cards' then (select app.stores('{view_gift_cards}'))
    when 'promotions' then (select app.stores('{view_campaigns}'))
    when 'search_rules' then (select app.stores('{manage_discovery}'))
    when 'pricing_rules' then (select app.stores('{view_pricing_rules,manage_pricing_rules}')) end));

-- == procedures ==

/** Stores the columns given as a switched-off row of the table `kind`, with its proposal. Returns the row's id. */
create function app.propose(store uuid, kind text, fields jsonb, rationale text) returns uuid
language plpgsql set search_path = public as $$
declare
  draft uuid := gen_random_uuid();
  today date := app.store_day(store);
  card gift_cards;
begin
  if kind = 'promotions' then
    insert into promotions (id, store_id, status, name, type, value, min_purchase, start_date, end_date, conditions)
    select draft, store, 'draft', f.name, f.type, f.value, coalesce(f.min_purchase, 0), coalesce(f.start_date, today),
      coalesce(f.end_date, coalesce(f.start_date, today) + 14), f.conditions
    from jsonb_populate_record(null::promotions, fields) f;
  elsif kind = 'gift_cards' then
    card := jsonb_populate_record(null::gift_cards, app.gift_card_fields('{"value": null}' || fields));
    perform app.require_own_customer(store, card.customer_id);
    insert into gift_cards (id, store_id, status, code, value, balance, type, customer_id, issued_to, expiry_date,
      minimum_purchase_amount)
    values (draft, store, 'draft', app.new_gift_card_code(), card.value, card.value,
      coalesce(card.type, 'promotional'), card.customer_id,
      coalesce((select c.name from customers c where c.id = card.customer_id), card.issued_to), card.expiry_date,
      coalesce(card.minimum_purchase_amount, 0));
  elsif kind = 'pricing_rules' then
    insert into pricing_rules (id, store_id, is_active, name, description, rule_type, discount_value, priority,
      applies_to, target_ids, start_date, end_date, created_by)
    select draft, store, false, f.name, f.description, f.rule_type, f.discount_value,
      coalesce(f.priority, case when f.applies_to = 'product' then 1 else 5 end), coalesce(f.applies_to, 'all'),
      f.target_ids, f.start_date, f.end_date, app.user_id()
    from jsonb_populate_record(null::pricing_rules, fields) f;
  elsif kind = 'search_rules' then
    insert into search_rules (id, store_id, is_active, query_pattern, match_type, action, target_product_ids, starts_on,
      ends_on, note)
    select draft, store, false, f.query_pattern, coalesce(f.match_type, 'contains'), f.action, f.target_product_ids,
      f.starts_on, f.ends_on, f.note
    from jsonb_populate_record(null::search_rules, fields) f;
  end if;
  insert into ai_action_proposals (store_id, target_table, target_id, rationale) values (store, kind, draft, rationale);
  return draft;
end $$;

/** Mails those who may approve. Drafts of one kind that come within ten minutes share the first one's mail. */
create function app.announce_proposals() returns trigger language plpgsql security definer set search_path = public as $$
begin
  perform app.queue_mail(jsonb_build_object('to', u.email,
    'subject', format('A %s is waiting for your approval', page.noun),
    'text', jsonb_build_array(format('The assistant of %s has prepared a %s.', s.store_name, page.noun), a.reasons,
      'It has no effect until you approve it.'),
    'button', jsonb_build_object('label', 'Review the draft', 'url', page.path)), store => s.id)
  from (select store_id, target_table, string_agg(nullif(trim(rationale), ''), E'\n') as reasons
    from added where status = 'pending' group by store_id, target_table) a
  join stores s on s.id = a.store_id
  join (values ('gift_cards', 'gift card', '/gift-cards'), ('promotions', 'promotion', '/marketing?tab=promotions'),
    ('pricing_rules', 'pricing rule', '/dynamic-pricing'), ('search_rules', 'search rule', '/recommendations?tab=search-rules')
  ) page (kind, noun, path) on page.kind = a.target_table
  join users u on u.id = s.owner_id or u.status = 'active' and u.id in (
    select m.user_id from user_stores m left join roles r on r.store_id = m.store_id and r.name = m.role
    where m.store_id = s.id and m.is_active
      and (m.role = 'owner' or coalesce(r.permissions, m.permissions) ?| '{all,approve_ai_actions}'))
  where not exists (
    select from ai_action_proposals p
    where p.store_id = a.store_id and p.target_table = a.target_table and p.status = 'pending'
      and p.created_at > now() - interval '10 minutes' and p.id not in (select id from added));
  return null;
end $$;
create trigger announce after insert on ai_action_proposals referencing new table as added
  for each statement execute function app.announce_proposals();

/** A gift card needs no such trigger: clients can't write one, and `update_gift_card` keeps a draft a draft. */
create function app.refuse_unapproved() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if exists (select from ai_action_proposals where target_id = old.id and status <> 'approved') then
    perform app.refuse('This is an AI suggestion. It goes live only when it is approved.');
  end if;
  return new;
end $$;
create trigger refuse_unapproved before update on promotions for each row
  when (old.status = 'draft' and (new.status is distinct from 'draft' or new.id <> old.id))
  execute function app.refuse_unapproved();
create trigger refuse_unapproved before update on pricing_rules for each row
  when (not old.is_active and new.is_active is not false) execute function app.refuse_unapproved();
create trigger refuse_unapproved before update on search_rules for each row
  when (not old.is_active and (new.is_active is not false or new.id <> old.id))
  execute function app.refuse_unapproved();

/** Deleting a draft from its own list settles its proposal. Restoring one asks again: only an approval puts it live. */
create function app.dismiss_proposal() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if new.deleted_at is null then
    update ai_action_proposals set status = 'pending', decided_by = null, decided_at = null, decision_note = null
    where target_id = new.id and status = 'rejected';
  else
    update ai_action_proposals set status = 'rejected', decided_by = app.user_id(), decided_at = now()
    where target_id = new.id and status = 'pending';
  end if;
  return null;
end $$;
do $$
declare
  kind text;
begin
  foreach kind in array '{gift_cards,promotions,search_rules,pricing_rules}'::text[] loop
    execute format('create trigger dismiss_proposal after update of deleted_at on %I for each row
      when (old.deleted_at is distinct from new.deleted_at) execute function app.dismiss_proposal()', kind);
  end loop;
end $$;

/** Records a decision and returns the proposal as it was before. The same decision twice is no error. */
create function app.decide_proposal(store uuid, proposal_id uuid, decision text, note text) returns ai_action_proposals
language plpgsql set search_path = public as $$
declare
  proposal ai_action_proposals;
begin
  perform app.require(store, 'approve_ai_actions');
  select * into proposal from ai_action_proposals where id = proposal_id and store_id = store for update;
  if not found then raise exception 'This suggestion no longer exists.' using errcode = 'P0002'; end if;
  if proposal.status not in ('pending', decision) then
    raise exception 'This suggestion was already %.', proposal.status;
  end if;
  update ai_action_proposals set status = decision, decided_by = app.user_id(), decided_at = now(),
    decision_note = left(note, 1000)
  where id = proposal_id and status = 'pending';
  return proposal;
end $$;

create function ai_approve_proposal(p_id uuid, p_store_id uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  proposal ai_action_proposals := app.decide_proposal(p_store_id, p_id, 'approved', null);
  today date := app.store_day(p_store_id);
  last_day date;
  first_day date;
begin
  if proposal.status = 'pending' then
    case proposal.target_table
    when 'promotions' then
      update promotions set status = case when start_date > today then 'scheduled' else 'active' end
      where id = proposal.target_id and store_id = p_store_id and deleted_at is null
      returning end_date, case when status = 'scheduled' then start_date end into last_day, first_day;
    when 'gift_cards' then
      update gift_cards set status = 'active', issued_date = today
      where id = proposal.target_id and store_id = p_store_id and deleted_at is null returning expiry_date into last_day;
    when 'pricing_rules' then
      update pricing_rules set is_active = true, updated_at = now()
      where id = proposal.target_id and store_id = p_store_id and deleted_at is null returning end_date into last_day;
    when 'search_rules' then
      update search_rules set is_active = true, updated_at = now()
      where id = proposal.target_id and store_id = p_store_id and deleted_at is null returning ends_on into last_day;
    end case;
    if not found then raise exception 'The draft of this suggestion no longer exists.'; end if;
    if last_day < today then
      raise exception 'This draft ended on %, so it can no longer go live. Reject it and ask for a new one.', last_day;
    end if;
    if proposal.target_table = 'gift_cards' then
      perform post_gift_card_issuance_journal(p_store_id, proposal.target_id);
    end if;
  end if;
  return jsonb_strip_nulls(jsonb_build_object('action', 'create_' || rtrim(proposal.target_table, 's'),
    'target_id', proposal.target_id, 'starts_on', first_day));
end $$;
select app.callable('ai_approve_proposal');
comment on function ai_approve_proposal is '{{ action: string; target_id: string; starts_on?: string }}';

create function ai_reject_proposal(p_id uuid, p_store_id uuid, p_note text default null) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  proposal ai_action_proposals := app.decide_proposal(p_store_id, p_id, 'rejected', p_note);
begin
  execute format('update %I set deleted_at = now() where id = $1 and store_id = $2 and deleted_at is null',
    proposal.target_table) using proposal.target_id, p_store_id;
  return jsonb_build_object('status', 'rejected');
end $$;
select app.callable('ai_reject_proposal');
comment on function ai_reject_proposal is '{{ status: string }}';
