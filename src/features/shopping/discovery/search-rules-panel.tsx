/*
 * Shows a store's search rules as a searchable, paged list and lets the user create, edit and
 * delete them. One query delivers the rules, the product names and the performance figures
 * together; filtering and paging then happen in the browser on that loaded data. A single piece of
 * state decides whether the edit dialog is open and for which rule. Deleting first waits for a
 * confirmation and then runs a mutation that invalidates the `search-rules` query, so the list is
 * read again from the server.
 */
import { useQuery } from '@tanstack/react-query'
import { Pencil, Plus, Search, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { plural } from '@/foundation/text/plural'
import { AiDraftsBanner } from '@/shared/assistant/ai-drafts-banner'
import { DeletedRecords } from '@/shared/deleted/deleted-records'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { SearchRuleDialog } from './search-rule-dialog'
import { formatRuleWindow, SEARCH_RULE_KINDS, SEARCH_RULES_PAGE_SIZE, type SearchRule } from './search-rules'
import { deleteSearchRule, type SearchRulePerformance, searchRulesQuery } from './search-rules-service'

/**
 * The filter in `SearchRulesPanel` compares against these values literally: `all` skips the status
 * check, `active` wants active rules, and the remaining value selects rules that are not active. A
 * further status would need its own case there.
 */
const STATUSES = [
  { value: 'all', label: 'All rules' },
  { value: 'active', label: 'Active' },
  { value: 'paused', label: 'Paused' },
]

/**
 * Takes a share rather than a percentage: 0.456 becomes "46%". Null means there is no figure and
 * gives a dash, which keeps it apart from a real 0%.
 */
const percent = (share: number | null) => (share === null ? '—' : `${Math.round(share * 100)}%`)

/**
 * Picks one of three views. Without matched searches there is only a placeholder; with clicks on
 * the featured products it reports clicks and the carts that followed; with searches but no clicks
 * it compares the cart rate of the matched searches with the baseline.
 */
function SearchRulePerformanceCell({ perf }: { perf?: SearchRulePerformance }) {
  // Covers both a missing performance row and a count of zero, so the code below can rely on at
  // least one matched search.
  if (!perf?.matched_searches) return <span className="text-ink-faint">No searches yet</span>
  const {
    matched_searches,
    featured_clicks,
    featured_carts,
    click_through,
    matched_cart_rate: rate,
    baseline_cart_rate: typical,
  } = perf
  // Only the sign matters, as it picks the colour. A rate of 0.12 against a typical 0.08 leaves a
  // positive lead and the success colour; 0.05 against 0.08 is negative and turns faint. If either
  // rate is null the lead is 0 and neither colour applies, because there is nothing to compare.
  const lead = rate === null || typical === null ? 0 : rate - typical
  return (
    <div className="text-xs">
      <p className="font-medium text-sm">{`${matched_searches.toLocaleString()} ${plural(matched_searches, 'search', 'searches')}`}</p>
      {featured_clicks ? (
        <>
          <p>
            {featured_clicks} clicked this
            {click_through !== null && ` (${percent(click_through)} of searches)`}
          </p>
          {featured_carts ? (
            <p className="text-success-ink">{featured_carts} added to cart after</p>
          ) : (
            <p>none added to cart yet</p>
          )}
        </>
      ) : (
        <p>
          <span className={cn(lead > 0 && 'text-success-ink', lead < 0 && 'text-ink-faint')}>
            {percent(rate)} added to cart
          </span>{' '}
          vs {percent(typical)} typical
        </p>
      )}
    </div>
  )
}

/**
 * Also used in the delete confirmation, so the user sees the rule quoted there just as it is in
 * the list.
 */
const phrase = (rule: SearchRule) => `"${rule.query_pattern}"`
/**
 * Every match type other than `exact` is described as a "contains" match. The paused suffix
 * appears for false and null alike, in line with the `Boolean` conversion in the status filter.
 */
const matching = (rule: SearchRule) =>
  `${rule.match_type === 'exact' ? 'exactly this' : 'any search containing this'}${rule.is_active ? '' : ' · paused'}`

/**
 * An action missing from `SEARCH_RULE_KINDS` does not throw: the lookup yields undefined and the
 * badge is drawn without label or tone.
 */
function kindBadge(rule: SearchRule) {
  const kind = SEARCH_RULE_KINDS.find(({ action }) => action === rule.action)
  return <Badge tone={kind?.tone}>{kind?.label}</Badge>
}

export function SearchRulesPanel() {
  const query = useQuery(searchRulesQuery(useStoreId()))
  const list = useListState({ filters: { search: '', status: 'all' }, pageSize: SEARCH_RULES_PAGE_SIZE })
  // Three states share this value: null keeps the dialog closed, an empty object opens it for a
  // new rule, and an object with `rule` opens it for editing. The wrapper object is needed because
  // a bare undefined rule could not tell "new" from "closed".
  const [editedRule, setEditedRule] = useState<{ rule?: SearchRule } | null>(null)
  // `dialog` has to be rendered in the output below, since it is the element that belongs to
  // `confirmDelete`.
  const { confirmDelete, dialog } = useConfirmDialog()
  // The key given here leaves out the store id that `searchRulesQuery` puts in front of
  // `search-rules`. Likewise `mutate` is called with the rule id alone, although
  // `deleteSearchRule` takes the store id as its first argument.
  const remove = useStoreMutation({
    mutationFn: deleteSearchRule,
    invalidates: [['search-rules']],
    successToast: {
      variant: 'success',
      title: 'Rule deleted',
      description: 'Results are back to their normal order.',
    },
    errorToast: 'Could not delete the rule',
  })
  // Waits for the user's answer before anything is changed; declining ends the function without a
  // request. The mutation reports success or failure through its own toasts, so nothing is awaited
  // after `mutate`.
  const askToDelete = async (rule: SearchRule) => {
    const effect = `Search results for ${phrase(rule)} go back to their normal order.`
    if (await confirmDelete('this rule', { effect })) remove.mutate(rule.id)
  }
  const { search, status } = list.filters

  return (
    <QueryState query={query} errorTitle="Could not load search rules">
      {({ rules, productNames, performance }) => {
        // Rules store product ids only, so names are looked up at render time. An id without an
        // entry in the map still yields a text, which keeps the number of names equal to the
        // number of targets and the "+n more" count right.
        const namesOf = (rule: SearchRule) =>
          rule.target_product_ids.map((id) => productNames.get(id) ?? 'Product no longer available')
        // Lists at most two names and counts the rest: five targets give two names and "+3 more",
        // while exactly two give no suffix.
        const shownTexts = (rule: SearchRule) => {
          const names = namesOf(rule)
          return (
            <>
              {kindBadge(rule)} {names.slice(0, 2).join(', ')}
              {names.length > 2 && ` +${names.length - 2} more`}
            </>
          )
        }
        // A rule must pass both the status and the text check. For `paused` the left side is
        // false, so it equals `Boolean(is_active)` only for rules that are false or null there.
        // Text is compared without regard to case across pattern, note and all target names,
        // including those the cell hides behind "+n more". An empty search matches every rule with
        // a pattern, since every string includes the empty string, and a null note simply counts
        // as no match.
        const matchingRules = rules.filter(
          (rule) =>
            (status === 'all' || (status === 'active') === Boolean(rule.is_active)) &&
            [rule.query_pattern, rule.note, ...namesOf(rule)].some((text) =>
              text?.toLowerCase().includes(search.trim().toLowerCase()),
            ),
        )
        // The drafts banner, the deleted records and both dialogs stand outside the choice between
        // empty state and list, so they remain available when the store has no rules. The empty
        // state depends on `rules`, not `matchingRules`; a filter that finds nothing keeps the
        // toolbar on screen so it can be changed.
        return (
          <div ref={list.topRef} className="flex flex-col gap-3">
            <AiDraftsBanner targetTable="search_rules" invalidates={[['search-rules']]} />
            <div className="flex items-start justify-between gap-3 max-sm:flex-col">
              <div>
                <h2 className="font-semibold">Search Rules</h2>
                <p className="text-ink-soft text-sm">
                  Decide what search shows first. Rules reorder the products a search already found — they
                  never add a product the shopper's words did not match. The built-in storefront's search
                  doesn't use them.
                </p>
              </div>
              {rules.length > 0 && (
                <Button variant="primary" icon={<Plus />} onClick={() => setEditedRule({})}>
                  New rule
                </Button>
              )}
            </div>
            {rules.length === 0 ? (
              <EmptyState
                icon={<Search />}
                title="No search rules yet"
                description="Search ranks products from what your catalogue and shoppers do. A rule is where you add what only you know — a supplier deal ending this week, a season starting, a line you are clearing."
                action={
                  <Button variant="primary" onClick={() => setEditedRule({})}>
                    Create your first rule
                  </Button>
                }
              />
            ) : (
              <>
                <ListToolbar
                  list={list}
                  label="Search rules"
                  placeholder="Search rules by query, product or note"
                  filters={[{ name: 'status', label: 'Status', options: STATUSES }]}
                />
                <p className="text-ink-soft text-sm">{`Showing ${matchingRules.length} of ${rules.length} rules`}</p>
                <ResponsiveDataList<SearchRule>
                  label="Search rules"
                  items={list.pageOf(matchingRules)}
                  rowKey={(rule) => rule.id}
                  primary={phrase}
                  secondary={matching}
                  trailing={kindBadge}
                  empty={<EmptyState title="No rules match what you searched for." />}
                  columns={[
                    {
                      key: 'phrase',
                      header: 'When someone searches',
                      mobile: 'hidden',
                      // Repeats what `primary` and `secondary` supply, which is why this column is
                      // marked hidden on mobile.
                      cell: (rule) => (
                        <>
                          <p className="font-medium">{phrase(rule)}</p>
                          <p className="text-ink-faint text-xs">{matching(rule)}</p>
                        </>
                      ),
                    },
                    { key: 'show', header: 'Show', mobileLabel: 'Products', cell: shownTexts },
                    { key: 'runs', header: 'Runs', cell: formatRuleWindow },
                    {
                      key: 'doing',
                      header: 'How it is doing',
                      // Performance rows are joined to rules by id. A rule without a row passes
                      // undefined, which the cell shows as "No searches yet".
                      cell: (rule) => (
                        <SearchRulePerformanceCell
                          perf={performance.find((one) => one.rule_id === rule.id)}
                        />
                      ),
                    },
                  ]}
                  actionsHeader="Actions"
                  actions={(rule) => (
                    <>
                      <IconButton
                        size="sm"
                        label="Edit rule"
                        icon={<Pencil />}
                        onClick={() => setEditedRule({ rule })}
                      />
                      <IconButton
                        size="sm"
                        label="Delete rule"
                        icon={<Trash2 />}
                        onClick={() => askToDelete(rule)}
                      />
                    </>
                  )}
                />
                <PaginationFooter label="rules" {...list.pagination(matchingRules.length)} />
              </>
            )}
            <DeletedRecords table="search_rules" label="rules" invalidates={[['search-rules']]} />
            {editedRule && (
              <SearchRuleDialog
                rule={editedRule.rule}
                productNames={productNames}
                onClose={() => setEditedRule(null)}
              />
            )}
            {dialog}
          </div>
        )
      }}
    </QueryState>
  )
}
