/*
 * Lets an operator change the throttle mode and the write limit per store. Switching to off or log
 * saves at once, while enforce takes three steps: confirm the dialog, receive a code by email,
 * enter it. isAskingCode opens the code form once the email has gone out, and a successful save
 * closes it. The mode on display always comes from the config passed in, so it changes when new
 * config arrives and not when an option is picked.
 */
import { Eye, PowerOff, ShieldAlert } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { NumberField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Field } from '@/ui/field'
import { Select } from '@/ui/select'
import { toastError } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { LIMITS_KEY, sendThrottleEnforceCode, setThrottleConfig, type ThrottleConfig } from './limits-service'

/**
 * Keyed by the mode values of the config. Each mode the server can return needs an entry, because
 * the controls read label, tone and icon from it without a fallback. The order here is also the
 * order of the options.
 */
const THROTTLE_MODES = {
  off: {
    label: 'Off',
    explanation: 'Nothing is counted and nothing is rejected.',
    tone: 'neutral',
    icon: <PowerOff />,
  },
  log: {
    label: 'Monitoring',
    explanation: 'Requests are counted and stores over the limit are recorded, but nothing is rejected.',
    tone: 'brand',
    icon: <Eye />,
  },
  enforce: {
    label: 'Enforcing',
    explanation: 'Stores past their limit have further writes rejected until the next minute.',
    tone: 'warning',
    icon: <ShieldAlert />,
  },
} as const

const MODE_OPTIONS = Object.entries(THROTTLE_MODES).map(([value, { label }]) => ({ value, label }))
/**
 * Null stands for an emptied field, which has to pass the schema to reach onSubmit.
 */
const limitSchema = z.object({ limit: z.number().nullable() })
const codeSchema = z.object({ code: z.string() })

/**
 * A form of its own, placed beside the limit form and not inside it, since HTML doesn't allow
 * nested forms.
 */
function CodeEntry({
  onEnter,
  onCancel,
}: {
  onEnter: (code: string) => Promise<void>
  onCancel: () => void
}) {
  const form = useZodForm({
    schema: codeSchema,
    defaultValues: { code: '' },
    // Returns the promise of the save, so the form can count as submitting until the save settles.
    onSubmit: ({ code }) => onEnter(code),
  })
  return (
    <Form form={form} className="mt-4 gap-3 border-line-soft border-t pt-4 sm:flex-row sm:items-end">
      <TextField
        form={form}
        name="code"
        label="Enter the code sent to your email"
        placeholder="6-digit code"
        inputMode="numeric"
        autoComplete="one-time-code"
        autoFocus
      />
      <Button
        type="submit"
        variant="primary"
        busy={form.isSubmitting}
        disabled={form.watch('code').trim().length < 4}
      >
        Enable enforcement
      </Button>
      <Button onClick={onCancel}>Cancel</Button>
    </Form>
  )
}

export function ThrottleControls({
  config,
  actorEmail,
}: {
  config: ThrottleConfig
  actorEmail: string | null
}) {
  const [isAskingCode, setIsAskingCode] = useState(false)
  const { confirm, dialog } = useConfirmDialog()
  // Shared by the limit form, the mode select and the code form. Any successful save therefore
  // also closes an open code form.
  const save = useAppMutation({
    mutationFn: setThrottleConfig,
    invalidates: [LIMITS_KEY],
    successToast: { title: 'Saved', description: 'Throttle settings saved.' },
    errorToast: 'Not saved',
    onSuccess: () => setIsAskingCode(false),
  })
  const sendCode = useAppMutation({
    mutationFn: sendThrottleEnforceCode,
    successToast: { title: 'Code sent', description: 'Code sent — check your email.' },
    errorToast: (error) => ({
      title: 'Could not send code',
      description: getEdgeErrorMessage(error, 'Could not send the code.'),
    }),
    // The code form opens only after the email was sent, so a failed send doesn't ask for a code
    // that never left.
    onSuccess: () => setIsAskingCode(true),
  })

  const savedLimit = config.write_limit_per_min
  const form = useZodForm({
    schema: limitSchema,
    values: { limit: savedLimit },
    // An emptied field is sent as 0, not left out: setThrottleConfig reads a missing limit as no
    // change, so the save would seem to work without doing anything.
    onSubmit: ({ limit }) => save.mutateAsync({ writeLimit: limit ?? 0 }),
  })
  // Watched so that the button and writeLimit follow the typing. With 100 saved, typing 250 gives
  // a writeLimit of 250, while 100, 0 or an empty field gives undefined.
  const limit = form.watch('limit')
  // A change of mode also saves a limit that was typed, but none that another operator may have changed since.
  const writeLimit = (limit !== savedLimit && limit) || undefined

  const changeMode = async (mode: string) => {
    // Picking the current mode again does nothing, so enforcing doesn't ask for another code.
    if (mode === config.mode) return
    if (mode !== 'enforce') return save.mutate({ mode, writeLimit })
    // The message names the limit that would apply: the typed one if it differs from the saved
    // one, otherwise the saved one.
    const isConfirmed = await confirm({
      title: 'Enable enforcement?',
      message: `Stores that exceed ${writeLimit ?? savedLimit} writes per minute will have further writes rejected with a 429 until the next minute. Confirm with a code sent to your email.`,
      confirmLabel: 'Send code',
      tone: 'danger',
      undo: 'You can go back at any time.',
    })
    if (!isConfirmed) return
    // No mode is saved here. Enforcement is only requested from the code form, together with the
    // code.
    if (actorEmail) sendCode.mutate(actorEmail)
    else toastError('No email on file', 'Cannot send a confirmation code.')
  }

  const { label, explanation, tone, icon } = THROTTLE_MODES[config.mode]
  return (
    <Card>
      <p className="mb-4 flex flex-wrap items-center gap-2 text-ink-soft text-sm">
        <Badge tone={tone} icon={icon}>
          {label}
        </Badge>
        {explanation}
      </p>
      <Form form={form} className="gap-3 sm:flex-row sm:items-end">
        <Field label="Mode" className="sm:w-48">
          <Select
            value={config.mode}
            options={MODE_OPTIONS}
            disabled={save.isPending}
            savesAtOnce
            onValueChange={(mode) => void changeMode(mode)}
          />
        </Field>
        <NumberField form={form} name="limit" label="Writes per minute, per store" className="sm:w-56" />
        <Button type="submit" busy={form.isSubmitting} disabled={save.isPending || limit === savedLimit}>
          Save limit
        </Button>
      </Form>
      {isAskingCode && (
        <CodeEntry
          onEnter={(otpCode) => save.mutateAsync({ mode: 'enforce', writeLimit, otpCode })}
          onCancel={() => setIsAskingCode(false)}
        />
      )}
      {dialog}
    </Card>
  )
}
