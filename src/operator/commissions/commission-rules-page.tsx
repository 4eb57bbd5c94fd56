/*
 * Lists the commission rules, with controls to add, switch, search and delete them and a preview
 * of what a sale is charged. One query feeds the table, the warning and the preview. Switching,
 * deleting and creating each invalidate that query, so the page shows what the database holds and
 * keeps no edited copy. The small functions before the columns turn a rule into the text of its
 * cells, and the search reads some of the same text.
 */
import { useQuery } from '@tanstack/react-query'
import { Percent, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { plural } from '@/foundation/text/plural'
import { firstStep } from '@/shared/lists/first-step'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { CommissionPreview } from './commission-preview'
import {
  type CommissionRule,
  commissionRulesQuery,
  deleteCommissionRule,
  setCommissionRuleActive,
} from './commissions-service'
import { NewRuleDialog } from './new-rule-dialog'
import { overridingRule } from './overriding-rule'

/**
 * The merchant is tested first, so a rule with both a merchant and a category reads
 * 'Per-merchant'.
 */
function scopeOf(rule: CommissionRule) {
  if (rule.merchant_store_id) return 'Per-merchant'
  return rule.category_id ? 'Per-category' : 'Marketplace-wide'
}

/**
 * Tiers take the place of the rule's own rate, so only their number is shown. Without tiers, a
 * value of 5 reads '5%' for a percentage and '5' for a flat amount.
 */
function rateOf({ tiers, commission_type, commission_value }: CommissionRule) {
  if (tiers?.length) return `${tiers.length} ${plural(tiers.length, 'tier')}`
  return `${commission_value}${commission_type === 'percentage' ? '%' : ''}`
}

const statusOf = (rule: CommissionRule) => (rule.is_active ? 'Active' : 'Inactive')

/**
 * An inactive rule is answered first, because `overridingRule` checks whether the other rules are
 * active but not this one. For example, an active marketplace-wide rule with priority 10 makes a
 * merchant's rule with priority 100 read 'No', followed by the name of the first.
 */
function appliesTo(rule: CommissionRule, rules: CommissionRule[]) {
  if (!rule.is_active) return 'No'
  const instead = overridingRule(rule, rules)
  return instead ? `No, ${instead.name} comes first` : 'Yes'
}

/**
 * Shared by the switch and the deletion, as both change the same list.
 */
const invalidates = [commissionRulesQuery.queryKey]

function StatusToggle({ rule }: { rule: CommissionRule }) {
  const toggle = useAppMutation({
    // Sends the opposite of the state on screen and not a request to flip. If someone else has
    // already switched the rule, the click still ends in the state that the button's title
    // promised.
    mutationFn: () => setCommissionRuleActive(rule.id, !rule.is_active),
    invalidates,
    errorToast: 'Update failed',
  })
  // Disabled while a change is pending: until the list is read again, a second click would send
  // the same value.
  return (
    <Button
      size="sm"
      title={rule.is_active ? 'Switch off' : 'Switch on'}
      disabled={toggle.isPending}
      onClick={() => toggle.mutate()}
    >
      <StatusBadge tone={rule.is_active ? 'success' : 'neutral'}>{statusOf(rule)}</StatusBadge>
    </Button>
  )
}

/**
 * An empty `tiers` array counts as no tiers, just as in `rateOf`.
 */
const typeOf = (rule: CommissionRule) => (rule.tiers?.length ? 'tiered' : rule.commission_type)

/**
 * Needs the full list, not the rows left by a search. Otherwise a rule hidden by the search would
 * no longer count as coming first, and 'Applies' would change with what is typed.
 */
const columnsOf = (rules: CommissionRule[]): DataListColumn<CommissionRule>[] => [
  {
    key: 'name',
    header: 'Name',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    // The type is repeated under the name for tablets, where its own column is hidden.
    cell: (rule) => (
      <>
        {rule.name}
        <p className={cn(ON_TABLETS, 'font-normal text-ink-soft text-xs')}>{typeOf(rule)}</p>
      </>
    ),
  },
  { key: 'type', header: 'Type', tablet: 'hidden', cell: typeOf },
  { key: 'value', header: 'Value', numeric: true, cell: rateOf },
  { key: 'priority', header: 'Priority', numeric: true, cell: (rule) => rule.priority },
  { key: 'scope', header: 'Scope', cell: scopeOf },
  { key: 'applies', header: 'Applies', cell: (rule) => appliesTo(rule, rules) },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: (rule) => <StatusToggle rule={rule} /> },
]

export default function CommissionRulesPage() {
  const query = useQuery(commissionRulesQuery)
  const list = useListState({ filters: { search: '' } })
  const { search } = list.filters
  // The dialog is mounted only while this is true, so each opening starts with blank fields and a
  // new rule id.
  const [isCreating, setCreating] = useState(false)
  const { confirm, dialog } = useConfirmDialog()
  // Its `pendingInput` is compared with the id of each row, so only the rule being deleted looks
  // busy.
  const remove = useAppMutation({
    mutationFn: deleteCommissionRule,
    invalidates,
    errorToast: 'Delete failed',
  })

  // Nothing is sent until the operator confirms, and a refusal leaves the rule as it was.
  async function askToDelete(id: string) {
    const message = 'Orders from now on are charged by the next rule that fits.'
    if (await confirm({ title: 'Delete rule?', message, confirmLabel: 'Delete', tone: 'danger', undo: null }))
      remove.mutate(id)
  }
  // Ignores case and outer spaces and accepts part of a word: 'per-m' finds the rules scoped to a
  // merchant. A blank search keeps every rule.
  const matches = (rule: CommissionRule) =>
    [rule.name, rule.commission_type, scopeOf(rule), statusOf(rule)].some((text) =>
      text.toLowerCase().includes(search.trim().toLowerCase()),
    )

  // One button for the header and for the empty state, so both open the same dialog.
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={() => setCreating(true)}>
      New rule
    </Button>
  )
  // The preview and the dialogs stand outside `QueryState`, so they do not depend on the list
  // having loaded. Until then the preview gets an empty list and names a fired rule by its id.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Commission Rules"
        description="Set what the marketplace keeps of each sale"
        actions={add}
      />
      <QueryState
        query={query}
        errorTitle="Failed to load rules"
        empty={
          <EmptyState
            icon={<Percent />}
            title="No commission rules yet"
            description="Create one to start charging merchants."
            action={firstStep(add, 'Create your first rule')}
          />
        }
      >
        {(rules) => (
          <>
            {rules.every((rule) => !rule.is_active) && (
              <Notice tone="warning">No rule is active: merchants pay no commission on new orders.</Notice>
            )}
            <ListToolbar
              list={list}
              label="Search rules"
              placeholder="Search rules by name, type, or scope"
            />
            <ResponsiveDataList
              label="Commission rules"
              items={rules.filter(matches)}
              columns={columnsOf(rules)}
              rowKey={(rule) => rule.id}
              primary={(rule) => rule.name}
              trailing={(rule) => <StatusToggle rule={rule} />}
              actionsHeader="Actions"
              actions={({ id }) => (
                <IconButton
                  label="Delete rule"
                  icon={<Trash2 />}
                  busy={remove.pendingInput === id}
                  onClick={() => askToDelete(id)}
                />
              )}
              empty={
                <EmptyState
                  icon={<Percent />}
                  title="No matching rules"
                  description="No commission rules match your search."
                />
              }
            />
          </>
        )}
      </QueryState>
      <CommissionPreview rules={query.data ?? []} />
      {isCreating && <NewRuleDialog onClose={() => setCreating(false)} />}
      {dialog}
    </div>
  )
}
