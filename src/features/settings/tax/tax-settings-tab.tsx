import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { COUNTRY_NAME_OPTIONS } from '@/foundation/locale/countries'
import { roundToCents } from '@/foundation/money/money'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { TaxSettings } from '@/services/settings/tax-settings-service'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { FailedState } from '@/ui/failed-state'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { NumberInput } from '@/ui/number-input'
import { SearchableSelect } from '@/ui/searchable-select'
import { Select } from '@/ui/select'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { SectionHeading } from '../section-heading'
import { SectionSkeleton } from '../section-skeleton'
import { TaxCodeMappingPanel } from './tax-code-mapping-panel'
import { isAvalaraOn } from './tax-codes'
import { useTaxSettings } from './use-tax-settings'

interface SettingsSwitchProps {
  title: string
  hint: string
  /** For screen readers. */
  label: string
  checked: boolean | null
  onChange: (checked: boolean) => void
}

function SettingsSwitch({ title, hint, label, checked, onChange }: SettingsSwitchProps) {
  return (
    <div className="flex items-start justify-between gap-4 text-sm">
      <div className="min-w-0">
        <p className="font-medium text-ink">{title}</p>
        <p className="mt-0.5 text-ink-faint text-xs">{hint}</p>
      </div>
      <ToggleSwitch aria-label={label} checked={checked === true} onCheckedChange={onChange} />
    </div>
  )
}

const SAMPLE = 1000

function ReceiptPreview({ settings }: { settings: TaxSettings }) {
  const { formatPrice } = useCurrency()
  const rate = Number(settings.default_tax_rate) || 0
  // Prices that include tax hold less of it than the rate says.
  const tax = roundToCents((SAMPLE * rate) / (settings.prices_include_tax ? 100 + rate : 100))
  const total = settings.prices_include_tax ? `${formatPrice(SAMPLE)} (tax incl.)` : formatPrice(SAMPLE + tax)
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

function StatusList({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="text-sm">
      <h3 className="mb-2 font-medium text-ink">{title}</h3>
      <ul className="flex flex-col gap-1.5 text-ink-soft">{children}</ul>
    </div>
  )
}

const COMPLIANCE = ['Tax rates configured', 'Calculation method set', 'Display preferences configured']

/** How the store taxes what it sells. */
export function TaxSettingsTab() {
  const { storeId } = useCurrentStore()
  const { currencyCode } = useCurrency()
  const { settings, hasChanges, change, saving, save, reset, ...load } = useTaxSettings()
  const { data: hasTaxCodes } = useStoreQuery(['avalara'], isAvalaraOn, { staleTime: 0 })

  if (load.loading) return <SectionSkeleton cards={4} />
  if (!settings) {
    return (
      <FailedState
        title="Failed to load tax settings"
        error="Please try refreshing the page"
        onRetry={() => void load.reload()}
      />
    )
  }
  const rate = settings.default_tax_rate ?? 0
  const pricing = settings.prices_include_tax ? 'Tax Inclusive' : 'Tax Exclusive'
  const rounding = settings.tax_rounding_method === 'round_per_line' ? 'Per Line' : 'Total'

  return (
    <div className="flex flex-col gap-4">
      <SectionHeading
        title="Tax Configuration"
        description="Configure tax rates and calculation methods"
        actions={
          <>
            <Button disabled={saving} onClick={reset}>
              Reset
            </Button>
            <Button variant="primary" disabled={!hasChanges} busy={saving} onClick={save}>
              <span className="max-sm:hidden">{saving ? 'Saving...' : 'Save Changes'}</span>
              <span className="sm:hidden">{saving ? 'Save...' : 'Save'}</span>
            </Button>
          </>
        }
      />
      {hasChanges && <Notice tone="warning">You have unsaved changes</Notice>}
      <Card title="General Settings" description="Basic tax configuration for your store">
        <div className="grid gap-x-8 gap-y-5 md:grid-cols-2">
          <Field label="Default Country" hint="This will be the default country for tax calculations">
            <SearchableSelect
              options={COUNTRY_NAME_OPTIONS}
              value={settings.default_country}
              onChange={(default_country) => change({ default_country })}
              placeholder="Select a country"
              searchPlaceholder="Search countries…"
              allowClear
            />
          </Field>
          <Field
            label="Default Tax Rate (%)"
            hint="Fallback rate when no specific tax configuration is found"
          >
            <NumberInput
              min={0}
              max={100}
              step={0.01}
              digits={3}
              placeholder="e.g. 20.0"
              value={rate}
              onValueChange={(value) => change({ default_tax_rate: value ?? 0 })}
            />
          </Field>
          <SettingsSwitch
            title="Prices Include Tax"
            hint="Whether displayed prices include tax amounts"
            label="Toggle prices include tax"
            checked={settings.prices_include_tax}
            onChange={(prices_include_tax) => change({ prices_include_tax })}
          />
          <SettingsSwitch
            title="Auto Calculate Tax"
            hint="Automatically calculate tax on transactions"
            label="Toggle auto calculate tax"
            checked={settings.auto_calculate_tax}
            onChange={(auto_calculate_tax) => change({ auto_calculate_tax })}
          />
        </div>
      </Card>
      <Card title="Calculation Settings" description="Configure how taxes are calculated and rounded">
        <div className="grid gap-x-8 gap-y-5 md:grid-cols-2">
          <Field label="Tax Rounding Method" hint="How to handle rounding in tax calculations">
            <Select
              value={settings.tax_rounding_method ?? 'round_total'}
              onValueChange={(tax_rounding_method) => change({ tax_rounding_method })}
              options={[
                { value: 'round_per_line', label: 'Round per line item' },
                { value: 'round_total', label: 'Round total tax amount' },
              ]}
            />
          </Field>
          <div className="flex flex-col gap-5">
            <SettingsSwitch
              title="Display Tax Breakdown"
              hint="Show detailed tax breakdown on receipts"
              label="Toggle display tax breakdown"
              checked={settings.display_tax_breakdown}
              onChange={(display_tax_breakdown) => change({ display_tax_breakdown })}
            />
            <SettingsSwitch
              title="Require Exemption Certificate"
              hint="Require valid certificates for tax exemptions"
              label="Toggle require tax exemption certificate"
              checked={settings.require_tax_exemption_certificate}
              onChange={(require_tax_exemption_certificate) => change({ require_tax_exemption_certificate })}
            />
          </div>
        </div>
      </Card>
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
          regulations. Consult with a tax professional if needed.
        </Notice>
        <div className="mt-4 grid gap-x-8 gap-y-5 md:grid-cols-2">
          <StatusList title="Current Configuration">
            <li>{`• Tax calculations: ${settings.auto_calculate_tax ? 'Automated' : 'Manual'}`}</li>
            <li>{`• Exemption validation: ${settings.require_tax_exemption_certificate ? 'Required' : 'Optional'}`}</li>
            <li>{`• Receipt breakdown: ${settings.display_tax_breakdown ? 'Detailed' : 'Summary'}`}</li>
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
      {hasTaxCodes && storeId && <TaxCodeMappingPanel storeId={storeId} />}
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
    </div>
  )
}
