/*
 * Puts together the marketing page: key figures on top, then tabs for campaigns, promotions and
 * guidance. The page loads the figures and both lists itself and passes each list with its own
 * filter state to an `OffersTab`, which hands back the rows to draw. The two action hooks supply
 * the create functions, the row actions and the dialogs. One permission, `change_campaigns`,
 * decides for campaigns and promotions alike whether the page offers changes.
 */
import { useQuery } from '@tanstack/react-query'
import { BookOpen, Megaphone, Plus, TicketPercent } from 'lucide-react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import {
  CAMPAIGN_ASSISTANT_PROMPTS,
  PROMOTION_ASSISTANT_PROMPTS,
} from '@/services/marketing/campaign-prompts'
import { AiDraftsBanner } from '@/shared/assistant/ai-drafts-banner'
import { DeletedRecords } from '@/shared/deleted/deleted-records'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { ReadOnlyNotice } from '@/shared/rights/read-only'
import { Button } from '@/ui/button'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { TabPanel, Tabs } from '@/ui/tabs'
import { CampaignCards } from './campaigns/campaign-cards'
import { CAMPAIGN_TYPES } from './campaigns/campaign-form'
import { useCampaignActions } from './campaigns/use-campaign-actions'
import { MarketingGuidancePanel } from './guidance/marketing-guidance-panel'
import { campaignsQuery, MARKETING_KEYS, marketingFiguresQuery, promotionsQuery } from './marketing-service'
import { type OfferFilters, OffersTab } from './offers-tab'
import { PROMOTION_TYPES } from './promotions/promotion-form'
import { PromotionList } from './promotions/promotion-list'
import { usePromotionActions } from './promotions/use-promotion-actions'

/**
 * The values are used three times: for the tab in use, for the panels and as keys of `add` in the
 * page. A new tab needs an entry in each.
 */
const TABS = [
  { value: 'campaigns', label: 'Campaigns', icon: <Megaphone aria-hidden="true" /> },
  { value: 'promotions', label: 'Promotions', icon: <TicketPercent aria-hidden="true" /> },
  {
    value: 'guidance',
    label: 'Configuration Notes',
    shortLabel: 'Notes',
    icon: <BookOpen aria-hidden="true" />,
  },
] as const

/**
 * Starting point for both lists. The type 'all' stands for no filter by type, and the object sits
 * outside the component so that it stays the same between renders.
 */
const LIST = { filters: { search: '', type: 'all' }, pageSize: 10 }

export default function MarketingPage() {
  const storeId = useStoreId()
  const { formatPrice } = useCurrency()
  // Without this right the add buttons and the deleted records disappear and a read-only notice is
  // shown. The cards and the promotion list receive it too, along with their row actions.
  const mayChange = usePermissions().mayDo('change_campaigns')
  const [tab, setTab] = useTabParam(TABS)
  const figures = useQuery(marketingFiguresQuery(storeId))
  // Both lists are requested whichever tab is open, so changing tabs does not have to start a
  // request.
  const campaigns = useQuery(campaignsQuery(storeId))
  const promotions = useQuery(promotionsQuery(storeId))
  // Each tab has its own search, type and page. Both states live here rather than in the tabs
  // because each `OffersTab` is also given the other one's state as `otherList`.
  const campaignList = useListState<OfferFilters>(LIST)
  const promotionList = useListState<OfferFilters>(LIST)
  // Both hooks are called here, above the tabs, so an open dialog or a running save does not
  // depend on the tab that started it.
  const campaignActions = useCampaignActions()
  const promotionActions = usePromotionActions()

  // This return has to stay below the hooks, since React needs the same hooks in the same order on
  // each render. `isFetched` also turns true after a failed request, so an error leaves the
  // skeleton and reaches the `QueryState` below, while the lists can still be used.
  if (!figures.isFetched) return <PageSkeleton statCards={4} body="table" />

  // Gives `false` instead of a button when the user may not change campaigns. React draws nothing
  // for it, and `firstStep` gets the same value for the empty list. On small screens the word
  // "New" is hidden from view but still read out.
  const addButton = (noun: string, create: () => void) =>
    mayChange && (
      <Button variant="primary" icon={<Plus />} onClick={create}>
        <span>
          <span className="max-sm:sr-only">New</span> {noun}
        </span>
      </Button>
    )
  // Looked up by the current tab for the page header, and used again as the first step in each
  // empty list. Guidance has nothing to create, hence null.
  const add = {
    campaigns: addButton('Campaign', campaignActions.create),
    promotions: addButton('Promotion', promotionActions.create),
    guidance: null,
  }

  // The type filter for campaigns leaves out 'holiday', although the form still offers it; such
  // campaigns are found under 'all'. The dialogs are placed after the tabs, once for each hook, so
  // they remain mounted when the tab changes.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader title="Marketing & Promotions" className="min-h-9" actions={add[tab]} />
      <QueryState isExtra query={figures} errorTitle="Failed to load the marketing figures">
        {({ active_campaigns, active_promotions, revenue, reach }) => (
          <StatGrid>
            <StatCard label="Active Campaigns" value={active_campaigns} />
            <StatCard label="Active Promotions" value={active_promotions} />
            <StatCard label="Campaign Revenue" value={formatPrice(revenue)} />
            <StatCard
              label="Customer Reach"
              value={reach.toLocaleString()}
              detail="Times the till offered a campaign, sold or not"
            />
          </StatGrid>
        )}
      </QueryState>
      {!mayChange && <ReadOnlyNotice of="campaigns and promotions" />}
      <Tabs label="Marketing" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="campaigns" className="flex flex-col gap-3">
          <OffersTab
            label="campaigns"
            purpose="A campaign gives a discount from a budget for a set time."
            action={firstStep(add.campaigns, 'Start your first campaign')}
            query={campaigns}
            list={campaignList}
            otherList={promotionList}
            types={CAMPAIGN_TYPES.filter(({ value }) => value !== 'holiday')}
            prompts={CAMPAIGN_ASSISTANT_PROMPTS}
          >
            {(page) => (
              <CampaignCards campaigns={page} mayChange={mayChange} {...campaignActions.rowActions} />
            )}
          </OffersTab>
          {mayChange && <DeletedRecords table="campaigns" label="campaigns" invalidates={MARKETING_KEYS} />}
        </TabPanel>
        <TabPanel value="promotions" className="flex flex-col gap-3">
          <AiDraftsBanner targetTable="promotions" invalidates={MARKETING_KEYS} />
          <OffersTab
            label="promotions"
            purpose="A promotion is an offer that customers get at the till."
            action={firstStep(add.promotions, 'Create your first promotion')}
            query={promotions}
            list={promotionList}
            otherList={campaignList}
            types={PROMOTION_TYPES}
            prompts={PROMOTION_ASSISTANT_PROMPTS}
          >
            {(page) => (
              <PromotionList promotions={page} mayChange={mayChange} {...promotionActions.rowActions} />
            )}
          </OffersTab>
          {mayChange && <DeletedRecords table="promotions" label="promotions" invalidates={MARKETING_KEYS} />}
        </TabPanel>
        <TabPanel value="guidance">
          <MarketingGuidancePanel />
        </TabPanel>
      </Tabs>
      {campaignActions.dialogs}
      {promotionActions.dialogs}
    </div>
  )
}
