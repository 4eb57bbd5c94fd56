/*
 * Collects a contact message and sends it through `submitContactMessage`. The form state holds all
 * the values; the subject can come from the visitor or from the `type` in the address, which then
 * locks the field. The chosen subject also decides which introduction is shown above the fields. A
 * successful answer calls `onSent`, and a refused one shows its error while the form stays filled
 * in.
 */
import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { submitContactMessage } from '@/services/contact/contact-service'
import { CONTACT_INQUIRY_TYPES, CONTACT_TYPE_INTROS } from '@/services/contact/contact-topics'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import { Spinner } from '@/ui/spinner'
import { Textarea } from '@/ui/textarea'
import { FormError } from '../blocks/form-notices'
import { ArrowIcon } from '../kit/arrow-icon'

// The browser's own validation checks this form, and values are sent as typed.
const text = z.string()
/**
 * Checks only that the values are strings, so an empty one passes here; `required` and
 * `type="email"` on the inputs do the rest.
 */
const schema = z.object({ name: text, email: text, company: text, phone: text, subject: text, message: text })

/**
 * Flattens the grouped topics into one list for the select, with each option carrying the label of
 * its group.
 */
const SUBJECTS = CONTACT_INQUIRY_TYPES.flatMap(({ label, options }) =>
  options.map((option) => ({ ...option, group: label })),
)
/**
 * Takes the place of the whole list while the subject is `dedicated-db`, so that the select has an
 * option to show for it.
 */
const DEDICATED_SUBJECT = [{ value: 'dedicated-db', label: 'Dedicated infrastructure' }]

/**
 * Puts a quieter note after a field's label; an empty note adds no words.
 */
const noted = (label: string, note: string) => (
  <>
    {label} <small className="font-normal text-(--lp-ink-3)">{note}</small>
  </>
)

/**
 * The caller is expected to replace the form in `onSent`, since nothing here clears the fields
 * after sending.
 */
export function ContactForm({ onSent }: { onSent: () => void }) {
  // A link's `type` locks the subject for as long as the form is shown.
  const linkedType = useSearchParams()[0].get('type')
  // A copy of the link's type, empty while the visitor is free to choose. As state it outlasts the
  // query: if `type` vanishes from the address, the lock stays.
  const [lockedType, setLockedType] = useState('')
  const send = useAppMutation({
    mutationFn: submitContactMessage,
    // A refusal can arrive as a normal answer with `success` false, so the flag has to be checked
    // before the form counts as sent.
    onSuccess: ({ success }) => success && onSent(),
  })
  const form = useZodForm({
    schema,
    defaultValues: { name: '', email: '', company: '', phone: '', subject: '', message: '' },
    // The link's type goes out as it was written, even when the form has no introduction for it.
    // With `?type=partner` and no such entry, the select holds `general` but `inquiry_type` is
    // `partner`. Without a lock it is the chosen subject.
    onSubmit: (values) => send.mutateAsync({ ...values, inquiry_type: lockedType || values.subject }),
  })
  const { register, setValue } = form
  // Without a type in the address this changes nothing, so an ordinary visit starts with an empty
  // subject. A new type on the same page replaces the lock and the subject together.
  useEffect(() => {
    if (!linkedType) return
    setLockedType(linkedType)
    // Unknown types fall back to `general`, because the subject also looks up the introduction.
    setValue('subject', CONTACT_TYPE_INTROS.has(linkedType) ? linkedType : 'general')
  }, [linkedType, setValue])

  // `watch` renders the form again when the subject changes, which keeps the introduction, the
  // options and the select in step. The select isn't registered like the inputs: it reads this
  // value and writes through `setValue`.
  const subject = form.watch('subject')
  // Undefined for a subject without an entry, in which case the panel is left out.
  const intro = CONTACT_TYPE_INTROS.get(subject)
  return (
    <form onSubmit={form.submit} className="grid gap-5">
      <h2 className="lp-h3">Send us a message</h2>
      {intro && (
        <p role="status" className="lp-tile lp-tile--on text-sm">
          <b className="block">{intro.title}</b>
          {intro.description}
        </p>
      )}
      <div className="grid gap-5 sm:grid-cols-2">
        <Field controlId="name" label="Full name">
          <Input size="lg" required placeholder="Jordan Rivera" autoComplete="name" {...register('name')} />
        </Field>
        <Field controlId="email" label="Email address">
          <Input
            size="lg"
            required
            type="email"
            placeholder="jordan@company.com"
            autoComplete="email"
            {...register('email')}
          />
        </Field>
      </div>
      <div className="grid gap-x-3 gap-y-5 sm:grid-cols-3">
        <Field controlId="company" label={noted('Company', '(optional)')}>
          <Input
            size="lg"
            placeholder="Northwind Retail"
            autoComplete="organization"
            {...register('company')}
          />
        </Field>
        <Field controlId="phone" label={noted('Phone', '(optional)')}>
          <Input
            size="lg"
            type="tel"
            placeholder="+1 555 000 0000"
            autoComplete="tel"
            {...register('phone')}
          />
        </Field>
        <Field controlId="subject" label={noted('Subject', lockedType && '(pre-selected)')}>
          <Select
            size="lg"
            required
            name="subject"
            placeholder="Select a subject"
            disabled={Boolean(lockedType)}
            options={subject === 'dedicated-db' ? DEDICATED_SUBJECT : SUBJECTS}
            value={subject}
            onValueChange={(value) => setValue('subject', value)}
          />
        </Field>
      </div>
      <Field controlId="message" label="Message">
        <Textarea
          required
          rows={5}
          placeholder="How can we help you today?"
          className="px-3.5 text-base"
          {...register('message')}
        />
      </Field>
      {send.data?.success === false && <FormError>{send.data.error}</FormError>}
      <button type="submit" className="lp-btn lp-btn--primary lp-btn--lg" disabled={form.isSubmitting}>
        {form.isSubmitting ? (
          <>
            <Spinner />
            Sending message…
          </>
        ) : (
          <>
            Send message <ArrowIcon />
          </>
        )}
      </button>
    </form>
  )
}
