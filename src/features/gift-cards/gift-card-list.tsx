/*
 * Lays out the gift cards it is given as a responsive list, with a type badge, a status switch and
 * a group of buttons per row. It keeps no state: each button and switch calls back into the
 * `actions` object from the page, which also says whether the user may issue cards. Expiry is
 * judged through the shared rules, which look at the date as well as the stored status, so a row
 * can show a card as expired while its record still says otherwise. A deleted card keeps its row,
 * but can only be restored.
 */
import { Mail, Pencil, Printer, Trash2 } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { usesLeft } from '@/services/marketing/gift-card-message'
import { StatusSwitch } from '@/shared/customers/status-switch'
import { RestoreButton } from '@/shared/deleted/recently-deleted'
import { Badge, type Tone } from '@/ui/badge'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import type { ShownGiftCard } from './gift-card-queries'
import { isExpired, shownStatus, TYPE_LABELS } from './gift-card-rules'
import type { GiftCardActions } from './use-gift-card-actions'

/**
 * Keyed by the shown status. One without an entry, such as `inactive`, gets the `neutral` tone
 * where this is read.
 */
const TONES: Record<string, Tone> = { expired: 'danger', active: 'success' }
const DETAIL = 'font-normal text-ink-faint text-xs'

function RowActions({ card, actions }: { card: ShownGiftCard; actions: GiftCardActions }) {
  // Returning here keeps the email, print, edit and delete buttons away from deleted cards.
  // Comparing ids makes only the row being restored look busy.
  if (card.deleted_at) {
    return (
      <RestoreButton
        deletedAt={card.deleted_at}
        busy={actions.restoringId === card.id}
        onRestore={() => actions.restore(card.id)}
      />
    )
  }
  // Any one of the three is enough: a card with 20 left on it still counts as spent once its
  // expiry day has passed. Both zero checks are strict, so a null from either would not block the
  // card.
  const isSpent = card.balance === 0 || usesLeft(card) === 0 || isExpired(card)
  // Reads the stored status alone, unlike `isExpired`. A card past its date but still stored as
  // `active` can therefore be edited, though not emailed or printed.
  const isLocked = card.status === 'expired'
  return (
    <>
      {actions.mayIssue && (
        <IconButton
          size="sm"
          icon={<Mail />}
          disabled={isSpent}
          label={isSpent ? 'Cannot email depleted or expired card' : 'Email Gift Card'}
          onClick={() => actions.email(card)}
        />
      )}
      <IconButton
        size="sm"
        icon={<Printer />}
        disabled={isSpent}
        label={isSpent ? 'Cannot print depleted or expired card' : 'Print Gift Card'}
        onClick={() => actions.print(card)}
      />
      {actions.mayIssue && (
        <>
          <IconButton
            size="sm"
            icon={<Pencil />}
            disabled={isLocked}
            label={isLocked ? 'Cannot edit expired card' : 'Edit Gift Card'}
            onClick={() => actions.edit(card)}
          />
          <IconButton
            size="sm"
            icon={<Trash2 />}
            label="Delete Gift Card"
            onClick={() => actions.remove(card)}
          />
        </>
      )}
    </>
  )
}

export function GiftCardList({
  giftCards,
  actions,
}: {
  giftCards: ShownGiftCard[]
  actions: GiftCardActions
}) {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const type = (card: ShownGiftCard) => <Badge>{TYPE_LABELS[card.type]}</Badge>
  // The switch shows the derived status, so a card stored as `active` with a past date reads
  // `expired` in the danger tone and cannot be switched.
  const status = (card: ShownGiftCard) => (
    <StatusSwitch
      status={shownStatus(card)}
      tone={TONES[shownStatus(card)] ?? 'neutral'}
      of={card.code}
      disabled={!actions.mayIssue || isExpired(card) || card.deleted_at !== null}
      onSwitch={() => actions.switchStatus(card)}
    />
  )
  // What a column hides on mobile comes back through the list's `primary`, `secondary` and
  // `trailing` slots, so a change to the code, recipient, type or status display has to suit both
  // places.
  const columns: DataListColumn<ShownGiftCard>[] = [
    {
      key: 'card',
      header: 'Card Details',
      mobile: 'hidden',
      className: 'font-medium text-ink',
      cell: (card) => (
        <>
          <p>{card.code}</p>
          <p className={DETAIL}>Issued to: {card.issued_to || 'N/A'}</p>
        </>
      ),
    },
    { key: 'type', header: 'Type', mobile: 'hidden', tablet: 'hidden', cell: type },
    { key: 'value', header: 'Value', numeric: true, cell: (card) => formatPrice(card.value) },
    {
      key: 'balance',
      header: 'Balance',
      numeric: true,
      className: 'text-ink',
      // The last use is a moment in time, so it is formatted in the store's time zone. The expiry
      // is a calendar day and gets no zone.
      cell: (card) => (
        <>
          {formatPrice(card.balance)}
          {card.last_used && <p className={DETAIL}>Last used: {formatStoreDate(card.last_used, timeZone)}</p>}
        </>
      ),
    },
    {
      key: 'expiry',
      header: 'Expiry',
      tablet: 'hidden',
      mobileLabel: 'Expiry Date',
      // The wording for a missing date is hidden from the `md` width up, which leaves the cell
      // blank there.
      cell: (card) =>
        card.expiry_date ? formatStoreDate(card.expiry_date) : <span className="md:hidden">No expiry</span>,
    },
    { key: 'status', header: 'Status', mobile: 'hidden', cell: status },
  ]
  return (
    <ResponsiveDataList
      label="Gift cards"
      items={giftCards}
      columns={columns}
      rowKey={({ id }) => id}
      primary={({ code }) => code}
      secondary={(card) => `Issued to: ${card.issued_to || 'N/A'}`}
      trailing={(card) => (
        <span className="flex items-center gap-1.5">
          {type(card)}
          {status(card)}
        </span>
      )}
      actionsHeader="Actions"
      actions={(card) => <RowActions card={card} actions={actions} />}
    />
  )
}
