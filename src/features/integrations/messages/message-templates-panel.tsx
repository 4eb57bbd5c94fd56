/*
 * Lets a store edit the texts of its e-mail and SMS messages. The panel loads all templates and
 * keeps one row open at a time, and each channel in a row has its own form with its own save and
 * reset. Saving reads the templates again first, so that the edit is combined with the current
 * state instead of a possibly old copy. Both mutations then invalidate the templates query, which
 * brings the new values back into the forms.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, Mail, MessageSquare } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { CheckboxField, TextareaField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useSeen } from '@/shared/forms/use-seen'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import {
  getTemplates,
  type MessageTemplate,
  resetTemplate,
  saveTemplate,
  TEMPLATES_KEY,
  type TemplateChannel,
  templatesQuery,
} from './messages-service'

/**
 * The body is trimmed before its length is checked, so one of only spaces is refused. The subject
 * may stay empty, and an SMS form, which has no subject field, must still pass.
 */
const schema = z.object({
  subject: z.string(),
  body: z.string().trim().min(1, 'Enter a message.'),
  enabled: z.boolean(),
})

type TemplateTexts = Pick<TemplateChannel, 'subject' | 'body' | 'enabled'>

/**
 * Cuts a full channel down to the editable fields, so `channel` and `is_custom` don't get into the
 * merge or the saved record.
 */
const textsOf = ({ subject, body, enabled }: TemplateTexts) => ({ subject, body, enabled })

/**
 * One form for one channel of one trigger. Save and reset each disable the other's button while
 * running, so the two don't compete over the same template.
 */
function ChannelForm({ trigger, template }: { trigger: string; template: TemplateChannel }) {
  const key = { trigger_key: trigger, channel: template.channel }
  const isEmail = template.channel === 'email'
  const [name, Icon] = isEmail ? ['Email', Mail] : ['SMS', MessageSquare]
  const save = useStoreMutation({
    mutationFn: async (storeId, edited: TemplateTexts) => {
      // Fetches straight from the service, past the query cache, to get what is stored now. If the
      // trigger or the channel is no longer in the answer, the template from the props serves
      // instead.
      const readAgain = async () => {
        const templates = await getTemplates(storeId)
        const again = templates.find(({ trigger_key }) => trigger_key === trigger)?.channels
        return textsOf(again?.find(({ channel }) => channel === template.channel) ?? template)
      }
      // Passes on the edit, the template this form was showing, and the way to read the current
      // one. What is saved is the merged result, not the raw form values. `seenTemplate` is
      // declared further down, which works because this function only runs on a submit, after the
      // render has finished.
      const { body, ...texts } = await mergedRecord(edited, seenTemplate, readAgain)
      // The service calls the text `tpl_body`, so `body` is taken out of the merged record and
      // sent under that name.
      await saveTemplate(storeId, { ...key, ...texts, tpl_body: body })
    },
    invalidates: [TEMPLATES_KEY],
    errorToast: 'Could not save the template',
  })
  const form = useZodForm({
    schema,
    values: { subject: template.subject ?? '', body: template.body, enabled: template.enabled },
    // The form needs a string, so a null subject becomes ''. For SMS it is turned back into null
    // here, otherwise a save would store an empty subject where there was none.
    onSubmit: ({ subject, body, enabled }) =>
      save.mutateAsync({ subject: isEmail ? subject : null, body, enabled }),
  })
  // The base for the merge has to match what the user started editing, so the dirty flag is passed
  // along with the latest template.
  const seenTemplate = useSeen(template, form.formState.isDirty)
  // Afterwards the button's `onSuccess` discards the form's edits. Without that, unsaved text
  // could stay in the fields although the template is back to its default.
  const reset = useStoreMutation({
    mutationFn: resetTemplate,
    invalidates: [TEMPLATES_KEY],
    errorToast: 'Could not reset the template',
  })
  return (
    <Form form={form} aria-label={name} className="gap-3">
      <div className="flex items-center justify-between">
        <span className="flex items-center gap-2 font-medium text-sm">
          <Icon aria-hidden="true" className="size-4 text-ink-soft" />
          {name}
        </span>
        <CheckboxField form={form} name="enabled" label="Enabled" />
      </div>
      {isEmail && (
        <TextField form={form} name="subject" label="Email subject" placeholder="Email subject" hideLabel />
      )}
      <TextareaField
        form={form}
        name="body"
        label={`${name} text`}
        rows={isEmail ? 5 : 3}
        inputClassName="font-mono"
        hideLabel
      />
      <div className="flex gap-2">
        <Button type="submit" size="sm" busy={save.isPending} disabled={reset.isPending}>
          Save
        </Button>
        {template.is_custom && (
          <Button
            size="sm"
            variant="ghost"
            busy={reset.isPending}
            disabled={save.isPending}
            onClick={() => reset.mutate(key, { onSuccess: form.discard })}
          >
            Reset to default
          </Button>
        )}
      </div>
    </Form>
  )
}

/**
 * "Customized" shows as soon as one channel differs from the default, even if the other doesn't.
 * The variables are printed in double braces, so `name` appears as {{name}}, ready to copy into a
 * text.
 */
function TemplateRow({
  template,
  isOpen,
  onToggle,
}: {
  template: MessageTemplate
  isOpen: boolean
  onToggle: () => void
}) {
  return (
    <li>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="focus-ring-inside flex min-h-11 w-full items-center gap-2 px-5 text-left font-medium text-sm hover:bg-canvas"
      >
        {template.label}
        {template.channels.some(({ is_custom }) => is_custom) && <Badge tone="brand">Customized</Badge>}
        <ChevronDown
          aria-hidden="true"
          className={cn('ml-auto size-4 text-ink-faint', isOpen && 'rotate-180')}
        />
      </button>
      {/* Hidden, not unmounted: unsaved edits survive a look at another template. */}
      <div hidden={!isOpen} className="space-y-4 px-5 pt-1 pb-5">
        <p className="flex flex-wrap items-center gap-1.5 text-ink-soft text-xs">
          Available variables
          {template.variables.map((name) => (
            <code key={name} className="rounded bg-ink/6 px-1.5 py-0.5">{`{{${name}}}`}</code>
          ))}
        </p>
        <div className="grid gap-6 lg:grid-cols-2">
          {template.channels.map((channel) => (
            <ChannelForm key={channel.channel} trigger={template.trigger_key} template={channel} />
          ))}
        </div>
      </div>
    </li>
  )
}

export function MessageTemplatesPanel({ storeId }: { storeId: string }) {
  const query = useQuery(templatesQuery(storeId))
  // Holds the `trigger_key` of the open row, or null. Opening one row closes the other, and a
  // click on the open row sets null.
  const [open, setOpen] = useState<string | null>(null)
  return (
    <Card
      flush
      title="Message templates"
      description="Customize the email & SMS your customers receive. Leave them as-is for sensible defaults."
    >
      <QueryState query={query}>
        {(templates) => (
          <ul className="divide-y divide-line-soft">
            {templates.map((template) => (
              <TemplateRow
                key={template.trigger_key}
                template={template}
                isOpen={open === template.trigger_key}
                onToggle={() => setOpen(open === template.trigger_key ? null : template.trigger_key)}
              />
            ))}
          </ul>
        )}
      </QueryState>
    </Card>
  )
}
