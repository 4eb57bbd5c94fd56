/*
 * Shows the form with which an invited merchant opens a store under an agency. The token from the
 * link travels with the form values to the accept action, and the store_id that comes back is
 * added to the address the merchant goes on to. Whether the typed email belongs to the signed-in
 * account is worked out anew on each render; it decides if a password is needed, if its field is
 * shown and how the closing step reads. InvitationCard picks the state around the form from the
 * result and the error passed to it.
 */
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { COUNTRY_NAME_OPTIONS, currencyAfterCountry } from '@/foundation/locale/countries'
import { callAgencyManage } from '@/services/agencies/agency-service'
import { SearchableSelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { CURRENCY_OPTIONS } from '@/shared/options/currency-options'
import { YourNameField } from '@/shared/sign-in/account-fields'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { InvitationCard, InvitedPasswordField, useInvitation, useOwnAccount } from './invitation-card'

const MISSING = 'Please fill in every field.'

/**
 * Built inside the component because both conditions lie outside the form. An empty password
 * passes only while the typed email is the signed-in account's; otherwise the message lands on the
 * password field. In a marketplace the currency may stay '', as its field is not rendered and a
 * required one would block the form with an error nobody sees.
 */
const schema = (isSignedIn: (email: string) => boolean, isMarketplace: boolean) =>
  z
    .object({
      name: z.string(),
      email: requiredText(MISSING),
      password: z.string(),
      store_name: requiredText(MISSING),
      country: requiredText(MISSING),
      currency: isMarketplace ? z.string() : requiredText(MISSING),
    })
    .refine(({ email, password }) => password || isSignedIn(email), { path: ['password'], message: MISSING })

export default function AcceptClientInvitePage() {
  const { token, brandName } = useInvitation()
  const { user } = useAuth()
  const ownAccount = useOwnAccount()
  const isSignedIn = (email: string) => email.trim().toLowerCase() === ownAccount
  const { flags } = useDeploymentConfig()
  // Only a strict true counts; with a missing flag the merchant has to choose a currency.
  const isMarketplace = flags['storefront.marketplace_enabled'] === true
  // An empty currency goes out as undefined instead of ''. The error toast is off because the
  // notice in the form shows the failure.
  const accept = useAppMutation({
    mutationFn: (values: z.output<ReturnType<typeof schema>>) =>
      callAgencyManage<{ store_id: string }>('accept', {
        token,
        ...values,
        currency: values.currency || undefined,
        business_type: 'retail',
      }),
    errorToast: false,
  })
  const form = useZodForm({
    schema: schema(isSignedIn, isMarketplace),
    defaultValues: {
      name: user?.name ?? '',
      email: user?.email ?? '',
      password: '',
      store_name: '',
      country: '',
      currency: '',
    },
    onSubmit: accept.mutateAsync,
  })
  // Watching all values renders the page again as they change, which keeps isOwnAccount in step
  // with the email and gives the country handler current values.
  const values = form.watch()
  const isOwnAccount = isSignedIn(values.email)
  return (
    <InvitationCard
      eyebrow="Agency invitation"
      title={`Join ${brandName}`}
      subtitle="Set up your account and store to get started."
      // Somebody who has other stores would land in one of those.
      nextPath={`/dashboard-redirect${accept.data ? `?store=${accept.data.store_id}` : ''}`}
      failure={accept.error}
      isOwnAccount={isOwnAccount}
      done={
        accept.isSuccess &&
        `Your store is ready.${isOwnAccount ? '' : ` You can now sign in to ${brandName}.`}`
      }
    >
      <Form form={form} className="gap-5">
        {accept.error && <AuthNotice>{getErrorMessage(accept.error, 'Something went wrong.')}</AuthNotice>}
        <YourNameField form={formPart(form)} placeholder="Jane Doe" />
        <TextField
          form={form}
          name="email"
          label="Email"
          size="lg"
          type="email"
          autoComplete="email"
          placeholder="jane@example.com"
        />
        {!isOwnAccount && <InvitedPasswordField form={formPart(form)} />}
        <TextField
          form={form}
          name="store_name"
          label="Store name"
          size="lg"
          autoComplete="organization"
          placeholder="My Store"
          hint={`This opens a new store. If you have one already that should move here, ask ${brandName} first.`}
        />
        <SearchableSelectField
          form={form}
          name="country"
          label="Country"
          size="lg"
          options={COUNTRY_NAME_OPTIONS}
          placeholder="Select your country"
          searchPlaceholder="Search countries…"
          onValueChange={(country) => {
            // These values are from the last render, so they may still hold the previous country
            // beside the currency chosen so far.
            form.setValue('currency', currencyAfterCountry(country, values))
            // A "fill in" error from an earlier submit would otherwise stay on a currency that has
            // just been set.
            form.clearErrors('currency')
          }}
        />
        {/* All stores of a marketplace sell in its currency. */}
        {!isMarketplace && (
          <SearchableSelectField
            form={form}
            name="currency"
            label="Store currency"
            size="lg"
            hint="Your prices and books are in it. You can add more currencies later."
            options={CURRENCY_OPTIONS}
            placeholder="Select your store currency"
            searchPlaceholder="Search currencies…"
          />
        )}
        <AuthButton loading={accept.isPending}>Create my store</AuthButton>
      </Form>
    </InvitationCard>
  )
}
