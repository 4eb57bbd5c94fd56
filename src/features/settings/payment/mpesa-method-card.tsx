/*
 * Draws the M-Pesa card with its two kinds of payment, STK Push and C2B, each under a switch that
 * reveals its fields. The card keeps no form state: edits go up through setForm as a new form and
 * come back down as props. Both kinds edit the same business number, so a change under one shows
 * under the other, with the same error. The connection test is run by the parent, too, which hands
 * in its progress and its result.
 */
import { type ReactNode, useId } from 'react'
import { getMpesaC2bCallbackUrls, type PaymentSettingsForm } from '@/services/settings/payment-settings'
import { ProviderCard } from '@/shared/providers/provider-card'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { NumberInput } from '@/ui/number-input'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { isPhoneNumber } from './payment-form'
import {
  AddressBox,
  AddressToCopy,
  CredentialFields,
  EnvironmentToggle,
  headOf,
  type MethodForm,
  type MethodSwitches,
  TestResult,
} from './provider-fields'

type Mpesa = PaymentSettingsForm['mpesa']

export interface MpesaMethodCardProps extends MethodSwitches, MethodForm {
  /** Null until the settings are saved for the first time. */
  settingsId: string | null
  /**
   * While null, the two callback addresses are left out, but the advice around them stays.
   */
  storeId: string | null
  testing: boolean
  testResult: string | null
  /**
   * Can't be reached before the first save, as its button is disabled while settingsId is null.
   */
  onTest: () => void
}

interface MpesaOptionSwitchProps {
  title: string
  description?: string
  checked: boolean
  onChange: (checked: boolean) => void
  /**
   * Mounted only while checked. Switching off removes the fields from the page, but what was typed
   * stays in the parent's form and is there again when the switch goes back on.
   */
  children?: ReactNode
}

/** One choice of how M-Pesa is taken, with its fields while it is on. */
function MpesaOptionSwitch({ title, description, checked, onChange, children }: MpesaOptionSwitchProps) {
  // Several of these switches are on the page at once, one even inside another, so each needs an
  // id of its own to be labelled by its own title.
  const id = useId()
  return (
    <div className="flex flex-col gap-4 border-line-soft [&:not(:first-child)]:border-t [&:not(:first-child)]:pt-4">
      <div className="flex items-start justify-between gap-4 text-sm">
        <div className="min-w-0">
          <p id={id} className="font-medium text-ink">
            {title}
          </p>
          {description && <p className="mt-0.5 text-pretty text-ink-soft">{description}</p>}
        </div>
        <ToggleSwitch aria-labelledby={id} checked={checked} onCheckedChange={onChange} />
      </div>
      {checked && children}
    </div>
  )
}

/**
 * Whatever isn't taken out by name here is left in switches and goes to ProviderCard. A timeout
 * that is cleared or zero becomes 10 minutes at once, the same default that toPaymentForm and
 * toPaymentRow use.
 */
export function MpesaMethodCard({
  form,
  setForm,
  settingsId,
  storeId,
  testing,
  testResult,
  onTest,
  ...switches
}: MpesaMethodCardProps) {
  const value = form.mpesa
  // Merges into the form of the current render. Fields that belong together must go in one call: a
  // second call in the same event would start from the same old form and lack the first one's
  // changes.
  const onChange = (changes: Partial<Mpesa>) => setForm({ ...form, mpesa: { ...value, ...changes } })
  const addresses = storeId ? getMpesaC2bCallbackUrls(storeId) : null
  // False when there is nothing to say. For example, "0712 345 678" loses its spaces and matches
  // as 0, then 7, then eight digits, so the error appears; "123456" is too short to match. The
  // error only informs, but lacksKeys applies the same check and marks the method as not set up.
  const numberError =
    isPhoneNumber(value.businessNumber) &&
    'This is a phone’s number, and the till can’t see what customers send to a phone: take such sales as cash. M-Pesa here needs the till or paybill number of a business.'
  // Made once because it has two possible places: under STK Push while that is on, otherwise under
  // C2B. The conditions exclude each other, so it is never shown twice.
  const environment = <EnvironmentToggle provider="mpesa" form={form} setForm={setForm} />
  return (
    <ProviderCard {...switches} {...headOf('mpesa')}>
      <MpesaOptionSwitch
        title="STK Push (automated prompt)"
        description="A prompt pops up on the customer's phone. Uses your own Daraja API credentials."
        checked={value.stkEnabled}
        onChange={(stkEnabled) => onChange({ stkEnabled })}
      >
        {environment}
        <div className="grid gap-4 md:grid-cols-2">
          <Field label="Business Shortcode" error={numberError}>
            <Input
              inputMode="numeric"
              value={value.businessNumber}
              placeholder="123456"
              onValueChange={(businessNumber) => onChange({ businessNumber })}
            />
          </Field>
          <CredentialFields provider="mpesa" form={form} setForm={setForm} />
          {form.environment.mpesa === 'production' && (
            <Field
              label={
                <>
                  {'Test Phone Number '}
                  <span className="font-normal text-ink-faint">(optional — for a KES 1 STK push)</span>
                </>
              }
            >
              <Input
                type="tel"
                value={value.testPhoneNumber}
                placeholder="254712345678"
                onValueChange={(testPhoneNumber) => onChange({ testPhoneNumber })}
              />
            </Field>
          )}
        </div>
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <Button
            disabled={!settingsId}
            busy={testing}
            title={settingsId ? undefined : 'Save your settings first before testing'}
            onClick={onTest}
          >
            {testing ? 'Testing...' : 'Test connection'}
          </Button>
          {!settingsId && (
            <p className="text-ink-faint text-xs">Save your settings first, then test the connection.</p>
          )}
        </div>
        <TestResult text={testResult} />
      </MpesaOptionSwitch>
      <MpesaOptionSwitch
        title="C2B — Till / Paybill"
        description="Customers pay your Till/Paybill from their phone. We match the payment to the sale automatically."
        checked={value.c2bEnabled}
        onChange={(c2bEnabled) => onChange({ c2bEnabled })}
      >
        {/* The till warns of test payments by it, so a store without STK Push has to reach it, too. */}
        {!value.stkEnabled && environment}
        <div className="grid gap-4 md:grid-cols-2">
          <Field
            label="Till / Paybill Number"
            hint="Shown to customers at checkout. Each store needs a number of its own."
            error={numberError}
          >
            <Input
              inputMode="numeric"
              value={value.businessNumber}
              placeholder="e.g. 123456"
              onValueChange={(businessNumber) => onChange({ businessNumber })}
            />
          </Field>
          <Field label="Payment timeout (minutes)" hint="How long to wait for the payment before it expires.">
            <NumberInput
              min={1}
              max={60}
              value={value.c2bTimeoutMinutes}
              onValueChange={(minutes) => onChange({ c2bTimeoutMinutes: minutes || 10 })}
            />
          </Field>
        </div>
        <MpesaOptionSwitch
          title="Validate payments (only accept expected amounts)"
          checked={value.c2bValidationEnabled}
          onChange={(c2bValidationEnabled) => onChange({ c2bValidationEnabled })}
        />
        <AddressBox title="Register these URLs in your Safaricom Daraja portal (C2B → Register URLs):">
          {addresses && (
            <>
              <AddressToCopy label="validation" address={addresses.validationUrl} />
              <AddressToCopy label="confirmation" address={addresses.confirmationUrl} />
            </>
          )}
          <p className="text-ink-soft">
            Until then, or if the internet can’t reach these addresses, no payment is reported to the till:
            take such sales as cash, and add a journal entry under Accounting that debits Bank and credits
            Cash with their amounts.
          </p>
        </AddressBox>
      </MpesaOptionSwitch>
      {!value.stkEnabled && !value.c2bEnabled && (
        <p className="text-ink-soft text-sm">Turn on STK Push and/or C2B above to accept M-Pesa.</p>
      )}
    </ProviderCard>
  )
}
