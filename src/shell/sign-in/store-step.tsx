/*
 * Renders the store part of a registration: name, code, business type, wholesale, country,
 * currency and optional contact details. The form and the knowledge of whether the code was typed
 * belong to the caller; this step only reports typing through `onCodeTyped`. Two fields fill
 * others in: the name proposes the code until the merchant types one, and the country proposes the
 * currency. The code is checked for availability while it is edited, and the result decides the
 * field's border, the text beside it, the message near the end and whether the submit button
 * works.
 */
import { Mail, Store } from 'lucide-react'
import type { ReactNode } from 'react'
import { COUNTRY_NAME_OPTIONS, currencyAfterCountry } from '@/foundation/locale/countries'
import { deriveStoreCode } from '@/foundation/store/store-code'
import {
  CheckboxField,
  ControlField,
  SearchableSelectField,
  SelectField,
  TextareaField,
  TextField,
} from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { BUSINESS_TYPE_OPTIONS } from '@/shared/options/business-types'
import { CURRENCY_OPTIONS } from '@/shared/options/currency-options'
import { WHOLESALE_VENDOR_TYPE_OPTIONS } from '@/shared/options/vendor-types'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { isStoreCode, type StoreDetails, typedStoreCode } from './registration'
import { StepHeading } from './step-heading'
import { type StoreCodeStatus, useStoreCodeStatus } from './use-store-code-status'

/**
 * Keyed by the status type, so a status added there fails to compile until it has something to
 * show here. `idle` shows nothing, but the `role="status"` element around it stays in place, which
 * lets screen readers announce what appears in it later.
 */
const AVAILABILITY: Record<StoreCodeStatus, ReactNode> = {
  idle: null,
  checking: <Spinner />,
  available: <span className="font-medium text-sm text-success-ink">Available</span>,
  unavailable: <span className="font-medium text-danger-ink text-sm">In use</span>,
}

/**
 * The two text areas are given no `size`, unlike the fields that spread `field`, so their larger
 * text and padding come from these classes.
 */
const LARGE_TEXT = 'px-3.5 py-3 text-base'

export interface StoreStepProps {
  form: ZodForm<StoreDetails, StoreDetails>
  /** The merchant typed a code, which no longer follows the name. */
  isCodeTyped: boolean
  /**
   * Runs on each edit of the code field, not just the first, so the caller must be able to take
   * repeated calls.
   */
  onCodeTyped: () => void
  /** A code that was submitted before, and is in use if that created the store. */
  triedCode: string
  /** The account is there already, so no code is mailed. */
  isExisting: boolean
  /**
   * Matters only while the form is submitting for a new account: the button then says 'Creating
   * Store...' instead of 'Sending code...'.
   */
  isCreating: boolean
  /**
   * Its button is disabled while the form is submitting, so nobody leaves the step in the middle
   * of a request.
   */
  onBack: () => void
}

/** What the store is called, sells and counts in. */
export function StoreStep({
  form,
  isCodeTyped,
  onCodeTyped,
  triedCode,
  isExisting,
  isCreating,
  onBack,
}: StoreStepProps) {
  // All fields are watched, because the code check, the wholesale question, the currency hint and
  // the country handler below each need current values.
  const values = form.watch()
  // A code equal to `triedCode` is withheld from the check. If the earlier submit did create the
  // store, the code would be reported as in use by the merchant's own store, and the disabled
  // button would prevent a second try. With `triedCode` KVL001, typing KVL001 passes '' to the
  // hook, while KVL002 is passed on and checked.
  const status = useStoreCodeStatus(values.store_code === triedCode ? '' : values.store_code)
  // The code must be well formed and neither taken nor still being checked. `idle` is accepted as
  // well as `available`, so a code without an answer doesn't hold up the submit. While the check
  // runs the button is disabled too, but the message above it stays away, since neither of its
  // texts would fit yet.
  const isReady = isStoreCode(values.store_code) && status !== 'unavailable' && status !== 'checking'
  // `as const` keeps 'lg' as a literal type; as a plain string it would not fit a `size` property
  // that takes fixed names.
  const field = { form, size: 'lg' } as const
  return (
    <Form form={form} className="gap-5">
      <StepHeading text="Set up your business details">Store Information</StepHeading>
      <TextField
        {...field}
        name="store_name"
        label="Store Name"
        required
        autoComplete="organization"
        placeholder="Enter your store name"
        onValueChange={(name) => {
          // An emptied name leaves the last code standing, and a code the merchant typed is not
          // overwritten by later changes of the name.
          if (!name || isCodeTyped) return
          // The code is set from here and not through its own field, so an error left there by an
          // earlier submit is cleared by hand. Otherwise it would go on describing the code that
          // was just replaced.
          form.setValue('store_code', deriveStoreCode(name))
          form.clearErrors('store_code')
        }}
      />
      <ControlField
        form={form}
        name="store_code"
        label="Store Code"
        required
        hint="Store code must be 6 characters, letters and numbers only (e.g. KVL001)."
      >
        {({ value, onValueChange }) => (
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
            value={value}
            onValueChange={(text) => {
              // The caller is told first that the code is now the merchant's own, which stops the
              // name from replacing it. The text then passes through `typedStoreCode`, so the form
              // holds the result of that and not the raw input.
              onCodeTyped()
              onValueChange(typedStoreCode(text))
            }}
            trailing={
              <span role="status" className="font-sans">
                {AVAILABILITY[status]}
              </span>
            }
          />
        )}
      </ControlField>
      <SelectField
        {...field}
        name="business_type"
        label="Business Type"
        required
        hint="Shoppers see it on your store’s page. It can’t be changed later."
        options={BUSINESS_TYPE_OPTIONS}
      />
      <div className="flex flex-col gap-4">
        <CheckboxField
          form={form}
          name="sells_wholesale"
          label="I sell to other businesses"
          hint="Adds wholesale to your store: per-buyer pricing, quotes, purchase orders and invoicing on terms. You can still sell to shoppers as well. Being listed to buyers who don’t know you yet is a separate step you apply for later."
        />
        {values.sells_wholesale && (
          <SelectField
            {...field}
            name="vendor_type"
            label="What kind of business?"
            required
            options={WHOLESALE_VENDOR_TYPE_OPTIONS}
            className="ml-6.5"
          />
        )}
      </div>
      <SearchableSelectField
        {...field}
        name="business_country"
        label="Country"
        required
        hint="Used for your store profile. You set your tax rate later in Settings."
        options={COUNTRY_NAME_OPTIONS}
        placeholder="Select your country"
        searchPlaceholder="Search countries…"
        allowClear
        onValueChange={(country) => {
          // `values` comes from the last render, so it still holds the country and currency from
          // before this choice. `currencyAfterCountry` needs both to decide on the new currency.
          // Going from Kenya with KES to Uganda, it gets 'Uganda' along with { country: 'Kenya',
          // currency: 'KES' }. Reading the form afresh here could yield the new country on both
          // sides.
          const before = { country: values.business_country, currency: values.business_currency }
          // The currency's own field isn't touched by this, so its error has to be cleared along
          // with the new value.
          form.setValue('business_currency', currencyAfterCountry(country, before))
          form.clearErrors('business_currency')
        }}
      />
      <SearchableSelectField
        {...field}
        name="business_currency"
        label="Store currency"
        required
        hint={`Your store's default currency — prefilled from your country, change it if you sell in another. You can add more currencies later.${
          values.business_currency && values.business_currency !== 'KES'
            ? ' The built-in storefront sells in KES only: shoppers can’t order online from a store in another currency.'
            : ''
        }`}
        options={CURRENCY_OPTIONS}
        placeholder="Select your store currency"
        searchPlaceholder="Search currencies…"
      />
      <TextareaField
        form={form}
        name="business_address"
        label="Business Address (Optional)"
        rows={2}
        inputClassName={LARGE_TEXT}
        autoComplete="street-address"
        placeholder="Enter your business address"
      />
      <TextField
        {...field}
        name="business_phone"
        label="Phone Number (Optional)"
        type="tel"
        autoComplete="tel"
        placeholder="Enter your business phone"
      />
      <TextareaField
        form={form}
        name="business_description"
        label="Description (Optional)"
        rows={3}
        inputClassName={LARGE_TEXT}
        placeholder="Describe your business"
      />
      {!isReady && status !== 'checking' && (
        // The code's own field is far above on a phone.
        <p className="text-ink-soft text-sm">
          {status === 'unavailable'
            ? `The store code ${values.store_code} is already in use. Please choose another.`
            : 'Your store needs a code of 6 letters and numbers.'}
        </p>
      )}
      <div className="flex flex-col-reverse gap-3 sm:flex-row">
        <Button size="lg" disabled={form.isSubmitting} onClick={onBack}>
          Back
        </Button>
        <div className="flex-1">
          <AuthButton
            loading={form.isSubmitting}
            disabled={!isReady}
            icon={isExisting ? <Store /> : <Mail />}
          >
            {form.isSubmitting && (isCreating || isExisting ? 'Creating Store...' : 'Sending code...')}
            {!form.isSubmitting && (isExisting ? 'Create Store' : 'Verify Email & Create')}
          </AuthButton>
        </div>
      </div>
    </Form>
  )
}
