/*
 * Shows a sale as a receipt: its key facts, the items, any change given and whom to ask for help.
 * SaleSummary builds one money formatter from the sale's own currency and hands it to Items, so
 * that all amounts on the page look alike. The parts hold no state and compute no sums; totals and
 * subtotals are shown as they arrive with the sale.
 */
import { Fragment } from 'react'
import { getCurrencySymbol } from '@/foundation/money/currencies'
import { formatMoney } from '@/foundation/money/money'
import { formatCount } from '@/foundation/text/plural'
import type { PublicSale } from '@/services/sales/sales-service'
import { formatReceiptTime, paymentMethodLabel } from '@/shared/receipts/receipt-rules'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { Table, TableCell, TableHeading } from '@/ui/table'

/**
 * One label with its value, as a dt and dd pair, so it has to stand inside a dl. The value is
 * finished text: callers format amounts and supply their own fallback.
 */
function Fact({ label, value }: { label: string; value: string }) {
  return (
    <div className="min-w-0">
      <dt className="text-ink-faint text-xs">{label}</dt>
      <dd className="mt-0.5 break-words font-medium text-ink tabular-nums">{value}</dd>
    </div>
  )
}

/**
 * A formatter with the currency already bound, so Items needs to know nothing about currencies.
 */
type Money = (amount: number) => string

/**
 * The total is passed in rather than added up from the lines. A free item shows "FREE" in place of
 * its price and subtotal, whatever numbers it carries. On narrow screens the unit price column is
 * hidden, so the price moves under the name, but just when the quantity isn't 1: for 1 × 5.00 it
 * would repeat the subtotal.
 */
function Items({ items, total, money }: { items: PublicSale['items']; total: number; money: Money }) {
  return (
    <Card
      flush
      title="Items Purchased"
      description={`${formatCount(items.length, 'item')} in this transaction`}
    >
      <Table>
        <thead>
          <tr>
            <TableHeading>Item</TableHeading>
            <TableHeading numeric>Quantity</TableHeading>
            <TableHeading numeric className="max-sm:hidden">
              Unit Price
            </TableHeading>
            <TableHeading numeric>Subtotal</TableHeading>
          </tr>
        </thead>
        <tbody>
          {items.map((item, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a sale never change, and have no ids here.
            <tr key={index}>
              <TableCell>
                {item.name || 'Unknown Item'}
                {item.is_free && (
                  <Badge tone="success" className="ml-2 align-middle">
                    FREE ITEM
                  </Badge>
                )}
                {!item.is_free && item.quantity !== 1 && (
                  <p className="text-ink-faint text-xs sm:hidden">{money(item.price)} each</p>
                )}
              </TableCell>
              <TableCell numeric>{item.quantity}</TableCell>
              <TableCell numeric className="max-sm:hidden">
                {item.is_free ? 'FREE' : money(item.price)}
              </TableCell>
              <TableCell numeric className="whitespace-nowrap">
                {item.is_free ? 'FREE' : money(item.subtotal)}
              </TableCell>
            </tr>
          ))}
        </tbody>
        <tfoot className="border-line border-t font-semibold">
          <tr>
            <TableCell>Total:</TableCell>
            <TableCell colSpan={3} numeric>
              {money(total)}
            </TableCell>
          </tr>
        </tfoot>
      </Table>
    </Card>
  )
}

/**
 * Return advice and the transaction ID are shown for each sale; the line with contacts appears if
 * the store has a phone number or an email address.
 */
function Help({ sale: { id, store } }: { sale: PublicSale }) {
  // The links are built before the filter runs, so a store without a phone briefly has
  // "tel:undefined" in this list. The filter looks at the text, and must stay for that reason. A
  // tel link keeps just digits and plus signs: "01 23-45" becomes "tel:012345", while the visitor
  // still reads the number as the store wrote it.
  const contacts = [
    { text: store.phone, link: `tel:${store.phone?.replace(/[^+\d]/g, '')}` },
    { text: store.email, link: `mailto:${store.email}` },
  ].filter(({ text }) => text)
  // With two contacts the second is preceded by " or "; a single one stands alone. The link serves
  // as the key, as it differs between phone and email.
  return (
    <Card title="Need Help?">
      <dl className="grid gap-3 text-sm [&_dd]:text-ink-soft [&_dt]:font-medium">
        <div>
          <dt>For returns or exchanges:</dt>
          <dd>Please bring this receipt and the original items to the store.</dd>
        </div>
        {contacts.length > 0 && (
          <div>
            <dt>Questions about your purchase?</dt>
            <dd>
              Contact us at{' '}
              {contacts.map(({ text, link }, index) => (
                <Fragment key={link}>
                  {index > 0 && ' or '}
                  <a href={link} className="text-brand-700 underline underline-offset-2">
                    {text}
                  </a>
                </Fragment>
              ))}
            </dd>
          </div>
        )}
        <div>
          <dt>Transaction ID:</dt>
          <dd className="break-all font-mono text-xs">{id}</dd>
        </div>
      </dl>
    </Card>
  )
}

/** What a customer finds on the receipt, in the currency of the store that sold it. */
export function SaleSummary({ sale }: { sale: PublicSale }) {
  const { code, symbol } = sale.currency
  // A sale may come without a symbol, or with an empty one; the symbol is then looked up by the
  // currency code.
  const currency = { code, symbol: symbol || getCurrencySymbol(code) }
  // Formats with the currency of the sale, not with a setting of the visitor, who may have no
  // connection to the store.
  const money: Money = (amount) => formatMoney(amount, currency)
  // Change is shown only above zero, so neither null nor an exact payment gets a card. A sale
  // without a time reads "N/A", and a payment method without a label reads "Unknown".
  return (
    <>
      <Card
        title="Transaction Summary"
        description={<span className="break-all">Transaction ID: {sale.id}</span>}
      >
        <dl className="grid grid-cols-2 gap-4 text-sm sm:flex sm:justify-between">
          <Fact
            label="Date & Time"
            value={
              sale.created_at ? formatReceiptTime(sale.created_at, { country: sale.store?.country }) : 'N/A'
            }
          />
          <Fact label="Customer" value={sale.is_walk_in ? 'Walk-in Customer' : 'Customer'} />
          <Fact label="Payment Method" value={paymentMethodLabel(sale.payment_method) || 'Unknown'} />
          <Fact label="Total Amount" value={money(sale.total)} />
        </dl>
      </Card>
      <Items items={sale.items} total={sale.total} money={money} />
      {sale.change !== null && sale.change > 0 && (
        <Card title="Additional Information">
          <dl className="text-sm">
            <Fact label="Change Given" value={money(sale.change)} />
          </dl>
        </Card>
      )}
      <Help sale={sale} />
    </>
  )
}
