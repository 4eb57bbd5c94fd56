import { Mail, Store } from 'lucide-react'
import { COUNTRY_NAME_OPTIONS, currencyForCountryName } from '@/foundation/locale/countries'
import { deriveStoreCode } from '@/foundation/store/store-code'
import { BUSINESS_TYPE_OPTIONS } from '@/shared/options/business-types'
import { CURRENCY_OPTIONS } from '@/shared/options/currency-options'
import { WHOLESALE_VENDOR_TYPE_OPTIONS } from '@/shared/options/vendor-types'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { SearchableSelect } from '@/ui/searchable-select'
import { Select } from '@/ui/select'
import { Spinner } from '@/ui/spinner'
import { Textarea } from '@/ui/textarea'
import type { StepProps } from './details-step'
import { isStoreCode, typedStoreCode } from './registration'
import { StepHeading } from './step-heading'
import { type StoreCodeStatus, useStoreCodeStatus } from './use-store-code-status'

const AVAILABILITY: Record<StoreCodeStatus, React.ReactNode> = {
  idle: null,
  checking: <Spinner />,
  available: <span className="font-medium text-sm text-success-ink">Available</span>,
  unavailable: <span className="font-medium text-danger-ink text-sm">In use</span>,
}

const LARGE_TEXT = 'px-3.5 py-3 text-base'

/** A currency that only followed from the country follows to the next one; one chosen by hand stays. */
function withCountry(country: string, before: { business_country: string; business_currency: string }) {
  const followed =
    !before.business_currency || before.business_currency === currencyForCountryName(before.business_country)
  return {
    business_country: country,
    business_currency: (followed && currencyForCountryName(country)) || before.business_currency,
  }
}

export interface StoreStepProps extends StepProps {
  /** The merchant chose the code; it no longer follows the name. */
  codeTyped: boolean
  onCodeTyped: () => void
  busy: 'sending' | 'creating' | null
  onBack: () => void
}

/** What the store is called, sells and counts in. */
export function StoreStep(props: StoreStepProps) {
  const { form, errors, change, existing, codeTyped, onCodeTyped, busy, onBack, onSubmit } = props
  const status = useStoreCodeStatus(form.store_code)
  const ready = isStoreCode(form.store_code) && status !== 'unavailable' && status !== 'checking'
  return (
    <form noValidate onSubmit={onSubmit} className="flex flex-col gap-5">
      <StepHeading text="Set up your business details">Store Information</StepHeading>
      <Field label="Store Name" required error={errors.store_name}>
        <Input
          size="lg"
          name="store-name"
          autoComplete="organization"
          placeholder="Enter your store name"
          value={form.store_name}
          onValueChange={(name) =>
            change({ store_name: name, ...(name && !codeTyped && { store_code: deriveStoreCode(name) }) })
          }
        />
      </Field>
      <Field
        label="Store Code"
        required
        error={errors.store_code}
        hint="Store code must be 6 characters, letters and numbers only (e.g. KVL001)."
      >
        <Input
          size="lg"
          autoComplete="off"
          autoCapitalize="characters"
          spellCheck={false}
          placeholder="STORE-CODE"
          className={cn(
            'font-mono',
            status === 'available' && 'border-success',
            status === 'unavailable' && 'border-danger',
          )}
          value={form.store_code}
          onValueChange={(text) => {
            onCodeTyped()
            change({ store_code: typedStoreCode(text) })
          }}
          trailing={
            <span role="status" className="font-sans">
              {AVAILABILITY[status]}
            </span>
          }
        />
      </Field>
      <Field label="Business Type" required>
        <Select
          size="lg"
          options={BUSINESS_TYPE_OPTIONS}
          value={form.business_type}
          onValueChange={(business_type) => change({ business_type })}
        />
      </Field>
      <div className="flex flex-col gap-4">
        <Checkbox
          checked={form.sells_wholesale}
          onCheckedChange={(sells_wholesale) => change({ sells_wholesale })}
          label="I sell to other businesses"
          hint="Adds wholesale to your store: per-buyer pricing, quotes, purchase orders and invoicing on terms. You can still sell to shoppers as well. Being listed to buyers who don’t know you yet is a separate step you apply for later."
        />
        {form.sells_wholesale && (
          <Field label="What kind of business?" required className="ml-6.5">
            <Select
              size="lg"
              options={WHOLESALE_VENDOR_TYPE_OPTIONS}
              value={form.vendor_type}
              onValueChange={(vendor_type) => change({ vendor_type })}
            />
          </Field>
        )}
      </div>
      <Field
        label="Country"
        required
        error={errors.business_country}
        hint="Used for your store profile. You set your tax rate later in Settings."
      >
        <SearchableSelect
          size="lg"
          options={COUNTRY_NAME_OPTIONS}
          placeholder="Select your country"
          searchPlaceholder="Search countries…"
          allowClear
          value={form.business_country}
          onChange={(country) => change(withCountry(country, form))}
        />
      </Field>
      <Field
        label="Store currency"
        required
        hint="Your store's default currency — prefilled from your country, change it if you sell in another. You can add more currencies later."
      >
        <SearchableSelect
          size="lg"
          options={CURRENCY_OPTIONS}
          placeholder="Select your store currency"
          searchPlaceholder="Search currencies…"
          value={form.business_currency}
          onChange={(business_currency) => change({ business_currency })}
        />
      </Field>
      <Field label="Business Address (Optional)">
        <Textarea
          rows={2}
          className={LARGE_TEXT}
          autoComplete="street-address"
          placeholder="Enter your business address"
          value={form.business_address}
          onValueChange={(business_address) => change({ business_address })}
        />
      </Field>
      <Field label="Phone Number (Optional)">
        <Input
          type="tel"
          size="lg"
          autoComplete="tel"
          placeholder="Enter your business phone"
          value={form.business_phone}
          onValueChange={(business_phone) => change({ business_phone })}
        />
      </Field>
      <Field label="Description (Optional)">
        <Textarea
          rows={3}
          className={LARGE_TEXT}
          placeholder="Describe your business"
          value={form.business_description}
          onValueChange={(business_description) => change({ business_description })}
        />
      </Field>
      <div className="flex flex-col-reverse gap-3 sm:flex-row">
        <Button size="lg" disabled={busy !== null} onClick={onBack}>
          Back
        </Button>
        <div className="flex-1">
          <AuthButton loading={busy !== null} disabled={!ready} icon={existing ? <Store /> : <Mail />}>
            {busy === 'sending' && 'Sending code...'}
            {busy === 'creating' && 'Creating Store...'}
            {busy === null && (existing ? 'Create Store' : 'Verify Email & Create')}
          </AuthButton>
        </div>
      </div>
    </form>
  )
}
