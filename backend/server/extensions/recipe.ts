/*
 * Runs extensions that are written as a list of steps instead of code. readRecipe validates the
 * whole list first; runRecipe then takes the steps in order, filling their placeholders from a
 * scope built from the event. An http step adds its answer to that scope for the steps after it. A
 * step that can't go on throws a RunFailure, whose status tells a skipped run from a failed one.
 */
import * as z from 'zod'
import { EXTENSION_TRIGGER_EVENTS } from '../../../src/services/integrations/extension-catalogue.ts'
import { holds, valueAt } from './conditions.ts'
import { requestSchema } from './network.ts'
import { type RunContext, RunFailure } from './run-context.ts'

const MAX_FILLED_LENGTH = 512 * 1024

const TEMPLATES = {
  vip_thanks: {
    subject: 'Thank you from {{store.name}}',
    message: 'Thank you for your order. Customers like you mean a great deal to us at {{store.name}}.',
  },
}

const notifyStep = z
  .object({
    type: z.literal('notify'),
    channel: z.enum(['email', 'sms']),
    to: z.enum(['customer', 'store']).default('customer'),
    template: z.enum(['vip_thanks']).optional(),
    subject: z.string().max(200).optional(),
    message: z.string().max(5000).optional(),
  })
  .refine((step) => step.template ?? step.message, 'A notify step needs a template or a message')

/**
 * An http step is checked here with its placeholders still in it, and again by the network's fetch
 * once they are filled. A placeholder can therefore stand in the url, a header or the body, but
 * not for the method, which must already be one of the listed names.
 */
const recipeSchema = z.object({
  steps: z
    .array(
      z.discriminatedUnion('type', [
        z.object({ type: z.literal('condition'), when: z.string().max(500) }),
        notifyStep,
        requestSchema.extend({ type: z.literal('http') }),
        z.object({ type: z.literal('return'), value: z.unknown() }),
      ]),
    )
    .min(1)
    .max(20),
})

/** The steps of a recipe; throws where one of them could never run. */
export function readRecipe(definition: unknown) {
  const { data, error } = recipeSchema.safeParse(definition)
  if (!data) {
    const [issue] = error.issues
    throw new RunFailure(`The recipe can't be used (${issue?.path.join('.') || 'steps'}): ${issue?.message}.`)
  }
  // The result is dropped; the call is there for what it throws. A condition that can't be read
  // thus stops the recipe before an earlier step has sent anything.
  for (const step of data.steps) if (step.type === 'condition') holds(step.when, {})
  return data.steps
}

/** Fills in `{{path}}`. A text that is one placeholder keeps the value's type. */
function fill(template: unknown, scope: object): unknown {
  // Counts over the whole template, so many small placeholders can't add up to more than one large
  // one could.
  let length = 0
  const textAt = (path: string) => {
    const value = valueAt(scope, path) ?? ''
    const text = typeof value === 'object' ? JSON.stringify(value) : String(value)
    length += text.length
    // Recipes run in the main thread, so what they can produce is bounded.
    if (length > MAX_FILLED_LENGTH) throw new RunFailure('A step is larger than 512 KB once it is filled in.')
    return text
  }
  // The round trip through JSON visits each string value, at any depth, and leaves the template
  // itself unchanged. Keys are not filled in. A filled value isn't visited again, so a placeholder
  // inside the event's data stays plain text.
  return JSON.parse(JSON.stringify(template ?? null), (_key, value: unknown) => {
    if (typeof value !== 'string') return value
    // Runs for a lone placeholder too, although its text is then unused, because textAt also does
    // the counting.
    const text = value.replace(/\{\{ *([\w.-]+) *\}\}/g, (_all, path: string) => textAt(path))
    const wholePath = value.match(/^\{\{ *([\w.-]+) *\}\}$/)?.[1]
    // With a total of 12.5, "{{order.total}}" gives the number 12.5 and "Total: {{order.total}}"
    // gives the text "Total: 12.5". A lone placeholder without a value removes its key.
    return wholePath ? valueAt(scope, wholePath) : text
  })
}

/** The event's data is under `data`, and under the first word of its type: `order.total`. */
function scopeOf({ event, extension }: RunContext) {
  // For order.paid, `order` is the object at data.order if there is one, else the data itself. Its
  // `total` comes from total_amount or amount, unless the record has a total of its own.
  const [subject = 'data'] = event.type.split('.')
  const subjectValue = valueAt(event.data, subject)
  const record = typeof subjectValue === 'object' && subjectValue !== null ? subjectValue : event.data
  const total = valueAt(record, 'total_amount') ?? valueAt(record, 'amount')
  return {
    [subject]: { total, ...record },
    data: event.data,
    event,
    config: extension.config,
  }
}

async function notify(step: z.output<typeof notifyStep>, scope: object, { backend, event, log }: RunContext) {
  // A provider of e-mail that itself notified by e-mail would never end.
  if (!EXTENSION_TRIGGER_EVENTS.includes(event.type)) throw new RunFailure('Only a store event can notify.')
  const field = step.channel === 'email' ? 'email' : 'phone'
  const isCustomer = event.type.startsWith('customer.')
  // The left join still returns the store when no customer matches, and c.store_id keeps another
  // store's customer from being found. An id that isn't a GUID becomes null, since the cast to
  // uuid would fail on it.
  const [eventStore] = await backend.database.query<{
    name: string
    store: string | null
    customer: string | null
  }>(
    `select s.store_name as name, s.${field} as store, c.${field} as customer
     from stores s left join customers c on c.store_id = s.id and c.id = $2::uuid where s.id = $1`,
    [event.store_id, z.guid().safeParse(valueAt(event.data, isCustomer ? 'id' : 'customer_id')).data ?? null],
  )
  // Later parts win: a step that names a template and its own subject keeps the template's message
  // under that subject.
  const message = { subject: '{{store.name}}', ...(step.template && TEMPLATES[step.template]), ...step }
  const words = { ...scope, store: { ...event.data, name: eventStore?.name } }
  const [subject, text] = [message.subject, message.message].map((part) => String(fill(part, words) ?? ''))
  // A test stops here, after the texts are filled in and before anything is queued.
  if (event.environment === 'sandbox') return log(`Would notify the ${step.to} by ${step.channel}: ${text}`)
  const to =
    step.to === 'store'
      ? eventStore?.store
      : (valueAt(event.data, `customer_${field}`) ?? eventStore?.customer)
  // A missing address is no fault of the recipe, so the run counts as skipped.
  if (!to) throw new RunFailure(`The ${step.to} has no ${field} to be notified at.`, 'skipped')
  await backend.database.query(
    step.channel === 'email'
      ? 'select app.queue_customer_message($1, $2::text::jsonb)'
      : `select app.enqueue('extensions.text', $2::text::jsonb, store => $1)`,
    [event.store_id, JSON.stringify({ to, subject, text: text?.split(/\n{2,}/) })],
  )
  log(`Queued the ${step.channel} to the ${step.to}`)
}

export async function runRecipe(context: RunContext): Promise<unknown> {
  let scope: object = scopeOf(context)
  for (const step of readRecipe(context.extension.definition)) {
    if (step.type === 'return') return fill(step.value, scope)
    if (step.type === 'notify') await notify(step, scope, context)
    else if (step.type === 'condition') {
      // A condition that doesn't hold ends the run as skipped, which checkOrder accepts as a pass
      // for a recipe.
      if (!holds(step.when, scope)) throw new RunFailure(`Stopped: ${step.when} does not hold`, 'skipped')
    } else {
      const { ok, status, text } = await context.network.fetch(fill(step, scope))
      context.log(`The request was answered with status ${status}`)
      if (!ok) throw new RunFailure(`The request failed with status ${status}: ${text.slice(0, 200)}`)
      // An answer that isn't JSON is kept as text. A later http step replaces `response`, so just
      // the latest answer can be read.
      scope = { ...scope, response: await new Response(text).json().catch(() => text) }
    }
  }
  return { ok: true }
}
