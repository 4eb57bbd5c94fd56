/*
 * Edits the store-wide defaults for how wholesale buyers check out. Stored settings, or the
 * fallbacks where there are none, fill the form; saving sends the edited values and invalidates
 * the wholesale queries. The form is watched while it is being filled in, so the switch and the
 * payment choice show or hide their dependent fields before anything is saved.
 */
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { type B2BSettings, saveWholesaleSettings } from '@/services/wholesale/buyers-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { CheckboxField, NumberField, SelectField, SwitchField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { Card } from '@/ui/card'
import { B2B_PAYMENT_MODES, oneOf, orderCount } from './buyer-options'

/**
 * Covers all five settings, also those hidden at the moment, so their values have to be valid for
 * the form to submit.
 */
const schema = z.object({
  direct_checkout_enabled: z.boolean(),
  default_checkout_policy: oneOf(B2B_PAYMENT_MODES),
  default_upfront_orders_required: orderCount,
  allow_retail_fallback: z.boolean(),
  require_order_signing: z.boolean(),
})

/**
 * Settings may be null, for which the form below has a fallback for each field. Those fallbacks
 * are what the panel then shows: checkout on, payment on terms, three upfront orders, no retail
 * fallback and signing required.
 */
export function WholesaleCheckoutPanel({ settings }: { settings: B2BSettings | null }) {
  const save = useStoreMutation({
    mutationFn: saveWholesaleSettings,
    invalidates: [WHOLESALE_KEY],
    successToast: 'Wholesale checkout settings saved',
    errorToast: failureToast('Could not save the settings'),
  })
  // The fallbacks use ?? and not ||, because false and 0 are real choices here. A stored count of
  // 0 upfront orders stays 0, where || would turn it into 3, and a checkout that was switched off
  // would come back on.
  const form = useZodForm({
    schema,
    values: {
      direct_checkout_enabled: settings?.direct_checkout_enabled ?? true,
      default_checkout_policy: settings?.default_checkout_policy ?? 'terms',
      default_upfront_orders_required: settings?.default_upfront_orders_required ?? 3,
      allow_retail_fallback: settings?.allow_retail_fallback ?? false,
      require_order_signing: settings?.require_order_signing ?? true,
    },
    // The callback refers to form inside form's own initialiser. That works at run time because it
    // runs on submit, when form is already assigned; the written return type keeps TypeScript from
    // needing the type of form in order to infer it. Returning the promise lets the form wait for
    // the save.
    onSubmit: (values): Promise<unknown> => save.mutateAsync(form.edited(values)),
  })
  // Reads the current input, not the saved settings. Switching checkout off hides the other fields
  // straight away, and the count of upfront orders appears when the policy is
  // 'upfront_then_terms'. The same policy value picks the hint under the payment field.
  const { direct_checkout_enabled: isOn, default_checkout_policy: policy } = form.watch()
  return (
    <Card>
      <Form form={form}>
        <SwitchField
          form={form}
          name="direct_checkout_enabled"
          label="Wholesale checkout"
          hint="How buyers pay when they place an order directly (self-serve, without asking for a quote). This is the store-wide default — you can override it for an individual buyer on their account."
        />
        {isOn && (
          <div className="grid gap-4 md:grid-cols-2">
            <div className="flex flex-col gap-4">
              <SelectField
                form={form}
                name="default_checkout_policy"
                label="Default payment"
                options={B2B_PAYMENT_MODES}
                hint={B2B_PAYMENT_MODES.find((mode) => mode.value === policy)?.hint}
              />
              {policy === 'upfront_then_terms' && (
                <NumberField
                  form={form}
                  name="default_upfront_orders_required"
                  label="Orders paid up front before terms"
                  min={0}
                  digits={0}
                />
              )}
            </div>
            <div className="flex flex-col gap-3">
              <CheckboxField
                form={form}
                name="allow_retail_fallback"
                label="Allow retail price fallback"
                hint="If a product has no wholesale price for a buyer, sell it at the retail price instead of rejecting the order. Off by default — a wholesale order only sells at a wholesale price."
              />
              <CheckboxField
                form={form}
                name="require_order_signing"
                label="Require signed order requests"
                hint="Kept for reference: direct orders come from signed-in stores only, and nothing checks a signature."
              />
            </div>
          </div>
        )}
        <SaveBar form={form} label="Save settings" />
      </Form>
    </Card>
  )
}
