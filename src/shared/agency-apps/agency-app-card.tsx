/*
 * Lets an agency app be set up, edited and switched on or off, with a form built at run time from
 * the app's manifest. Settings and secrets become two arrays in the form, matched back to the
 * manifest by index. Submitting goes through installAgencyApp for a first setup and for later
 * changes alike, while the switch has a mutation of its own.
 */
import { Blocks, Check } from 'lucide-react'
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { EXTENSION_KEYS } from '@/services/integrations/extensions-service'
import { NumberField, SwitchField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useSeen } from '@/shared/forms/use-seen'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Notice } from '@/ui/notice'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { type AgencyApp, installAgencyApp, setAgencyAppEnabled } from './agency-apps-service'

/** A row for each setting, whose key may hold a dot and so can't be a field's name. */
const schema = z.object({
  settings: z.array(
    z.object({
      string: z.string().optional(),
      number: z.number().nullable().optional(),
      boolean: z.boolean().optional(),
    }),
  ),
  secrets: z.array(z.object({ alias: z.string(), secret: z.string().trim() })),
})

/**
 * Form rows are found by index, so they must stay in step with the manifest. AgencyAppsPanel puts
 * the manifest into the card's key, so a changed manifest mounts a new card instead of shifting
 * typed values onto other settings.
 */
export function AgencyAppCard({ app }: { app: AgencyApp }) {
  // A property of another type gets no field. Its stored value still goes along on save, because
  // onSubmit starts from the whole of seenApp.config.
  const settings = Object.entries(app.manifest?.config_schema?.properties ?? {}).flatMap(
    ([key, { type, title, description }]) =>
      type === 'string' || type === 'number' || type === 'boolean'
        ? [{ key, type, field: { label: title || key, hint: description } } as const]
        : [],
  )
  // Anything other than a list counts as no secrets, and an entry without an alias is dropped
  // below.
  const declared = app.manifest?.secrets
  const secrets = (Array.isArray(declared) ? declared : []).flatMap(({ alias, label }) =>
    alias ? [{ alias, label: label || alias }] : [],
  )
  const noSecrets = () => secrets.map(({ alias }) => ({ alias, secret: '' }))
  const install = useStoreMutation({
    mutationFn: installAgencyApp,
    invalidates: EXTENSION_KEYS,
    // The app passed in is the one from before the call, so its installed flag tells a first setup
    // from a later save.
    successToast: (_, { app: before }) => (before.installed ? 'Settings saved' : `${before.name} is set up`),
    errorToast: 'Could not save',
  })
  const toggle = useStoreMutation({
    mutationFn: setAgencyAppEnabled,
    invalidates: EXTENSION_KEYS,
    errorToast: 'Could not change',
  })
  // Each row fills only the slot of its setting's type. A stored value of the wrong type fails the
  // parse and leaves the row empty: a number setting stored as the text "5" starts as {}.
  const form = useZodForm({
    schema,
    defaultValues: {
      settings: settings.map(
        ({ key, type }) => schema.shape.settings.element.safeParse({ [type]: app.config?.[key] }).data ?? {},
      ),
      secrets: noSecrets(),
    },
    async onSubmit(values) {
      const edited = settings.flatMap(({ key, type }, index) => {
        // Undefined leaves the key out, so the value in seenApp.config stands. Null can only come
        // from a number slot and is sent as 0.
        const value = values.settings[index]?.[type]
        return value === undefined ? [] : [[key, value ?? 0]]
      })
      // A rejection here skips the reset below, so what was typed stays in the form.
      await install.mutateAsync({
        app: seenApp,
        config: { ...seenApp.config, ...Object.fromEntries(edited) },
        secrets: values.secrets,
      })
      // Makes the saved settings the new clean state and blanks the secrets, which would otherwise
      // be sent again with the next save.
      form.reset({ settings: values.settings, secrets: noSecrets() })
    },
  })
  // Comes after the form because it needs the dirty state. onSubmit can still use it, since it
  // runs only once this line has been reached.
  const seenApp = useSeen(app, form.formState.isDirty)
  const isBusy = install.isPending || toggle.isPending

  return (
    <Card
      title={
        <span className="flex items-center gap-2">
          <Blocks aria-hidden="true" className="size-4 text-ink-soft" />
          {app.name}
        </span>
      }
      description={`Provided by your platform.${app.provides ? ' Enter your own account details to start using it.' : ''}`}
      actions={
        app.installed && (
          <span className="flex items-center gap-2 text-ink-soft text-sm">
            {app.enabled ? 'On' : 'Off'}
            <ToggleSwitch
              aria-label={`Turn ${app.name} ${app.enabled ? 'off' : 'on'}`}
              checked={app.enabled}
              disabled={isBusy}
              onCheckedChange={(enabled) => toggle.mutate({ id: app.id, enabled })}
            />
          </span>
        )
      }
    >
      {app.is_idle && (
        <Notice tone="warning" className="mb-4">
          It is on, but not in use. Choose it under Integrations, Extensions, Providers.
        </Notice>
      )}
      <Form form={form} className="max-w-xl">
        {settings.map(({ key, type, field }, index) => {
          // The app's id keeps control ids apart when several cards on a page share a setting key.
          const id = `${app.id}-${key}`
          if (type === 'boolean')
            return <SwitchField key={key} form={form} name={`settings.${index}.boolean`} id={id} {...field} />
          if (type === 'number') {
            return (
              <NumberField
                key={key}
                form={form}
                name={`settings.${index}.number`}
                digits={6}
                signed
                controlId={id}
                {...field}
              />
            )
          }
          return (
            <TextField key={key} form={form} name={`settings.${index}.string`} controlId={id} {...field} />
          )
        })}
        {secrets.map(({ alias, label }, index) => (
          <TextField
            key={alias}
            form={form}
            name={`secrets.${index}.secret`}
            controlId={`${app.id}-secret-${alias}`}
            label={label}
            type="password"
            autoComplete="new-password"
            placeholder={app.installed ? '•••••••• (leave blank to keep current)' : undefined}
            hint="Your own credential. Stored encrypted; your platform cannot read it."
          />
        ))}
        <div className="flex items-center gap-3">
          <Button type="submit" disabled={isBusy}>
            {isBusy ? 'Saving…' : app.installed ? 'Save changes' : 'Set up'}
          </Button>
          {app.installed && (
            <Badge tone="success" icon={<Check />}>
              Set up
            </Badge>
          )}
        </div>
      </Form>
    </Card>
  )
}
