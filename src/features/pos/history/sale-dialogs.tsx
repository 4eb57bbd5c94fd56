/*
 * Shows one sale in either of two dialogs: the goods sold, or the marketing applied to it. The
 * goods are fetched when their dialog opens, while all else is read from the listed sale that the
 * caller hands over. Both dialogs end in a list of amounts, drawn by Figures, if the sale has a
 * discount breakdown. Figures also decides which rows are left out, so the dialogs can pass
 * discounts of zero without checking them.
 */
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { saleNumber } from '@/services/sales/sale-number'
import { getSaleItems, type SaleItem } from '@/services/sales/sales-service'
import { Dialog } from '@/ui/dialog'
import { FailedState } from '@/ui/failed-state'
import { Skeleton } from '@/ui/skeleton'
import { Table, TableCell, TableHeading } from '@/ui/table'
import { subtotalBeforeTax, taxOf } from './sale-figures'
import { readSnapshot } from './sale-lines'
import type { ListedSale } from './sales-history-service'

/**
 * There is no open flag: the page mounts a dialog to open it and unmounts it on onClose.
 */
interface SaleDialogProps {
  sale: ListedSale
  onClose: () => void
}

/**
 * A discount's amount is given as a positive number, and Figures puts the minus before it. The
 * label doubles as the React key, so it must be unique within one list.
 */
interface Figure {
  label: string
  amount: number
  /** Taken off. */
  isDiscount?: boolean
  /** A discount that is shown even when it is zero. */
  isAlwaysTold?: boolean
  /**
   * Changes the look alone: nothing is summed up here, so the caller supplies the total.
   */
  isTotal?: boolean
}

/**
 * Discounts of zero or less are dropped unless isAlwaysTold is set; other rows stay at any amount.
 * A tax of 0 is therefore shown, while a promotion discount of 0 is not.
 */
function Figures({ title, figures }: { title: string; figures: Figure[] }) {
  const { formatPrice } = useCurrency()
  return (
    <section className="mt-5 border-line border-t pt-4 text-sm">
      <h3 className="mb-2 font-medium text-ink">{title}</h3>
      <dl className="flex flex-col gap-1.5">
        {figures
          .filter(({ isDiscount, isAlwaysTold, amount }) => !isDiscount || isAlwaysTold || amount > 0)
          .map(({ label, amount, isDiscount, isTotal }) => (
            <div
              key={label}
              className={
                isTotal
                  ? 'mt-1 flex justify-between gap-4 border-line-soft border-t pt-2 font-semibold text-ink'
                  : 'flex justify-between gap-4 text-ink-soft'
              }
            >
              <dt>{label}</dt>
              <dd className={isDiscount ? 'text-success-ink tabular-nums' : 'tabular-nums'}>
                {isDiscount ? `-${formatPrice(amount)}` : formatPrice(amount)}
              </dd>
            </div>
          ))}
      </dl>
    </section>
  )
}

/**
 * Both dialogs share these rows and differ just in the last label. A missing breakdown or sum
 * becomes 0, which makes Figures leave the row out.
 */
function discountFigures({ discount_breakdown: sums }: ListedSale, automationLabel: string): Figure[] {
  return [
    { label: 'Promotion Discounts:', amount: sums?.promotions_total ?? 0, isDiscount: true },
    { label: 'Campaign Discounts:', amount: sums?.campaigns_total ?? 0, isDiscount: true },
    { label: 'Gift Card Discounts:', amount: sums?.gift_cards_total ?? 0, isDiscount: true },
    { label: automationLabel, amount: sums?.automation_total ?? 0, isDiscount: true },
  ]
}

/**
 * The name comes from the snapshot stored with the line. A snapshot that can't be read has a null
 * name and shows as a dash. An empty list of codes reaches this point as undefined, so no blank
 * paragraph is drawn.
 */
function SoldGoods({ line }: { line: SaleItem }) {
  const { name, unitCodes } = readSnapshot(line.items)
  return (
    <>
      {name ?? '-'}
      {unitCodes && <p className="text-ink-soft text-xs">{unitCodes.join(', ')}</p>}
    </>
  )
}

/**
 * The query's states are tested in a fixed order: loading, failed, empty, then the table. As lines
 * defaults to an empty list, testing for emptiness first would report a sale without items while
 * they load or after a failure. The price breakdown stands outside this chain and needs no items,
 * so it shows in each of these states.
 */
export function SaleItemsDialog({ sale, onClose }: SaleDialogProps) {
  const { formatPrice } = useCurrency()
  // The sale's id is part of the key, which keeps the cached lines of different sales apart.
  const { data: lines = [], ...itemsQuery } = useStoreQuery(['sale-items', sale.id], () =>
    getSaleItems(sale.id),
  )
  // Without a breakdown the whole price section is left out. With one, sums missing from it count
  // as 0, and "Total Savings" disappears at zero, unlike in the marketing dialog.
  const sums = sale.discount_breakdown
  return (
    <Dialog title={`Items for Transaction ${saleNumber(sale.id)}`} onClose={onClose}>
      {itemsQuery.isLoading ? (
        <div role="status" aria-label="Loading items..." className="flex flex-col gap-3 py-2">
          <Skeleton />
          <Skeleton />
          <Skeleton className="w-2/3" />
        </div>
      ) : itemsQuery.isError ? (
        <FailedState
          className="py-4"
          onRetry={() => void itemsQuery.refetch()}
          retrying={itemsQuery.isFetching}
        />
      ) : lines.length === 0 ? (
        <p className="py-4 text-ink-soft text-sm">No items found for this transaction.</p>
      ) : (
        <div className="-mx-5">
          <Table aria-label="Items" className="max-sm:text-xs max-sm:[&_:is(td,th)]:px-1.5">
            <thead>
              <tr>
                <TableHeading>Item</TableHeading>
                <TableHeading numeric>Qty</TableHeading>
                <TableHeading numeric>Price</TableHeading>
                <TableHeading numeric>Subtotal</TableHeading>
              </tr>
            </thead>
            <tbody>
              {lines.map((line) => (
                <tr key={line.id}>
                  <TableCell className="wrap-anywhere min-w-28 text-ink">
                    <SoldGoods line={line} />
                  </TableCell>
                  <TableCell numeric>{line.quantity}</TableCell>
                  <TableCell numeric className="whitespace-nowrap">
                    {formatPrice(line.price)}
                  </TableCell>
                  <TableCell numeric className="whitespace-nowrap">
                    {formatPrice(line.subtotal)}
                  </TableCell>
                </tr>
              ))}
            </tbody>
          </Table>
        </div>
      )}
      {sums && (
        <Figures
          title="Price Breakdown"
          figures={[
            { label: 'Items Total:', amount: sums.subtotal ?? 0 },
            { label: 'Subtotal (excl. tax):', amount: subtotalBeforeTax(sale) },
            { label: 'Tax:', amount: taxOf(sale) },
            ...discountFigures(sale, 'Automation Rewards:'),
            { label: 'Total Savings:', amount: sums.total_discounts ?? 0, isDiscount: true },
            { label: 'Final Total:', amount: sale.total, isTotal: true },
          ]}
        />
      )}
    </Dialog>
  )
}

/**
 * An empty list draws nothing, not even its total. The total may also be false, which skips its
 * paragraph. The number in the heading counts the lines, not the money.
 */
function Offers({ title, lines, total }: { title: string; lines: string[]; total: ReactNode }) {
  if (lines.length === 0) return null
  return (
    <section className="mb-4 text-sm">
      <h3 className="font-medium text-ink">{`${title} (${lines.length})`}</h3>
      <ul className="mt-1 text-ink-soft">
        {lines.map((line, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a sale never move.
          <li key={at}>{`• ${line}`}</li>
        ))}
      </ul>
      {total && <p className="mt-1 text-success-ink tabular-nums">{total}</p>}
    </section>
  )
}

/**
 * Needs no query, as the offers and their sums are fields of the listed sale. The lines come from
 * the applied offers and the totals from the breakdown, so a list can appear without a total when
 * its sum is missing or zero.
 */
export function MarketingDialog({ sale, onClose }: SaleDialogProps) {
  const { formatPrice } = useCurrency()
  const sums = sale.discount_breakdown
  // Yields false for a missing or zero sum, and Offers then shows no total. A sum of 5 gives
  // "Discount: -" followed by the formatted price.
  const deduction = (label: string, amount = 0) => amount > 0 && `${label}: -${formatPrice(amount)}`
  // An offer with no name, or an empty one, is told by its kind and id. With id 7, no name and the
  // type "fixed", a promotion reads "Promotion #7 (fixed)"; without a type the brackets go too.
  const describeOffer = (kind: string, { id, name, type }: { id: string; name?: string; type?: string }) =>
    `${name || `${kind} #${id}`}${type ? ` (${type})` : ''}`
  return (
    <Dialog title={`Marketing Breakdown for Transaction ${saleNumber(sale.id)}`} onClose={onClose}>
      <Offers
        title="Applied Promotions"
        lines={sale.applied_promotions.map((promotion) => describeOffer('Promotion', promotion))}
        total={deduction('Discount', sums?.promotions_total)}
      />
      <Offers
        title="Applied Campaigns"
        lines={sale.applied_campaigns.map((campaign) => describeOffer('Campaign', campaign))}
        total={deduction('Discount', sums?.campaigns_total)}
      />
      <Offers
        title="Used Gift Cards"
        lines={sale.used_gift_cards.map(
          ({ id, code, amount_used }) => `${code || `Card #${id}`} - ${formatPrice(amount_used ?? 0)} used`,
        )}
        total={deduction('Total Used', sums?.gift_cards_total)}
      />
      <Offers
        title="Applied Automation Rules"
        lines={sale.applied_automation_rules.map(({ id, name }) => name || `Rule #${id}`)}
        total={deduction('Discount', sums?.automation_total)}
      />
      {sums && (
        <Figures
          title="Financial Summary"
          figures={[
            { label: 'Subtotal:', amount: sums.subtotal ?? 0 },
            { label: 'Tax:', amount: taxOf(sale) },
            ...discountFigures(sale, 'Automation Discounts:'),
            {
              label: 'Total Savings:',
              amount: sums.total_discounts ?? 0,
              isDiscount: true,
              isAlwaysTold: true,
            },
            { label: 'Final Total:', amount: sale.total, isTotal: true },
          ]}
        />
      )}
    </Dialog>
  )
}
