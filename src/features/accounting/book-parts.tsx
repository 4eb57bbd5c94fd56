/*
 * Holds the small pieces that the accounting screens share: badges, amounts, dates, filters,
 * export buttons and a dialog for details. They keep no state of their own; values come in as
 * props and changes go out through callbacks. Currency, time zone and screen width are read from
 * hooks, so a screen doesn't have to pass them on.
 */
import { Download, Eye, FileText } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatStoreDate, formatStoreTime } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Badge, type BadgeProps } from '@/ui/badge'
import { Button, type ButtonProps } from '@/ui/button'
import { DateInput } from '@/ui/date-input'
import { type Detail, DetailList } from '@/ui/detail-list'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { useMediaQuery } from '@/ui/use-media-query'

/**
 * A category that isn't listed finds nothing here, and spreading undefined adds no props, so it
 * shows as a plain badge instead of failing.
 */
const CATEGORY_LOOKS: Record<string, Omit<BadgeProps, 'children'>> = {
  ASSET: { tone: 'success' },
  LIABILITY: { tone: 'danger' },
  EQUITY: { tone: 'brand' },
  REVENUE: { className: 'bg-(--mv-series-4)/10 text-(--mv-series-4)' },
  EXPENSE: { tone: 'warning' },
}

/** Whether lists show as tables rather than as cards. */
export const useIsWide = () => useMediaQuery('(min-width: 768px)')

export function CategoryBadge({ category }: { category: string }) {
  return <Badge {...CATEGORY_LOOKS[category]}>{category}</Badge>
}

export function CategoryHeading({ category, count }: { category: string; count: number }) {
  return (
    <h2 className="flex items-center gap-2 text-ink-soft text-sm">
      <CategoryBadge category={category} /> ({count} accounts)
    </h2>
  )
}

export function CodeChip({ children }: { children: ReactNode }) {
  return <Badge className="font-mono">{children}</Badge>
}

/**
 * Only amounts below 0 take the danger colour; 0 is shown like a positive balance.
 */
export function Balance({ amount }: { amount: number }) {
  const { formatPrice } = useCurrency()
  return (
    <span className={`font-medium tabular-nums ${amount < 0 ? 'text-danger-ink' : 'text-success-ink'}`}>
      {formatPrice(amount)}
    </span>
  )
}

/** A debit or a credit; a dash for the side that isn't used. */
export function SideAmount({ amount }: { amount: number }) {
  const { formatPrice } = useCurrency()
  // Whatever isn't above 0 becomes the dash, a negative amount included.
  return amount > 0 ? formatPrice(amount) : '-'
}

export function TwoLines({ first, second }: { first: ReactNode; second: ReactNode }) {
  return (
    <>
      <div className="text-ink">{first}</div>
      <div className="text-ink-soft text-xs">{second}</div>
    </>
  )
}

/** An entry's day, and when it was posted. */
export function EntryDay({ entry_date, created_at }: { entry_date: string; created_at: string }) {
  // The entry's date is a business day and is formatted without a zone, while the posting is a
  // moment and needs the store's zone to fall on the right day. Both are compared as formatted
  // text, so they must keep the same format. An entry for 3 March that was posted on 3 March shows
  // the time; posted on 5 March, it shows 'Posted' and that date.
  const timeZone = useStoreTimezone()
  const day = formatStoreDate(entry_date)
  const postedOn = formatStoreDate(created_at, timeZone)
  // The time alone would read as that of the business.
  const posted = postedOn === day ? formatStoreTime(created_at, timeZone) : `Posted ${postedOn}`
  return <TwoLines first={day} second={posted} />
}

/** An icon in a table's row, a labelled button on a card. */
export function RowAction({
  label,
  shortLabel,
  icon,
  onClick,
}: {
  label: string
  shortLabel: string
  icon: ReactNode
  onClick: () => void
}) {
  // Shared by both forms of the button, so that they can't drift apart in size or action. The
  // const assertion keeps 'sm' and 'ghost' as literal types, which the buttons' props would not
  // accept as plain strings.
  const props = { size: 'sm', variant: 'ghost', icon, onClick } as const
  return useIsWide() ? <IconButton {...props} label={label} /> : <Button {...props}>{shortLabel}</Button>
}

export function ViewEntryAction({ onClick }: { onClick: () => void }) {
  return <RowAction label="View Entry Details" shortLabel="View Details" icon={<Eye />} onClick={onClick} />
}

export function DateFilter({
  label,
  value,
  onValueChange,
}: {
  label: string
  value: string
  onValueChange: (date: string) => void
}) {
  return (
    <Field label={label} className="max-sm:min-w-0 max-sm:flex-1 max-sm:basis-2/5">
      <DateInput value={value} onValueChange={onValueChange} />
    </Field>
  )
}

interface Period {
  startDate: string
  endDate: string
}

export function PeriodFilter({
  period,
  onChange,
}: {
  period: Period
  /**
   * Gets only the date that changed, so the caller has to merge it into its period. Replacing the
   * period with it would lose the other date.
   */
  onChange: (changes: Partial<Period>) => void
}) {
  return (
    <>
      <DateFilter
        label="Start Date"
        value={period.startDate}
        onValueChange={(startDate) => onChange({ startDate })}
      />
      <DateFilter
        label="End Date"
        value={period.endDate}
        onValueChange={(endDate) => onChange({ endDate })}
      />
    </>
  )
}

export function ExportCsvButton({ children = 'Export CSV', ...rest }: ButtonProps) {
  // The remaining props come after the icon, so a caller can replace it as well as set the handler
  // or a disabled state.
  return (
    <Button icon={<Download />} {...rest}>
      {children}
    </Button>
  )
}

export function DownloadPdfButton({ children = 'Download PDF', ...rest }: ButtonProps) {
  return (
    <Button icon={<FileText />} {...rest}>
      {children}
    </Button>
  )
}

interface DetailsDialogProps {
  title: string
  description: string
  /** Those without a value are left out. */
  details: Detail[]
  onClose: () => void
}

export function DetailsDialog({ details, ...dialog }: DetailsDialogProps) {
  // Values are tested for truth, so null, an empty text and the number 0 all drop their line. An
  // amount that should show even when it is zero has to come as text, such as '0.00'. The footer's
  // button closes through the same callback that the dialog gets.
  return (
    <Dialog {...dialog} footer={<Button onClick={dialog.onClose}>Close</Button>}>
      <DetailList items={details.filter(({ value }) => value)} />
    </Dialog>
  )
}
