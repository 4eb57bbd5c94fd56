/*
 * Lays out the pricing screen: a header, statistics and five tabs, plus the two dialogs that open
 * over them. Rules and choices are loaded here once and handed down, so the statistics, tables and
 * dialogs work from the same data. Tabs and buttons don't open dialogs themselves; they set state
 * on this page, and a dialog is rendered while its state is set. The selection and filters of the
 * lists also live here, since parts outside a tab need them.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { MapPin, Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { ACTIONS } from '@/foundation/backend/database'
import { useStoreId } from '@/foundation/store/use-store'
import { pricingRulesQuery } from '@/services/pricing/pricing-service'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { TabPanel, Tabs } from '@/ui/tabs'
import { CurrencyManager } from './currencies/currency-manager'
import { PricingHowItWorks } from './guidance/pricing-how-it-works'
import { PricingRegionsDialog } from './guidance/pricing-regions-dialog'
import { PriorityLevelsGuide } from './guidance/priority-levels-guide'
import { pricingChoicesQuery } from './pricing-queries'
import { ProductOverridesTab, ProductStats } from './products/product-overrides-tab'
import { useOverridesState } from './products/use-overrides-state'
import { PricingRuleEditor } from './rules/pricing-rule-editor'
import type { EditorSubject } from './rules/rule-form'
import { RuleStats, RulesTab, useRulesList } from './rules/rules-tab'

const TITLE = 'Pricing & Currency'
/**
 * Each value is repeated in a `TabPanel` below and in the `tab ===` tests that pick the header
 * buttons and statistics, so rename them together.
 */
const TABS = [
  { value: 'rules', label: 'Pricing Rules', shortLabel: 'Rules' },
  { value: 'products', label: 'Product Overrides', shortLabel: 'Products' },
  { value: 'currency', label: 'Currency Management', shortLabel: 'Currency' },
  { value: 'priority', label: 'Priority Levels', shortLabel: 'Priority' },
  { value: 'notes', label: 'Configuration Notes', shortLabel: 'Notes' },
] as const

export default function DynamicPricingPage() {
  const storeId = useStoreId()
  const queryClient = useQueryClient()
  // Governs the Create Rule button here. The currency tab is guarded by a permission of its own,
  // so a person may have one right and not the other.
  const mayChange = usePermissions().mayDo('change_pricing_rules')
  const [tab, setTab] = useTabParam(TABS)
  const rulesQuery = useQuery(pricingRulesQuery(storeId))
  const choicesQuery = useQuery(pricingChoicesQuery(storeId))
  const rulesList = useRulesList()
  // Shared by the statistics above the tabs, the products tab and the rule editor, which empties
  // the selection after saving a rule for selected products. Moved into the tab, it would be out
  // of reach of the other two.
  const overrides = useOverridesState()
  // Null keeps the editor closed. An empty object opens it for a new rule, `{ rule }` for an
  // existing one, and a subject with a `selection` for the products picked in the table.
  const [editedSubject, setEditedSubject] = useState<EditorSubject | null>(null)
  const [showsRegions, setShowsRegions] = useState(false)
  // The id of the one open note on the notes tab, or null when all are folded.
  const [topic, setTopic] = useState<string | null>(null)
  // Tiers and currencies may have changed elsewhere, so each dialog reads them again as it opens.
  useQuery({ ...pricingChoicesQuery(storeId), enabled: editedSubject !== null || showsRegions })

  // Joins both queries into the single one that `QueryState` takes. `data` stays undefined until
  // rules and choices are both there, so the children can rely on having both. An error or a
  // running fetch of either counts for the pair.
  const query = {
    data: rulesQuery.data && choicesQuery.data && { rules: rulesQuery.data, choices: choicesQuery.data },
    error: rulesQuery.error ?? choicesQuery.error,
    isFetching: rulesQuery.isFetching || choicesQuery.isFetching,
    // Query keys match by prefix, so this also marks the choices and the product catalogue of the
    // store as stale, and those in use are fetched again at once. Keys of other stores are
    // untouched.
    refetch: () => queryClient.invalidateQueries({ queryKey: [storeId, 'pricing'] }),
  }

  // Is `false` without the permission, which React renders as nothing. The same element goes into
  // the header and to `RulesTab`.
  const createButton = mayChange && (
    <Button variant="primary" icon={<Plus />} onClick={() => setEditedSubject({})}>
      Create Rule
    </Button>
  )

  return (
    <div className="flex flex-col gap-4">
      <QueryState
        query={query}
        loading={<PageSkeleton statCards={4} body="table" />}
        pageTitle={TITLE}
        errorTitle="Failed to load products"
      >
        {({ rules, choices }) => (
          <>
            <PageHeader
              title={TITLE}
              actions={
                <>
                  {tab === 'products' && (
                    <Button icon={<MapPin />} onClick={() => setShowsRegions(true)}>
                      <span>
                        <span className="max-sm:hidden">View </span>Regions
                      </span>
                    </Button>
                  )}
                  <Button icon={<RefreshCw />} busy={query.isFetching} onClick={query.refetch}>
                    Refresh
                  </Button>
                  {tab === 'rules' && createButton}
                </>
              }
            />
            {tab === 'rules' && <RuleStats rules={rules} />}
            {tab === 'products' && <ProductStats rules={rules} choices={choices} state={overrides} />}
            <Tabs label="Pricing" items={TABS} value={tab} onValueChange={setTab}>
              <TabPanel value="rules">
                <RulesTab
                  rules={rules}
                  list={rulesList}
                  createButton={createButton}
                  onEdit={(rule) => setEditedSubject({ rule })}
                />
              </TabPanel>
              <TabPanel value="products">
                <ProductOverridesTab
                  rules={rules}
                  choices={choices}
                  state={overrides}
                  onEdit={setEditedSubject}
                />
              </TabPanel>
              <TabPanel value="currency">
                <ReadOnlyWithout permissions={ACTIONS.change_currencies.permissions}>
                  <CurrencyManager storeId={storeId} />
                </ReadOnlyWithout>
              </TabPanel>
              <TabPanel value="priority">
                <PriorityLevelsGuide />
              </TabPanel>
              <TabPanel value="notes">
                <PricingHowItWorks expanded={topic} setExpanded={setTopic} />
              </TabPanel>
            </Tabs>
            {editedSubject && (
              <PricingRuleEditor
                subject={editedSubject}
                choices={choices}
                // Otherwise the next rule would price these products too.
                onSaved={() => editedSubject.selection && overrides.setSelected(new Set())}
                onClose={() => setEditedSubject(null)}
              />
            )}
            {showsRegions && (
              <PricingRegionsDialog
                choices={choices}
                onClose={() => setShowsRegions(false)}
                onConfigure={() => {
                  // The dialog covers the tabs, so it closes as the currency tab is chosen. React
                  // applies both updates in one render.
                  setShowsRegions(false)
                  setTab('currency')
                }}
              />
            )}
          </>
        )}
      </QueryState>
    </div>
  )
}
