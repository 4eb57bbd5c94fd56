/*
 * Puts together the page for returns and refunds: header, figures, four tabs and the dialog in
 * which one return is reviewed. The returns settings are loaded first, and everything else waits
 * for them, since the switch decides whether a return can be recorded and the window fills the
 * configuration form. The address holds which return is open. The list changes it through `open`,
 * and the dialog follows from it.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useNavigate, useSearchParams } from 'react-router'
import { ACTIONS } from '@/foundation/backend/database'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { TabPanel, Tabs } from '@/ui/tabs'
import { CreditFigures, ReturnFigures } from './return-figures'
import { ReturnWindowSetting } from './return-window-setting'
import { ReturnsNotesPanel } from './returns-notes-panel'
import { returnSettingsQuery } from './returns-service'
import { ReturnsTab } from './returns-tab'
import { ReturnReviewDialog } from './review/return-review-dialog'
import { StoreCreditsTable } from './store-credits-table'

/**
 * The values have to match those of the tab panels and of the comparisons below. `as const` keeps
 * them as literal types, so that a mistyped one can be caught by the compiler.
 */
const TABS = [
  { value: 'returns', label: 'Returns' },
  { value: 'credits', label: 'Store credit' },
  { value: 'notes', label: 'Notes' },
  { value: 'settings', label: 'Configuration' },
] as const

export default function ReturnsPage() {
  const settings = useQuery(returnSettingsQuery(useStoreId()))
  const navigate = useNavigate()
  const [tab, setTab] = useTabParam(TABS)
  // In the URL, so that the bell can link to a return.
  const [parameters, setParameters] = useSearchParams()
  // Null when no return is open. The id is also the key of the dialog, so moving straight from one
  // return to another mounts a fresh dialog and carries no state over.
  const openId = parameters.get('return')
  // Opens a return by its id, and closes the dialog when given null. The history entry is
  // replaced, so the Back button leaves the page and does not step through the returns that were
  // looked at.
  const open = (id: string | null) =>
    setParameters(
      (now) => {
        // Changing the current parameters, and not building new ones, keeps whatever else the
        // address holds.
        if (id) now.set('return', id)
        else now.delete('return')
        return now
      },
      { replace: true },
    )

  return (
    <QueryState
      query={settings}
      loading={<PageSkeleton statCards={4} body="table" />}
      pageTitle="Returns & Refunds"
      errorTitle="Failed to load returns data. Please try again."
    >
      {({ isEnabled, windowDays }) => (
        <div className="flex flex-col gap-4">
          <PageHeader
            title="Returns & Refunds"
            description="Review returns from every channel, approve them item by item, and process refunds or store credit."
            actions={
              <span
                title={
                  isEnabled ? 'Record an in-store return' : 'Enable returns automation in Settings first'
                }
              >
                <Button
                  variant="primary"
                  icon={<Plus />}
                  disabled={!isEnabled}
                  onClick={() => navigate('/returns/new')}
                >
                  New in-store return
                </Button>
              </span>
            }
          />
          {tab === 'returns' && <ReturnFigures />}
          {tab === 'credits' && <CreditFigures />}
          <Tabs label="Returns" items={TABS} value={tab} onValueChange={setTab} asksFirst>
            <TabPanel value="returns">
              <ReturnsTab returnsEnabled={isEnabled} onViewDetails={open} />
            </TabPanel>
            <TabPanel value="credits">
              <StoreCreditsTable />
            </TabPanel>
            <TabPanel value="notes">
              <ReturnsNotesPanel returnsEnabled={isEnabled} />
            </TabPanel>
            <TabPanel value="settings">
              <ReadOnlyWithout permissions={ACTIONS.change_return_window.permissions}>
                <ReturnWindowSetting days={windowDays} />
              </ReadOnlyWithout>
            </TabPanel>
          </Tabs>
          {openId && <ReturnReviewDialog key={openId} returnId={openId} onClose={() => open(null)} />}
        </div>
      )}
    </QueryState>
  )
}
