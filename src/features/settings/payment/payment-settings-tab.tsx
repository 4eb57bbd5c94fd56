/*
 * Lays out the payment settings: a card for each method offered in the store's country and
 * currency, then the general settings and the save bar. The form, its loading, saving and
 * connection tests come from usePaymentSettingsForm; this component hands parts of them to the
 * cards, whose edits return through setForm. The rules on missing keys and linked switches come
 * from payment-form, so that the cards needn't know them.
 */
import { Fragment, type ReactNode } from 'react'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { isPaymentProviderAvailable } from '@/services/checkout/payment-regions'
import {
  isLinkMethod,
  type LinkMethod,
  PAYMENT_METHOD_IDS,
  PAYMENT_METHODS,
  type PaymentMethod,
} from '@/services/payments/payment-methods'
import { AgencyAppsPanel } from '@/shared/agency-apps/agency-apps-panel'
import { SaveBar } from '@/shared/forms/save-bar'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { Card } from '@/ui/card'
import { Checkbox } from '@/ui/checkbox'
import { FailedState } from '@/ui/failed-state'
import { Field } from '@/ui/field'
import { MoneyInput } from '@/ui/money-input'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { SectionHeading } from '../section-heading'
import { SectionSkeleton } from '../section-skeleton'
import { CashMethodCard } from './cash-method-card'
import { MpesaMethodCard } from './mpesa-method-card'
import { LIMIT_DIGITS, lacksKeys, switchMethod } from './payment-form'
import { PaystackMethodCard } from './paystack-method-card'
import { ProviderMethodCard } from './provider-method-card'
import { StripeMethodCard } from './stripe-method-card'
import { usePaymentSettingsForm } from './use-payment-settings-form'

const EDITORS = [PERMISSIONS.MANAGE_SETTINGS, 'manage_payment_providers']

/** The international ones first, then the rest as the till has them. */
const METHODS = [...new Set<PaymentMethod>(['cash', 'stripe', 'paypal', ...PAYMENT_METHOD_IDS])]

/** The result of a save is shown at the top of the page, far from its button. */
const scrollIntoView = (outcome: HTMLElement | null) => outcome?.scrollIntoView({ block: 'center' })

/** How customers pay, online and at the till. */
export function PaymentSettingsTab() {
  // Has to stay above the early returns, since React needs the same hooks in the same order on
  // each render.
  const settings = usePaymentSettingsForm()
  const { form, setForm, storeId, storeCountry, storeCurrency } = settings

  if (settings.storeLoading || settings.loading) return <SectionSkeleton cards={4} />
  // Without loaded settings there is neither a form nor a save bar, so defaults can't be saved
  // over settings that were never read.
  if (settings.loadError) {
    return (
      <FailedState
        title="Failed to load settings"
        error={settings.loadError}
        onRetry={() => void settings.reload()}
      />
    )
  }

  // Goes by country and currency, not by the switches: a method that is switched on but not
  // offered here has no card.
  const isOffered = (method: PaymentMethod) => isPaymentProviderAvailable(method, storeCountry, storeCurrency)
  // The first warning that applies wins, from the most basic one on. A method with a required key
  // left empty says "Needs keys" even if its switch is unsaved as well; "Not saved" appears only
  // once the keys raise no objection, and undefined means no warning at all.
  const switches = (method: PaymentMethod) => ({
    enabled: form.enabled[method],
    inStore: form.inStore[method],
    warning: lacksKeys(form, method)
      ? 'Needs keys'
      : settings.hasTestKeys(method)
        ? 'Needs live keys'
        : settings.isSwitchSaved(method)
          ? undefined
          : 'Not saved',
    // Goes through switchMethod because setting enabled alone would leave the till behind: from
    // both off, switching on gives enabled true and inStore true.
    onToggle: (isOn: boolean) => setForm(switchMethod(form, method, 'enabled', isOn)),
    // Has no effect when it turns the till off for a method that is on online: inStore comes out
    // as false || true.
    onToggleInStore: (isOn: boolean) => setForm(switchMethod(form, method, 'inStore', isOn)),
  })
  // For cards that edit more than their switches. The cash card gets the bare switches instead,
  // and the M-Pesa card has no use for the store's currency.
  const settingsOf = (method: PaymentMethod) => ({ ...switches(method), form, setForm, storeCurrency })

  /** Most providers' cards follow from their description; these have more to them. */
  const cards: Record<Exclude<PaymentMethod, LinkMethod>, ReactNode> &
    Partial<Record<LinkMethod, ReactNode>> = {
    cash: <CashMethodCard {...switches('cash')} />,
    stripe: (
      <StripeMethodCard
        {...settingsOf('stripe')}
        testing={settings.testing.stripe}
        testResult={settings.testResults.stripe}
        testType={settings.stripeTestType}
        setTestType={settings.setStripeTestType}
        checkoutUrl={settings.stripeTestCheckoutUrl}
        onTest={() => settings.testConfiguration('stripe')}
        onResetTest={settings.resetStripeTest}
      />
    ),
    paystack: (
      <PaystackMethodCard
        {...settingsOf('paystack')}
        testing={settings.testing.paystack}
        testResult={settings.testResults.paystack}
        onTest={() => settings.testConfiguration('paystack')}
      />
    ),
    mpesa: (
      <MpesaMethodCard
        {...switches('mpesa')}
        form={form}
        setForm={setForm}
        settingsId={settings.settingsId}
        storeId={storeId}
        testing={settings.testing.mpesa}
        testResult={settings.testResults.mpesa}
        onTest={() => settings.testConfiguration('mpesa')}
      />
    ),
  }

  // The whole page sits inside the permission check, the save bar included. For each offered
  // method an entry in cards comes first, and a link method without one gets the general
  // ProviderMethodCard. The type of cards demands an entry for every method that isn't a link
  // method, so a new one can't end up without a card unnoticed.
  return (
    <ReadOnlyWithout permissions={EDITORS}>
      <SectionHeading
        title="Payment Methods"
        description="Enable and configure how customers pay. Everything is off until you turn it on. The built-in storefront doesn’t use these: it takes cards and M-Pesa through the platform’s own account, whose owner passes your money on."
      />
      {(settings.error || settings.success) && (
        <div ref={scrollIntoView} className="flex flex-col gap-4">
          {settings.error && <Notice tone="danger">{settings.error}</Notice>}
          {settings.success && <Notice tone="success">Payment settings saved.</Notice>}
        </div>
      )}
      {METHODS.filter(isOffered).map((method) => (
        <Fragment key={method}>
          {cards[method] ??
            (isLinkMethod(method) && <ProviderMethodCard {...settingsOf(method)} method={method} />)}
        </Fragment>
      ))}
      <AgencyAppsPanel provides="PaymentProvider" />
      <Card
        title="General Settings"
        description="The amounts and the reconciliation setting are kept for reference: no checkout applies them."
      >
        <div className="grid gap-4 md:grid-cols-3">
          <Field label="Default Payment Method">
            <Select
              value={form.defaultPaymentMethod}
              options={METHODS.filter(
                (method) => isOffered(method) || method === form.defaultPaymentMethod,
              ).map((method) => ({ value: method, label: PAYMENT_METHODS[method].label }))}
              onValueChange={(chosen) => {
                // Finding the choice in METHODS gives it the type PaymentMethod, and a value that
                // isn't there leaves the form alone. The options also keep the current default
                // when it is no longer offered, so that the field can still show it.
                const method = METHODS.find((one) => one === chosen)
                if (method) setForm({ ...form, defaultPaymentMethod: method })
              }}
            />
          </Field>
          <Field label="Minimum Amount">
            <MoneyInput
              digits={LIMIT_DIGITS}
              value={form.minimumAmount}
              placeholder="0"
              onValueChange={(minimumAmount) => setForm({ ...form, minimumAmount })}
            />
          </Field>
          <Field label="Maximum Amount">
            <MoneyInput
              digits={LIMIT_DIGITS}
              value={form.maximumAmount}
              placeholder="No limit"
              onValueChange={(maximumAmount) => setForm({ ...form, maximumAmount })}
            />
          </Field>
        </div>
        <Checkbox
          className="mt-4"
          label="Enable automatic payment reconciliation"
          checked={form.autoReconciliation}
          onCheckedChange={(autoReconciliation) => setForm({ ...form, autoReconciliation })}
        />
      </Card>
      <SaveBar form={settings} onSave={settings.save} />
      {settings.confirmDialog}
    </ReadOnlyWithout>
  )
}
