/*
 * Lists a store's pricing rules with search, filters and paging, and lets the user switch, edit or
 * delete them. The caller holds both the rules and the list state: useRulesList sets up the
 * filters and page size, and RulesTab receives the result as its list prop. RulesTab sorts and
 * filters the full set in the browser, cuts out the current page for PricingRulesList, and turns
 * that list's callbacks into mutations. It edits no local copy of a rule; updates and deletions
 * name the pricing rules query as the data to invalidate.
 */
import { Tags } from 'lucide-react'
import type { ReactNode } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { byPriority, type PricingRule, priorityOf } from '@/services/pricing/pricing-rules'
import { PricingService } from '@/services/pricing/pricing-service'
import { AiDraftsBanner } from '@/shared/assistant/ai-drafts-banner'
import { DeletedRecords } from '@/shared/deleted/deleted-records'
import { firstStep } from '@/shared/lists/first-step'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { useListState } from '@/shared/lists/use-list-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { successToast } from '../labels'
import { PricingRulesList } from './pricing-rules-list'
import { DELETED_RULE_EFFECT, useDeleteRule } from './use-delete-rule'

/**
 * The values, not the labels, are compared in RulesTab's filter, where 'all' switches the test
 * off. The same 'all' is the starting value in useRulesList, so the two must stay in step.
 */
const STATUSES = [
  { value: 'all', label: 'All Status' },
  { value: 'active', label: 'Active' },
  { value: 'inactive', label: 'Paused' },
]
/**
 * The values are strings here, and the filter converts them with Number before comparing them with
 * priorityOf.
 */
const PRIORITIES = [
  { value: 'all', label: 'All Priorities' },
  { value: '1', label: 'P1 — Product Override' },
  { value: '2', label: 'P2 — Customer Segment' },
  { value: '3', label: 'P3 — Location' },
  { value: '4', label: 'P4 — Time-Based' },
  { value: '5', label: 'P5 — Global' },
]

/**
 * Call this in the component that renders RulesTab, and pass the result down as list. The filter
 * keys must match the names that ListToolbar is given below.
 */
export const useRulesList = () =>
  useListState({ filters: { search: '', status: 'all', priority: 'all' }, pageSize: 10 })

export function RuleStats({ rules }: { rules: PricingRule[] }) {
  // Paused is derived as the rest, so the first two cards add up to the total: 5 rules with 3
  // active show 3 and 2. The other two cards count within the active rules and can overlap, since
  // a rule on every product may also have a date window.
  const active = rules.filter((rule) => rule.is_active)
  return (
    <StatGrid>
      <StatCard label="Active Rules" value={active.length} detail="Currently affecting prices" />
      <StatCard label="Paused Rules" value={rules.length - active.length} detail="Saved but switched off" />
      <StatCard
        label="Store-Wide"
        value={active.filter((rule) => rule.applies_to === 'all').length}
        detail="Active rules on every product"
      />
      <StatCard
        label="Scheduled"
        value={active.filter((rule) => rule.start_date || rule.end_date).length}
        detail="Active rules with a date window"
      />
    </StatGrid>
  )
}

interface RulesTabProps {
  rules: PricingRule[]
  list: ReturnType<typeof useRulesList>
  createButton: ReactNode
  onEdit: (rule: PricingRule) => void
}

export function RulesTab({ rules, list, createButton, onEdit }: RulesTabProps) {
  // The hook only supplies the dialog element; it has to be rendered, as at the end of the markup,
  // for confirmDelete to have something to show.
  const { confirmDelete, dialog } = useConfirmDialog()
  const remove = useDeleteRule()
  // The toast describes the rule that the update returned, not the row that was clicked. While
  // pendingInput holds a rule's id, onToggleActive ignores further clicks on that rule, so a
  // double click doesn't send two updates; a different rule can still be switched.
  const toggle = useStoreMutation({
    mutationFn: PricingService.updateRule,
    invalidates: [['pricing', 'rules']],
    successToast: (rule) => successToast(`"${rule.name}" is now ${rule.is_active ? 'active' : 'inactive'}`),
    errorToast: 'Failed to update pricing rule',
  })
  // Waits for the user's answer, and deletes only if it is yes. The name serves the question; the
  // id alone goes to the mutation.
  const askToDelete = async ({ id, name }: PricingRule) => {
    if (await confirmDelete(`"${name}"`, { effect: DELETED_RULE_EFFECT })) remove.mutate(id)
  }

  const { search, status, priority } = list.filters
  // A rule must pass the text, status and priority tests together. An empty search is contained in
  // any text, so it filters nothing, and a missing description simply doesn't match. For the
  // status, 'inactive' makes the left side false, which equals Boolean(is_active) for a paused
  // rule, even if the field is null. Paging comes after this step, so the footer counts matches,
  // not all rules.
  const matches = byPriority(rules).filter(
    (rule) =>
      [rule.name, rule.description].some((text) =>
        text?.toLowerCase().includes(search.trim().toLowerCase()),
      ) &&
      (status === 'all' || (status === 'active') === Boolean(rule.is_active)) &&
      (priority === 'all' || Number(priority) === priorityOf(rule)),
  )

  return (
    <div ref={list.topRef} className="flex flex-col gap-3">
      <AiDraftsBanner targetTable="pricing_rules" invalidates={[['pricing', 'rules']]} />
      {rules.length > 0 && (
        <ListToolbar
          list={list}
          label="Search rules"
          filters={[
            { name: 'status', label: 'Status', options: STATUSES },
            { name: 'priority', label: 'Priority', options: PRIORITIES },
          ]}
        />
      )}
      <PricingRulesList
        rules={list.pageOf(matches)}
        empty={
          <ListEmptyState
            list={list}
            label="rules"
            icon={<Tags />}
            title="No Pricing Rules"
            description="A rule changes the online prices of some products by itself, for a time or for some customers."
            action={firstStep(createButton, 'Create your first rule')}
          />
        }
        onEdit={onEdit}
        onDelete={askToDelete}
        // What the button says, whatever somebody else has switched since.
        onToggleActive={({ id, is_active }) =>
          toggle.pendingInput?.id !== id && toggle.mutate({ id, is_active: !is_active })
        }
      />
      <PaginationFooter label="rules" {...list.pagination(matches.length)} />
      <DeletedRecords table="pricing_rules" label="rules" invalidates={[['pricing', 'rules']]} />
      {dialog}
    </div>
  )
}
