/*
 * Lists campaigns with their budget, results and actions, and opens a dialog with the figures of
 * one. The screen width decides which columns the list gets and how much the budget cell tells.
 * Editing, sending and deleting are left to the caller's callbacks, which also reports through ids
 * which row is busy. Only the campaign being viewed is kept as state here.
 */
import { ChartColumn, Pencil, Send, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import type { Campaign } from '@/services/marketing/campaigns-service'
import { Badge } from '@/ui/badge'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useMediaQuery } from '@/ui/use-media-query'
import { DATE_COLUMNS, DURATION_COLUMN, nameCell, STATUS_COLUMN, statusBadge } from '../offer-columns'
import { sendState } from '../offer-rows'
import { PerformanceDialog } from '../performance-dialog'

interface CampaignCardsProps {
  campaigns: Campaign[]
  /**
   * Without it the rows offer only the performance figures.
   */
  mayChange: boolean
  onEdit: (campaign: Campaign) => void
  onSend: (campaign: Campaign) => void
  onDelete: (campaign: Campaign) => void
  /**
   * The row with this id shows its delete button as busy; undefined means that none is being
   * deleted. sendingId does the same for sending.
   */
  deletingId: string | undefined
  sendingId: string | undefined
}

/**
 * A figure that is null shows as 0.
 */
const count = (value: number | null) => (value ?? 0).toLocaleString()
const target = (campaign: Campaign) => campaign.target_audience && `Target: ${campaign.target_audience}`
/**
 * Missing amounts count as 0. A budget of 100 with 30 spent leaves 70, and with 120 spent it gives
 * -20, as nothing stops at zero.
 */
const remaining = (campaign: Campaign) => (campaign.budget ?? 0) - (campaign.budget_spent ?? 0)

/**
 * Cuts the times to hours and minutes: "09:00:00" and "17:30:00" become "09:00 - 17:30". With days
 * Mon and Tue, " (Mon, Tue)" follows; no days, or withDays being false, leaves the brackets out.
 */
function hours({ start_time, end_time, apply_to_days }: Campaign, withDays: boolean) {
  const days = withDays && apply_to_days?.length ? ` (${apply_to_days.join(', ')})` : ''
  return `⏰ ${start_time?.slice(0, 5) ?? ''} - ${end_time?.slice(0, 5) ?? ''}${days}`
}

export function CampaignCards(props: CampaignCardsProps) {
  const { campaigns, mayChange, onEdit, onSend, onDelete, deletingId, sendingId } = props
  const { formatPrice } = useCurrency()
  // Separates the two layouts: 768 px and wider gets the table's columns, 767 px the shorter set.
  const isTable = useMediaQuery('(min-width: 768px)')
  // Holds the row as it was when clicked, so the open dialog keeps those figures even if the list
  // is loaded again. Null means closed.
  const [viewedCampaign, setViewedCampaign] = useState<Campaign | null>(null)

  const type: DataListColumn<Campaign> = {
    key: 'type',
    header: 'Type',
    tablet: 'hidden',
    cell: (row) => <Badge className="capitalize">{row.type}</Badge>,
  }
  // Shared by both layouts, with the narrow one leaving out the remaining amount and the days.
  const budget: DataListColumn<Campaign> = {
    key: 'budget',
    header: 'Budget',
    numeric: true,
    // No budget leaves the first line blank, unlike a budget of 0, which is shown as a price. The
    // amount spent is shown either way.
    cell: (row) => (
      <div className="text-xs">
        <p className="font-medium text-ink text-sm">{row.budget === null ? '' : formatPrice(row.budget)}</p>
        <p>{`Spent: ${formatPrice(row.budget_spent ?? 0)}`}</p>
        {isTable && <p>{`Remaining: ${formatPrice(remaining(row))}`}</p>}
        {row.has_time_restrictions && <p className="whitespace-normal">{hours(row, isTable)}</p>}
      </div>
    ),
  }
  // The narrow set has no columns for name and status, which the list also gets as `primary` and
  // `trailing`. In exchange, reach and conversions have a column each there, instead of sharing
  // one.
  const columns: DataListColumn<Campaign>[] = isTable
    ? [
        { key: 'name', header: 'Campaign', cell: (row) => nameCell(row.name, target(row)) },
        type,
        DURATION_COLUMN,
        budget,
        {
          key: 'metrics',
          header: 'Metrics',
          tablet: 'hidden',
          numeric: true,
          cell: (row) => (
            <>
              <p>{`Reach: ${count(row.reach)}`}</p>
              <p>{`Conv: ${count(row.conversions)}`}</p>
            </>
          ),
        },
        STATUS_COLUMN,
      ]
    : [
        type,
        budget,
        ...DATE_COLUMNS,
        { key: 'reach', header: 'Reach', cell: (row) => count(row.reach) },
        { key: 'conversions', header: 'Conversions', cell: (row) => count(row.conversions) },
      ]

  const actions = (row: Campaign) => {
    // The hint serves as both label and tooltip, so a campaign that can't be sent says so on the
    // disabled button itself.
    const { isSendable, hint } = sendState(row)
    return (
      <>
        {mayChange && (
          <>
            <IconButton
              size="sm"
              label={isTable ? 'Edit campaign' : 'Edit Campaign'}
              icon={<Pencil />}
              onClick={() => onEdit(row)}
            />
            {/* A disabled button gets no pointer events, so the wrapper carries its tooltip. */}
            <span title={hint} className="inline-flex">
              <IconButton
                size="sm"
                label={hint}
                icon={<Send />}
                disabled={!isSendable}
                busy={sendingId === row.id}
                onClick={() => onSend(row)}
              />
            </span>
            <IconButton
              size="sm"
              label={isTable ? 'Delete campaign' : 'Delete Campaign'}
              icon={<Trash2 />}
              busy={deletingId === row.id}
              onClick={() => onDelete(row)}
            />
          </>
        )}
        <IconButton
          size="sm"
          label={isTable ? 'View performance' : 'View Analytics'}
          icon={<ChartColumn />}
          onClick={() => setViewedCampaign(row)}
        />
      </>
    )
  }

  // The dialog exists only while a campaign is viewed, and closing it clears that state. Its
  // figures treat missing amounts as 0, so a campaign without a budget shows a zero price here but
  // a blank in the list.
  return (
    <>
      <ResponsiveDataList
        label="Campaigns"
        items={campaigns}
        columns={columns}
        rowKey={(row) => row.id}
        primary={(row) => row.name}
        secondary={target}
        trailing={statusBadge}
        actionsHeader="Actions"
        actions={actions}
      />
      {viewedCampaign && (
        <PerformanceDialog
          name={viewedCampaign.name}
          figures={{
            Reach: count(viewedCampaign.reach),
            Conversions: count(viewedCampaign.conversions),
            Revenue: formatPrice(viewedCampaign.revenue ?? 0),
            Budget: formatPrice(viewedCampaign.budget ?? 0),
            Spent: formatPrice(viewedCampaign.budget_spent ?? 0),
            Remaining: formatPrice(remaining(viewedCampaign)),
          }}
          onClose={() => setViewedCampaign(null)}
        />
      )}
    </>
  )
}
