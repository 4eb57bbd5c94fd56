/*
 * Shows one ad slot as a list item, with its facts, its rate cards and the buttons that change
 * them. Switching an active slot off goes through the closing question first, while switching it
 * on is sent at once. Deactivating a rate card asks for confirmation as well. Adding and editing a
 * rate card share one dialog, opened by putting a draft or an existing card into state. Both
 * mutations refresh the advertising queries, from which the row is expected to get its new props.
 */
import { Ban, Pencil, Plus } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatAmount } from '@/foundation/money/format-amount'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { AD_PLACEMENT_LABELS, type AdRateCard, type AdSlot } from '@/services/placements/ad-vocabulary'
import { wordsOf } from '@/shared/placements/choices'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { newAdRateCardDraft } from './advertising-rules'
import {
  ADVERTISING_KEYS,
  type AdRateCardDraft,
  deactivateAdRateCard,
  switchAdSlot,
} from './advertising-service'
import { RateCardDialog } from './rate-card-dialog'
import { useSlotClosing } from './use-slot-closing'

/**
 * This and the next two serve twice: as table cells, and as the primary, secondary and trailing
 * parts of the list's mobile form.
 */
const tierOf = (card: AdRateCard) => wordsOf(card.tier)
const modelOf = (card: AdRateCard) => card.pricing_model.toUpperCase()
const rateOf = (card: AdRateCard) => formatAmount(card.unit_rate, card.currency)

/**
 * Tier, model and rate are hidden as columns on mobile because the list already receives them as
 * its primary, secondary and trailing content. Window and floor have no such place, so they stay
 * visible as columns.
 */
const COLUMNS: DataListColumn<AdRateCard>[] = [
  { key: 'tier', header: 'Tier', mobile: 'hidden', cell: tierOf },
  { key: 'model', header: 'Model', mobile: 'hidden', cell: modelOf },
  { key: 'rate', header: 'Unit rate', mobile: 'hidden', numeric: true, cell: rateOf },
  {
    key: 'window',
    header: 'Window (days)',
    numeric: true,
    // A card with a minimum of 1 and a maximum of 90 reads "1–90".
    cell: (card) => `${card.min_window_days}–${card.max_window_days}`,
  },
  {
    key: 'floor',
    header: 'Floor',
    numeric: true,
    // Compares with null and not by truthiness, so a floor of 0 is shown as an amount and a dash
    // means that no floor is set.
    cell: (card) => (card.floor_price === null ? '—' : formatAmount(card.floor_price, card.currency)),
  },
]

/**
 * Shared by the slot switch and the rate card deactivation, so both refresh the same queries and
 * report failure in the same words.
 */
const UPDATE = { invalidates: ADVERTISING_KEYS, errorToast: 'Update failed' }

/**
 * Editing the slot itself is left to the parent through onEdit; the rate card dialog and the two
 * confirmations live in the row.
 */
export function SlotRow({ slot, rates, onEdit }: { slot: AdSlot; rates: AdRateCard[]; onEdit: () => void }) {
  // Null means the dialog is closed. A draft from newAdRateCardDraft opens it for a new card, and
  // a card from the list opens it for editing.
  const [editing, setEditing] = useState<AdRateCardDraft | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  // Each row has its own closing question, and its dialog must be rendered below for the question
  // to appear.
  const slotClosing = useSlotClosing()
  const saveSlot = useAppMutation({ mutationFn: switchAdSlot, ...UPDATE })
  // Sends the opposite of the state this row was rendered with. The button is disabled while a
  // switch or a closing question is pending, so a double click does not send a second change.
  const switchSlot = () => saveSlot.mutate({ id: slot.id, is_active: !slot.is_active })
  // The closing mutation changes nothing on the slot; it answers true or false. Only true leads on
  // to the switch, so a declined question leaves the slot active.
  const askToSwitch = () =>
    slot.is_active
      ? slotClosing.closing.mutate(slot, { onSuccess: (isSure) => isSure && switchSlot() })
      : switchSlot()
  const saveCard = useAppMutation({ mutationFn: deactivateAdRateCard, ...UPDATE })
  const deactivate = async (card: AdRateCard) => {
    const isConfirmed = await confirm({
      title: 'Deactivate rate card?',
      message: 'It will stop being offered to merchants.',
      confirmLabel: 'Deactivate',
      tone: 'danger',
      undo: 'You can add a new one.',
    })
    // A dismissed question sends nothing. Only the card's id is needed, as the row keeps no copy
    // of the card to update.
    if (isConfirmed) saveCard.mutate(card.id)
  }
  const isAuction = slot.contention_strategy === 'auction'
  // Joined with middle dots into one line under the description. Pricing models are listed by
  // their stored codes in capitals, not by the longer names used in the slot dialog.
  const facts = [
    `Capacity ${slot.capacity}`,
    `Scope: ${humanizeSnakeCase(slot.context_scope)}`,
    slot.pricing_models.join(', ').toUpperCase(),
    `Label: “${slot.disclosure_label}”`,
  ]
  return (
    <li className="flex flex-col gap-3 px-5 py-4 text-sm">
      <div className="flex flex-wrap items-start justify-between gap-3">
        <div className="flex min-w-0 flex-col gap-1">
          <div className="flex flex-wrap items-center gap-2">
            <h3 className="font-medium text-ink">{slot.name}</h3>
            <span className="font-mono text-ink-faint text-xs">{slot.slot_key}</span>
            <Badge tone="brand">{AD_PLACEMENT_LABELS[slot.channel]}</Badge>
            <Badge>{slot.placement_kind}</Badge>
            <Badge tone={isAuction ? 'warning' : 'neutral'}>{isAuction ? 'Auction' : 'First-come'}</Badge>
          </div>
          {slot.description && <p className="text-ink-soft">{slot.description}</p>}
          <p className="text-ink-faint text-xs">{facts.join(' · ')}</p>
        </div>
        <div className="flex items-center gap-2">
          <Button
            size="sm"
            disabled={saveSlot.isPending || slotClosing.closing.isPending}
            onClick={askToSwitch}
          >
            <StatusBadge tone={slot.is_active ? 'success' : 'neutral'}>
              {slot.is_active ? 'Active' : 'Inactive'}
            </StatusBadge>
          </Button>
          <Button size="sm" icon={<Plus />} onClick={() => setEditing(newAdRateCardDraft(slot))}>
            Rate card
          </Button>
          <IconButton label="Edit slot" size="sm" icon={<Pencil />} onClick={onEdit} />
        </div>
      </div>
      {rates.length > 0 && (
        <ResponsiveDataList
          label={`Rate cards of ${slot.name}`}
          items={rates}
          columns={COLUMNS}
          rowKey={(card) => card.id}
          primary={tierOf}
          secondary={modelOf}
          trailing={rateOf}
          actionsHeader="Actions"
          actions={(card) => (
            <>
              <IconButton
                label="Edit rate card"
                size="sm"
                icon={<Pencil />}
                onClick={() => setEditing(card)}
              />
              <IconButton
                label="Deactivate rate card"
                size="sm"
                icon={<Ban />}
                onClick={() => deactivate(card)}
              />
            </>
          )}
        />
      )}
      {editing && <RateCardDialog card={editing} slotName={slot.name} onClose={() => setEditing(null)} />}
      {dialog}
      {slotClosing.dialog}
    </li>
  )
}
