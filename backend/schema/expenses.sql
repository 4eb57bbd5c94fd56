-- Expenses, their categories and budgets, and the templates of those that recur. Their entries: accounting-postings.sql.

create table expense_categories (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  name text not null,
  budget numeric not null default 0 check (budget >= 0 and budget < 1e12),
  spent numeric not null default 0,
  deleted_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz,
  constraint expense_categories_store_id_id_key unique (store_id, id)
);

create table expense_category_templates (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  business_type text not null,
  category_name text not null,
  default_budget numeric not null default 0,
  is_essential boolean not null default false,
  sort_order integer not null default 0,
  description text,
  account_code text
);

create table expenses (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  deleted_at timestamptz,
  category_id uuid,
  amount numeric not null check (amount > 0 and amount < 1e12),
  date date not null,
  description text,
  notes text,
  receipt text,
  payment_method text,
  status text not null default 'pending' check (status in ('pending', 'approved', 'paid')),
  approved_by text,
  created_at timestamptz not null default now(),
  constraint expenses_store_id_id_key unique (store_id, id)
);

create table recurring_expense_templates (
  id uuid primary key default gen_random_uuid(),
  store_id uuid not null,
  category_id uuid,
  name text not null,
  description text,
  amount numeric not null check (amount > 0 and amount < 1e12),
  frequency text not null check (frequency in ('daily', 'weekly', 'monthly', 'quarterly', 'yearly')),
  start_date date not null,
  end_date date,
  next_due_date date not null default current_date,
  payment_method text default 'Cash',
  approval_required boolean default false,
  auto_approve_threshold numeric default 0,
  notes text,
  is_active boolean not null default true,
  created_by uuid,
  constraint recurring_expense_templates_store_id_id_key unique (store_id, id)
);

create table recurring_expense_instances (
  id uuid primary key default gen_random_uuid(),
  template_id uuid,
  store_id uuid not null,
  due_date date not null,
  amount numeric not null check (amount > 0 and amount < 1e12),
  status text not null default 'pending' check (status in ('pending', 'approved', 'created')),
  approved_by uuid,
  approved_at timestamptz,
  expense_id uuid
);

-- == keys and policies ==

alter table expense_categories add constraint expense_categories_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;

alter table expense_category_templates add constraint expense_category_templates_store_id_fkey
  foreign key (store_id) references stores (id) on delete cascade;

create unique index on expense_category_templates (store_id, business_type, category_name);
create index on expenses (store_id, date desc);
create unique index on recurring_expense_instances (store_id, template_id, due_date);
create index on recurring_expense_instances (expense_id);

select app.members('expense_categories', '{view_expenses}', app.permissions_to('change_expenses'), rights := 'insert, update');
select app.fixed('expense_categories', 'deleted_at', 'spent');
select app.members('expense_category_templates', '{view_expenses}');

alter table expenses
  add constraint expenses_store_id_fkey foreign key (store_id) references stores (id) on delete cascade,
  add constraint expenses_category_id_fkey foreign key (store_id, category_id)
    references expense_categories (store_id, id);
select app.members('expenses', '{view_expenses}', app.permissions_to('change_expenses'), rights := 'insert, update');
select app.fixed('expenses', 'deleted_at', 'approved_by');
select app.settable('expenses',
  'date', 'category_id', 'description', 'amount', 'payment_method', 'receipt', 'notes', 'status');

alter table recurring_expense_templates
  add constraint recurring_expense_templates_store_id_fkey foreign key (store_id)
    references stores (id) on delete cascade,
  add constraint recurring_expense_templates_category_id_fkey foreign key (store_id, category_id)
    references expense_categories (store_id, id);
select app.members('recurring_expense_templates', '{view_expenses}', app.permissions_to('change_expenses'));

alter table recurring_expense_instances
  add constraint recurring_expense_instances_store_id_fkey foreign key (store_id)
    references stores (id) on delete cascade,
  add constraint recurring_expense_instances_template_id_fkey foreign key (store_id, template_id)
    references recurring_expense_templates (store_id, id) on delete set null (template_id),
  add constraint recurring_expense_instances_expense_id_fkey foreign key (store_id, expense_id)
    references expenses (store_id, id);
select app.members('recurring_expense_instances', '{view_expenses}', app.permissions_to('change_expenses'), rights := 'insert');
select app.fixed('recurring_expense_instances', 'status', 'approved_by', 'approved_at', 'expense_id');

-- == procedures ==

/** Keeps the categories' running totals and the ledger in step with an expense, in the transaction that writes it. */
create function app.expense_written() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  update expense_categories c set spent = c.spent
    + case when c.id = new.category_id and new.deleted_at is null then new.amount else 0 end
    - case when c.id = old.category_id and old.deleted_at is null then old.amount else 0 end
  where c.id in (old.category_id, new.category_id);

  -- Rows loaded without a user, such as the demo's, bring their own entries.
  if app.user_id() is null then return null; end if;
  if old.status = 'paid' and new.status <> 'paid' then
    raise exception 'Paid expenses cannot be reverted to pending.';
  end if;
  perform app.post_expense(new.store_id, new.id, old);
  return null;
end $$;
create trigger written after insert or update of amount, status, category_id, payment_method, date, deleted_at on expenses
  for each row execute function app.expense_written();

/** The expenses of a period, or with `deleted` all that can still be restored. */
create function app.listed_expenses(store uuid, first_day date, last_day date, only_deleted boolean)
returns setof expenses language sql stable set search_path = public as $$
  select * from expenses e where e.store_id = store and case
    when only_deleted then e.deleted_at > now() - interval '90 days'
    else e.deleted_at is null and e.date between first_day and last_day end
$$;

/** One page of the list, the latest first, and how many expenses match in all. */
create function search_expenses(
  p_store_id uuid, p_from date, p_to date, p_deleted boolean, p_search text, p_offset integer, p_limit integer
) returns jsonb language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_expenses');
  return (
    with matches as (
      select e.*, c.name as category_name
      from app.listed_expenses(p_store_id, p_from, p_to, p_deleted) e
      left join expense_categories c on c.store_id = p_store_id and c.id = e.category_id
      where btrim(p_search) = '' or strpos(
        lower(concat_ws(E'\n', e.description, c.name, e.payment_method) collate "und-x-icu"),
        lower(p_search collate "und-x-icu")) > 0
        or left(e.id::text, 8) = ltrim(lower(btrim(p_search)), '#')
    ), page as (
      select m.*, (select coalesce(nullif(u.name, ''), u.email) from recurring_expense_instances i
        join users u on u.id = i.approved_by
        where m.approved_by is not null and i.store_id = m.store_id and i.expense_id = m.id) as approver_name
      from (select * from matches order by deleted_at desc, date desc, created_at desc, id
        offset p_offset limit least(p_limit, 100)) m
    )
    select jsonb_build_object('total', (select count(*) from matches), 'rows',
      coalesce(jsonb_agg(page order by deleted_at desc, date desc, created_at desc, id), '[]'))
    from page);
end $$;
select app.callable('search_expenses');
comment on function search_expenses is '{{ total: number; rows: (Database["public"]["Tables"]["expenses"]["Row"] & { category_name: string | null; approver_name: string | null })[] }}';

/** The sum of the listed expenses: in all, by day and by category. A deleted category counts as none. */
create function sum_expenses(p_store_id uuid, p_from date, p_to date, p_deleted boolean) returns jsonb
language plpgsql stable security definer set search_path = public as $$
begin
  perform app.require(p_store_id, 'view_expenses');
  return (
    with shown_expenses as (
      select e.date, e.amount, e.status, c.name as category
      from app.listed_expenses(p_store_id, p_from, p_to, p_deleted) e
      left join expense_categories c on c.store_id = p_store_id and c.id = e.category_id and c.deleted_at is null
    )
    select jsonb_build_object(
      'total', coalesce(sum(amount), 0),
      'pending', count(*) filter (where status = 'pending'),
      'trend', (select coalesce(jsonb_agg(d order by d.date), '[]')
        from (select date, sum(amount) as amount from shown_expenses group by date) d),
      'distribution', (select coalesce(jsonb_agg(c order by c.amount desc, c.category), '[]')
        from (select coalesce(category, 'Uncategorized') as category, sum(amount) as amount
          from shown_expenses group by 1) c))
    from shown_expenses);
end $$;
select app.callable('sum_expenses');
comment on function sum_expenses is '{{ total: number; pending: number; trend: { date: string; amount: number }[]; distribution: { category: string; amount: number }[] }}';

/** What counts against each category's budget in the month of that day. */
create function sum_category_spending(p_store_id uuid, p_day date) returns table (category_id uuid, spent numeric)
language plpgsql stable security definer set search_path = public as $$
declare
  first_day date := date_trunc('month', p_day::timestamp)::date;
begin
  perform app.require(p_store_id, 'view_expenses');
  return query select e.category_id, sum(e.amount) from expenses e
  where e.store_id = p_store_id and e.deleted_at is null and e.status in ('paid', 'approved')
    and e.date >= first_day and e.date < (first_day + interval '1 month')::date and e.category_id is not null
  group by e.category_id;
end $$;
select app.callable('sum_category_spending');

-- == recurring expenses ==

/**
 * A month that is too short is due on its last day, and the schedule then returns to the day it started on.
 * The client's `calculateNextDueDate` agrees.
 */
create function app.next_due_date(due_day date, frequency text, first_day date) returns date
language sql immutable as $$
  select case frequency when 'daily' then due_day + 1 when 'weekly' then due_day + 7
    else least(month::date + day::integer - 1, (month + interval '1 month')::date - 1) end
  from (
    select date_trunc('month', due_day::timestamp) + make_interval(
        months => case frequency when 'quarterly' then 3 when 'yearly' then 12 else 1 end) as month,
      greatest(extract(day from due_day),
        case when extract(day from due_day + 1) = 1 then extract(day from first_day) end) as day
  ) target
$$;

/**
 * The first due date from `due_day` on that is still to be recorded. An edited schedule starts over on other days, but a
 * month that has its rent is not due again; nor is, with a new frequency, anything up to the last recorded date.
 */
create function app.next_open_date(
  template recurring_expense_templates, due_day date, is_new_frequency boolean default false
) returns date language plpgsql stable security definer set search_path = public as $$
declare
  period constant text := case template.frequency when 'daily' then 'day' when 'weekly' then 'week'
    when 'quarterly' then 'quarter' when 'yearly' then 'year' else 'month' end;
  recorded_days date[] := array(select due_date from recurring_expense_instances
    where store_id = template.store_id and template_id = template.id);
begin
  while exists (select from unnest(recorded_days) day
    where is_new_frequency and day >= due_day
      or date_trunc(period, day::timestamp) = date_trunc(period, due_day::timestamp))
  loop
    due_day := app.next_due_date(due_day, template.frequency, template.start_date);
  end loop;
  return due_day;
end $$;

/**
 * Clients set neither the author nor the due date. Whenever the schedule changes, that is the first open one from a period
 * after the start.
 */
create function app.schedule_recurring_expense() returns trigger language plpgsql set search_path = public as $$
begin
  if not app.is_direct() then return new; end if;
  new.created_by := case tg_op when 'INSERT' then app.user_id() else old.created_by end;
  new.next_due_date := case when (new.start_date, new.frequency) = (old.start_date, old.frequency)
    then old.next_due_date
    else app.next_open_date(new, app.next_due_date(new.start_date, new.frequency, new.start_date),
      new.frequency <> old.frequency) end;
  return new;
end $$;
create trigger schedule before insert or update on recurring_expense_templates
  for each row execute function app.schedule_recurring_expense();

/** Approves an instance and makes its paid expense. `approver` is null for an automatic approval. */
create function app.pay_recurring_expense(
  instance recurring_expense_instances, template recurring_expense_templates, approver uuid
) returns uuid language plpgsql set search_path = public as $$
declare
  expense uuid;
begin
  insert into expenses (store_id, date, category_id, description, amount, payment_method, status, notes, approved_by)
  values (instance.store_id, instance.due_date, template.category_id,
    template.name || ' - Auto-generated recurring expense', instance.amount, template.payment_method, 'paid',
    coalesce('Recurring: ' || nullif(template.notes, ''), 'Auto-generated recurring expense'), approver::text)
  returning id into expense;
  update recurring_expense_instances
  set status = 'created', approved_by = approver, approved_at = now(), expense_id = expense
  where id = instance.id;
  return expense;
end $$;

/** Takes the oldest outstanding due date of every due template. One that fails is rolled back alone and stays due. */
create function process_recurring_expenses(p_store_id uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  today date := app.store_day(p_store_id);
  template recurring_expense_templates;
  instance recurring_expense_instances;
  due_day date;
  processed_count integer := 0;
  created_count integer := 0;
  errors text[] := '{}';
begin
  perform app.require_to(p_store_id, 'change_expenses');
  for template in
    select * from recurring_expense_templates
    where store_id = p_store_id and is_active and next_due_date <= least(today, end_date)
    order by id for no key update
  loop
    -- Catching up from an earlier start, it reaches dates that have had their turn.
    due_day := app.next_open_date(template, template.next_due_date);
    if due_day > least(today, template.end_date) then
      update recurring_expense_templates set next_due_date = due_day where id = template.id;
      continue;
    end if;

    processed_count := processed_count + 1;
    begin
      insert into recurring_expense_instances (store_id, template_id, due_date, amount)
      values (p_store_id, template.id, due_day, template.amount) returning * into instance;
      update recurring_expense_templates set next_due_date = app.next_due_date(due_day, frequency, start_date)
      where id = template.id;
      if template.amount <= template.auto_approve_threshold
        or template.approval_required is not true and coalesce(template.auto_approve_threshold, 0) = 0 then
        perform app.pay_recurring_expense(instance, template, null);
        created_count := created_count + 1;
      end if;
    exception when others then
      errors := errors || format('Error processing %s: %s', template.name, sqlerrm);
    end;
  end loop;
  return jsonb_build_object('processed', processed_count, 'created', created_count, 'errors', errors);
end $$;
select app.callable('process_recurring_expenses');
comment on function process_recurring_expenses is '{{ processed: number; created: number; errors: string[] }}';

/** Idempotent: answers the id of the instance's one expense. */
create function approve_recurring_expense(p_store_id uuid, p_instance_id uuid) returns uuid
language plpgsql security definer set search_path = public as $$
declare
  instance recurring_expense_instances;
  template recurring_expense_templates;
begin
  perform app.require_to(p_store_id, 'change_expenses');
  select * into instance from recurring_expense_instances
  where id = p_instance_id and store_id = p_store_id for no key update;
  if instance.expense_id is not null then return instance.expense_id; end if;
  select * into template from recurring_expense_templates where id = instance.template_id;
  if not found then raise exception 'This recurring expense no longer exists.' using errcode = 'P0002'; end if;
  return app.pay_recurring_expense(instance, template, app.user_id());
end $$;
select app.callable('approve_recurring_expense');
