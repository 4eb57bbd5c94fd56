/*
 * Lets an agency edit its brand, with a live preview of the storefront builder button. The form
 * starts from brandValuesOf, and on saving the typed values are merged with a fresh read of the
 * agency before brandWith lays them over the stored brand. That order matters, because
 * updateAgency receives a whole brand object and not just the changed fields. A successful save
 * invalidates the agency list and the readiness query, from which other parts draw the brand.
 */
import { useState } from 'react'
import { listUserAgencies, userAgenciesQuery } from '@/foundation/auth/user-agencies'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { agencyReadinessQuery, updateAgency } from '@/services/agencies/agency-service'
import { CheckboxField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { SaveBar } from '@/shared/forms/save-bar'
import { useSeen } from '@/shared/forms/use-seen'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Card } from '@/ui/card'
import { PageHeader } from '@/ui/page-header'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { type BrandValues, brandSchema, brandValuesOf, brandWith } from './brand-form'

/**
 * Draws the button from the values being typed, not the saved ones: the form passes form.watch()
 * in, so it follows every change. Blank fields fall back to the default label and to the words
 * "the platform default".
 */
function BuilderPreview({ values }: { values: BrandValues }) {
  // Trimmed so that a field of spaces counts as no logo and shows the grey square instead of
  // requesting an image.
  const logo = values.storefront_builder_logo_url.trim()
  // Remembers the address that failed rather than a yes or no. If one address fails, the image is
  // hidden while the field still holds it. Typing another makes the two differ, so the new image
  // is tried without any reset. While a broken logo is hidden, just the label shows, without the
  // grey square.
  const [brokenLogo, setBrokenLogo] = useState('')
  return (
    <p className="flex flex-wrap items-center gap-3 text-ink-soft text-sm sm:col-span-2">
      Preview
      <span className="flex items-center gap-2 rounded-lg border border-line px-3 py-1.5 font-medium text-ink">
        {!logo && <span className="size-4 rounded-sm bg-line" />}
        {logo && logo !== brokenLogo && (
          <img src={logo} alt="" className="size-4 object-contain" onError={() => setBrokenLogo(logo)} />
        )}
        {values.storefront_builder_label.trim() || 'Build Storefront'}
      </span>
      <span className="break-all">{`→ ${values.storefront_builder_url.trim() || 'the platform default'}`}</span>
    </p>
  )
}

/**
 * Kept apart from the page component so that its hooks run inside ManagersOnly, as a child of it.
 */
function BrandForm() {
  const { agency } = useAgency()
  // In 'marketplace' mode the builder card is not drawn. brandValuesOf fills its three fields all
  // the same, so the values it read remain part of what is handed to the form.
  const { mode } = useDeploymentConfig()
  const save = useAppMutation({
    // Runs at submit time, in two steps: first settle the form's own fields against the current
    // record, then write them into the current brand. seenAgency is declared further down, which
    // works because this function is called only after the render has finished.
    mutationFn: async (values: BrandValues): Promise<unknown> => {
      // Goes to the server rather than relying on the agency from the render, which may be out of
      // date by now. If the agency isn't in the list, the rendered one is used.
      const readAgain = async () => (await listUserAgencies()).find(({ id }) => id === agency.id) ?? agency
      // Gets three views of the same fields: what was typed, what the form was based on, and a
      // function that fetches what is stored now. All of them have the shape of brandValuesOf, so
      // they can be compared field by field.
      const merged = await mergedRecord(values, brandValuesOf(seenAgency), async () =>
        brandValuesOf(await readAgain()),
      )
      // Reads once more after the merge, because merged holds just the form's fields. The rest of
      // the brand, such as other entries under email, must come from the stored record, and the
      // later it is read, the less time another save has to slip in between.
      return updateAgency({ agency_id: agency.id, brand: brandWith((await readAgain()).brand, merged) })
    },
    invalidates: [userAgenciesQuery.queryKey, agencyReadinessQuery(agency.id).queryKey],
    successToast: {
      title: 'Brand saved',
      description: 'Your identity updates are live on your portal.',
      variant: 'success',
    },
    errorToast: 'Save failed',
  })
  // mutateAsync hands the form a promise that settles with the save and rejects if it fails,
  // whereas mutate would return at once.
  const form = useZodForm({ schema: brandSchema, values: brandValuesOf(agency), onSubmit: save.mutateAsync })
  // Depends on whether the form has unsaved edits, so it has to come after useZodForm. Its result
  // is the base for the merge above, which is why the save doesn't simply use agency there.
  const seenAgency = useSeen(agency, form.formState.isDirty)
  return (
    <Form form={form}>
      <PageHeader
        title="Brand & Theme"
        description="Your identity across the portal, emails, and API keys. The built-in online shop, where your merchants’ customers buy, keeps its own name."
      />
      <Card>
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField form={form} name="brand_name" label="Brand name" placeholder="Acme Commerce" />
          <TextField
            form={form}
            name="product_noun"
            label="Product word"
            placeholder="storefront"
            hint="What you call the product to your merchants."
          />
          <TextField
            form={form}
            name="logo_url"
            label="Logo URL"
            placeholder="https://example.com/logo.png"
            inputMode="url"
          />
          <TextField
            form={form}
            name="favicon_url"
            label="Favicon URL"
            placeholder="https://example.com/favicon.ico"
            inputMode="url"
          />
          <TextField
            form={form}
            name="assistant_name"
            label="Assistant name"
            placeholder="Ace"
            hint={`The in-app assistant is shown as "Ask ${form.watch('assistant_name').trim() || '<name>'}".`}
          />
          <TextField
            form={form}
            name="key_prefix"
            label="API key prefix"
            placeholder="acme"
            autoCapitalize="none"
            hint="Your merchants' API keys begin with this, as in acme_sk_…: 2–20 lowercase characters, no underscores. It was set from your name when your platform was created. A change affects only keys issued from then on; keys that merchants already hold keep working."
          />
          <TextField
            form={form}
            name="support_email"
            label="Support email"
            type="email"
            placeholder="help@example.com"
          />
          <TextField
            form={form}
            name="transactional_from"
            label="Transactional email from"
            type="email"
            placeholder="no-reply@example.com"
            hint="Merchant emails send from this address (verify the domain with your email provider). It is used once that domain, or a host directly under it, is active in Domains."
          />
          <CheckboxField
            form={form}
            name="assistant_enabled"
            label="Show the in-app assistant to your merchants"
            className="sm:col-span-2"
          />
        </div>
      </Card>
      {mode !== 'marketplace' && (
        <Card
          title="Storefront builder"
          description={`Where the "Build Storefront" control in your merchants' top bar sends them. Point it at your own builder to keep them inside your product. Leave it empty and they get the platform's, if it has one.`}
        >
          <div className="grid gap-4 sm:grid-cols-2">
            <TextField
              form={form}
              name="storefront_builder_url"
              label="Builder URL"
              placeholder="https://builder.example.com"
              inputMode="url"
              hint="Must start with https. Anything else is ignored and your merchants keep the default."
              className="sm:col-span-2"
            />
            <TextField
              form={form}
              name="storefront_builder_label"
              label="Button label"
              placeholder="Build Storefront"
            />
            <TextField
              form={form}
              name="storefront_builder_logo_url"
              label="Button logo URL"
              placeholder="https://example.com/mark.png"
              inputMode="url"
              hint="Optional. A logo that will not load is dropped; the label still shows."
            />
            <BuilderPreview values={form.watch()} />
          </div>
        </Card>
      )}
      <SaveBar form={form} label="Save brand" />
    </Form>
  )
}

/**
 * Wraps the whole form, so the fields and the save bar are both subject to ManagersOnly.
 */
export default function AgencyBrandPage() {
  return (
    <ManagersOnly>
      <BrandForm />
    </ManagersOnly>
  )
}
