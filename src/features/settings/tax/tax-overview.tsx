/*
 * Previews the tax settings while they are being edited: a sample receipt, status lists and a
 * summary, none of which can change a value. Everything is derived from the form values on each
 * render, so an unsaved edit shows up immediately. The parent's children are placed between the
 * compliance card and the configuration summary.
 */
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { taxedTotals } from '@/services/settings/taxed-totals'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { Notice } from '@/ui/notice'
import type { TaxFormValues } from './tax-settings-schema'

/**
 * Price of the made-up sale, in the store's currency. It is also the subtotal shown, whatever the
 * rate.
 */
const SAMPLE = 1000

function ReceiptPreview({ settings }: { settings: TaxFormValues }) {
  const { formatPrice } = useCurrency()
  // The rate can be null while its field is empty; that and anything else that is not a number
  // count as 0, so the preview never shows NaN.
  const rate = Number(settings.default_tax_rate) || 0
  const isTaxIncluded = Boolean(settings.prices_include_tax)
  // The sum is left to the shared helper, which is told whether the sample price already contains
  // the tax. The result is renamed to amount because total is the formatted text below.
  const { tax, total: amount } = taxedTotals(SAMPLE, rate, isTaxIncluded)
  // The suffix appears only for prices that include tax, to explain why the tax is not added on
  // top.
  const total = `${formatPrice(amount)}${isTaxIncluded ? ' (tax incl.)' : ''}`
  // Builds one label and amount pair. Its amount is text that is already formatted and hides the
  // numeric amount above. With a rate of 8.25 the tax label reads "Tax (8.25%):". Switching the
  // breakdown off removes only that line; the total is computed as before.
  const line = (label: string, amount: string, className = '') => (
    <div className={`flex justify-between gap-4 ${className}`}>
      <dt>{label}</dt>
      <dd className="tabular-nums">{amount}</dd>
    </div>
  )
  return (
    <div>
      <h3 className="mb-2 font-medium text-ink text-sm">Receipt Preview</h3>
      <dl className="flex flex-col gap-1.5 rounded-lg bg-canvas p-4 text-ink-soft text-sm">
        {line('Subtotal:', formatPrice(SAMPLE))}
        {settings.display_tax_breakdown && line(`Tax (${rate}%):`, formatPrice(tax))}
        {line('Total:', total, 'mt-1 border-line border-t pt-2 font-semibold text-ink')}
      </dl>
    </div>
  )
}

/**
 * The children go straight into a ul, so they have to be li elements.
 */
function StatusList({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="text-sm">
      <h3 className="mb-2 font-medium text-ink">{title}</h3>
      <ul className="flex flex-col gap-1.5 text-ink-soft">{children}</ul>
    </div>
  )
}

/**
 * Each text is also the React key of its line, so no two may be the same.
 */
const COMPLIANCE = ['Tax rates configured', 'Calculation method set', 'Display preferences configured']

interface TaxOverviewProps {
  /**
   * Values as the form holds them, before validation, so the rate may be null and the country
   * empty.
   */
  settings: TaxFormValues
  /** Rendered above the summary. */
  children: ReactNode
}

/** Read-only cards that preview the settings as they are being edited. */
export function TaxOverview({ settings, children }: TaxOverviewProps) {
  const { currencyCode } = useCurrency()
  // Only a missing rate becomes 0 here. The summary at the end prints it, while the receipt works
  // out its own.
  const rate = settings.default_tax_rate ?? 0
  // Worked out once, because the configuration status and the summary both show it and have to
  // agree.
  const pricing = settings.prices_include_tax ? 'Tax Inclusive' : 'Tax Exclusive'
  // Only 'round_per_line' reads as "Per Line"; every other value, including the form's default
  // 'round_total', reads as "Total".
  const rounding = settings.tax_rounding_method === 'round_per_line' ? 'Per Line' : 'Total'

  return (
    <>
      <Card title="Display & Receipt Settings" description="Configure how tax information is displayed">
        <div className="grid gap-x-8 gap-y-5 md:grid-cols-2">
          <ReceiptPreview settings={settings} />
          <StatusList title="Configuration Status">
            <li>{`• Country: ${settings.default_country || 'Not set'}`}</li>
            <li>{`• Currency: ${currencyCode}`}</li>
            <li>{`• Pricing: ${pricing}`}</li>
            <li>{`• Rounding: ${rounding}`}</li>
            <li>{`• Auto Calculation: ${settings.auto_calculate_tax ? 'Enabled' : 'Disabled'}`}</li>
          </StatusList>
        </div>
      </Card>
      <Card title="Compliance Settings" description="Configure compliance and reporting requirements">
        <Notice tone="info" title="Important Notice">
          Tax compliance requirements vary by country and region. Ensure your settings comply with local tax
          regulations. Consult with a tax professional if needed. What you have collected and still owe is
          Sales Tax Payable on the balance sheet, under Accounting. Invoices count there on the day on which
          they are paid: where your tax office goes by their date, add those that are still open. If you
          reclaim the tax in your own bills, record that part of each as an expense in a category named “Sales
          Tax Payable”, and enter cost prices without it.
        </Notice>
        <div className="mt-4 grid gap-x-8 gap-y-5 md:grid-cols-2">
          <StatusList title="Current Configuration">
            <li>{`• Tax calculations: ${settings.auto_calculate_tax ? 'Automated' : 'Manual'}`}</li>
            <li>{`• Exemption certificates: ${settings.require_tax_exemption_certificate ? 'Required' : 'Optional'}, not checked`}</li>
            <li>{`• Checkout breakdown: ${settings.display_tax_breakdown ? 'Detailed' : 'Summary'}`}</li>
          </StatusList>
          <StatusList title="Compliance Status">
            {COMPLIANCE.map((line) => (
              <li key={line} className="flex items-center gap-2">
                <Check aria-hidden="true" className="size-4 text-success-ink" />
                {line}
              </li>
            ))}
          </StatusList>
        </div>
      </Card>
      {children}
      <Card title="Configuration Summary">
        <DetailList
          items={[
            { label: 'Default Country:', value: settings.default_country },
            { label: 'Tax Rate:', value: `${rate}%` },
            { label: 'Price Mode:', value: pricing },
            { label: 'Rounding:', value: rounding },
          ]}
        />
      </Card>
    </>
  )
}
