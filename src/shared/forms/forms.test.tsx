// @vitest-environment happy-dom
import { notifyManager, QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, useState } from 'react'
import { useFieldArray } from 'react-hook-form'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import {
  CheckboxField,
  MoneyField,
  NumberField,
  SelectField,
  SwitchField,
  TextField,
} from '@/shared/forms/fields'
import { Form, InnerForm } from '@/shared/forms/form'
import { FormDialog } from '@/shared/forms/form-dialog'
import { answerConflicts, mergedEdits } from '@/shared/forms/merged-edits'
import {
  emailAddress,
  moneyAmount,
  optionalMoneyAmount,
  optionalText,
  requiredNumber,
  requiredText,
} from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Input } from '@/ui/input'
import { click, find, press, render, type } from '@/ui/testing/render'
import { takeToasts, watchWithdrawal } from '@/ui/toast'
import { startLeaveGuard } from '@/ui/use-leave-guard'

// React Query hands out its notifications in a timeout by default. As microtasks they arrive while
// an awaited `act` is still running, so the assertions after it see the updated screen.
notifyManager.setScheduler(queueMicrotask)
// Empties the list of toasts, so that one left by an earlier test isn't counted in the next.
beforeEach(() => void takeToasts())

/**
 * Finds a field the way a user does, by its label, with a required mark in the text ignored. It
 * throws on an unknown label, so a misspelt one fails by name and not as a null further on.
 */
function input(label: string): HTMLInputElement {
  const names = [...document.querySelectorAll('label')]
  const id = names.find((one) => one.textContent?.replace(' *', '') === label)?.htmlFor
  const element = document.getElementById(id ?? '')
  if (!(element instanceof HTMLInputElement)) throw new Error(`No field "${label}"`)
  return element
}
/**
 * The text replaces what the field held: “1,200.50” filled in over “1.200” is saved as 1200.5, and
 * '' empties the field.
 */
async function fill(label: string, text: string) {
  await act(async () => input(label).focus())
  await type(text)
}
/**
 * requestSubmit fires the submit event, which a form's own `submit()` would skip, and with it the
 * handler under test. It takes the first form in the document.
 */
const submit = () => act(async () => document.querySelector('form')?.requestSubmit())
/**
 * In document order, so a comparison with a list also checks the order on screen.
 */
const errors = () => [...document.querySelectorAll('[role=alert]')].map((one) => one.textContent)

/**
 * A promise that the test settles by hand, to look at the form during a save. The executor runs at
 * once, so the placeholders in `settle` are already replaced when it is spread into the result.
 */
function deferred() {
  const settle = { resolve: () => {}, reject: (_: Error) => {} }
  const promise = new Promise<void>((resolve, reject) => Object.assign(settle, { resolve, reject }))
  return { ...settle, promise }
}

/**
 * `lines` comes before `customer` here, while the dialog shows the customer first. That way the
 * tests can tell the order on screen from the order of the schema.
 */
const invoiceSchema = z.object({
  lines: z.array(z.object({ quantity: requiredNumber('How many?'), price: moneyAmount('Enter a price') })),
  customer: requiredText('Customer is required'),
  terms: z.enum(['now', 'net30']),
  send: z.boolean(),
})

function InvoiceDialog({ save }: { save: (invoice: z.output<typeof invoiceSchema>) => Promise<void> }) {
  // The mutation reports a failed save under this title; the form must then not report it a second
  // time.
  const mutation = useAppMutation({ mutationFn: save, errorToast: 'Could not save' })
  const form = useZodForm({
    schema: invoiceSchema,
    defaultValues: { lines: [{ quantity: 1, price: '' }], customer: '', terms: 'now', send: false },
    onSubmit: mutation.mutateAsync,
  })
  // An added line has a price but no quantity, the reverse of the first line, so after one click
  // each line lacks something else.
  const lines = useFieldArray({ control: form.control, name: 'lines' })
  return (
    <FormDialog form={form} title="Invoice" submitLabel="Save" pendingLabel="Saving..." onClose={() => {}}>
      <TextField form={form} name="customer" label="Customer" />
      {lines.fields.map((line, at) => (
        <div key={line.id}>
          <NumberField form={form} name={`lines.${at}.quantity`} label={`Quantity ${at}`} />
          <MoneyField form={form} name={`lines.${at}.price`} label={`Price ${at}`} />
        </div>
      ))}
      <button type="button" onClick={() => lines.append({ quantity: null, price: '5' })}>
        Add line
      </button>
      <SelectField form={form} name="terms" label="Terms" options={[{ value: 'now', label: 'Now' }]} />
      <CheckboxField form={form} name="send" label="Send" />
    </FormDialog>
  )
}

/**
 * Each opening gets a new client, so no mutation state passes from one test to another.
 */
const openInvoice = (save: () => Promise<void>) =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <InvoiceDialog save={save} />
    </QueryClientProvider>,
  )

test('shows errors on submit, focuses the first on screen, and clears one when its field is edited', async () => {
  const save = vi.fn(async () => {})
  await openInvoice(save)
  await click('button', 'Add line')
  await submit()
  expect(errors()).toEqual(['Customer is required', 'Enter a price', 'How many?'])
  expect(document.activeElement).toBe(input('Customer'))

  // The spaces are there to show that the text is trimmed: the save at the end gets 'Ada'. The
  // error goes on typing alone, before another submit.
  await fill('Customer', ' Ada ')
  expect(errors()).toEqual(['Enter a price', 'How many?'])
  await submit()
  expect(document.activeElement).toBe(input('Price 0'))
  expect(save).not.toHaveBeenCalled()

  // Three decimals could be a thousand or a fraction, so the text is refused, with the message of
  // MoneyField in place of the schema's “Enter a price”.
  await fill('Price 0', '1.200')
  await submit()
  expect(errors()).toEqual(['Write “1.200” as a plain number, such as 1250 or 12.50', 'How many?'])

  // Here the comma can only separate thousands, so the amount is read as 1200.5.
  await fill('Price 0', '1,200.50')
  await fill('Quantity 1', '3')
  await submit()
  expect(save).toHaveBeenCalledExactlyOnceWith({
    customer: 'Ada',
    terms: 'now',
    send: false,
    lines: [
      { quantity: 1, price: 1200.5 },
      { quantity: 3, price: 5 },
    ],
  })
})

test('submits once at a time, and after a failure says so once and keeps the values', async () => {
  const request = deferred()
  const save = vi.fn(() => request.promise)
  await openInvoice(save)
  await fill('Customer', 'Ada')
  await fill('Price 0', '2')
  await submit()
  // The first save is still waiting for `request`, so this submit must not start another.
  await submit()
  expect(save).toHaveBeenCalledOnce()
  expect(document.body.textContent).toContain('Saving...')

  await act(async () => request.reject(new Error('The period is closed')))
  // The list is compared as a whole: a second toast from the form, on top of that of the mutation,
  // would fail here.
  expect(takeToasts()).toEqual([
    { title: 'Could not save', description: 'The period is closed', variant: 'destructive' },
  ])
  expect(input('Customer').value).toBe('Ada')
  // Shows that a failure lets the form be sent again. The promise is already rejected, so this
  // save fails too; its toast is dropped before the next test.
  await submit()
  expect(save).toHaveBeenCalledTimes(2)
})

test('going back from the question about a colleague’s edit is reported as no failure', async () => {
  const record = { note: 'seen' }
  await openInvoice(async () => {
    // The note was 'seen', this edit makes it 'mine' and the second read finds 'theirs', so both
    // sides changed it and there is something to ask.
    await mergedEdits({ note: 'mine' }, record, async () => ({ note: 'theirs' }))
  })
  await fill('Customer', 'Ada')
  await fill('Price 0', '2')
  await submit()
  // Not even the mutation's “Could not save” may appear, although nothing was saved.
  expect(takeToasts()).toEqual([])
  expect(input('Customer').value).toBe('Ada')
})

// Both sides changed `value`, from 50 to 10 here and to 80 there, and the answer keeps 80. The new
// `type` has to go with it, or the 80 would turn into a percentage. `name` was changed only here,
// so it is still written.
test('whoever keeps a colleague’s amount keeps what it is an amount of', async () => {
  onTestFinished(answerConflicts(async () => 'theirs'))
  const seen = { type: 'fixed', value: 50, name: 'Sale' }
  const edits = { type: 'percentage', value: 10, name: 'May' }
  const readAgain = async () => ({ ...seen, value: 80 })
  expect(await mergedEdits(edits, seen, readAgain, ['type', 'value'])).toEqual({ name: 'May' })
})

/**
 * The tag lives in a state of its own, outside the form's values, so the schema can't notice that
 * it is unfinished. `data-waits-for` names the button that must be pressed first, and is absent
 * while the field is empty.
 */
function TagForm({ save }: { save: () => void }) {
  const [tag, setTag] = useState('')
  const form = useZodForm({ schema: z.object({}), defaultValues: {}, onSubmit: save })
  return (
    <form onSubmit={form.submit}>
      <Input aria-label="Tag" value={tag} onValueChange={setTag} data-waits-for={tag ? 'Add' : undefined} />
      <Button onClick={() => setTag('')}>Add</Button>
    </form>
  )
}

test('what is typed beside a button of its own isn’t left out unnoticed, and the notice goes with the next save', async () => {
  const save = vi.fn()
  await render(<TagForm save={save} />)
  const withdraw = vi.fn()
  onTestFinished(watchWithdrawal(withdraw))
  const tag = find('input', 'Tag')
  tag.focus()
  await type('sale')
  // Takes the focus away first, so that finding it there again proves that the submit moved it.
  tag.blur()
  await submit()
  expect(save).not.toHaveBeenCalled()
  expect(takeToasts()).toMatchObject([{ title: expect.stringContaining('press “Add” for “sale”') }])
  expect(document.activeElement).toBe(tag)
  expect(withdraw).not.toHaveBeenCalled()

  // Adding empties the field and with it the `data-waits-for`, so the next submit goes through and
  // withdraws the notice.
  await click('button', 'Add')
  await submit()
  expect(save).toHaveBeenCalledOnce()
  expect(withdraw).toHaveBeenCalledOnce()
})

test('marks what a dialog cannot be sent without', async () => {
  await openInvoice(async () => {})
  await click('button', 'Add line')
  // The mark stands beside the label and not inside it, so it is looked for in the next sibling.
  const marked = [...document.querySelectorAll('label')].filter(
    (one) => one.nextSibling?.textContent === ' *',
  )
  // “Quantity 0” is marked although it holds 1, because the schema is asked about the blank value
  // and not the current one. “Terms” is missing since its only option is never blank, and “Send”
  // since a checkbox gets no mark.
  expect(marked.map((one) => one.textContent)).toEqual([
    'Customer',
    'Quantity 0',
    'Price 0',
    'Quantity 1',
    'Price 1',
  ])
})

/**
 * With `keeps` the dialog gets `guarded={false}`, which tells FormDialog that the owner keeps the
 * text, so it doesn't count as unsaved.
 */
function CustomerDialog({ onClose, keeps }: { onClose: () => void; keeps?: boolean }) {
  const form = useZodForm({
    schema: z.object({ name: z.string() }),
    defaultValues: { name: '' },
    onSubmit: async () => {},
  })
  return (
    <FormDialog
      form={form}
      title="Customer"
      submitLabel="Save"
      guarded={keeps ? false : undefined}
      onClose={onClose}
    >
      <TextField form={form} name="name" label="Name" />
    </FormDialog>
  )
}

test('Enter that is held since it opened a form doesn’t send it unread', async () => {
  await render(<CustomerDialog onClose={() => undefined} />)
  const enter = { key: 'Enter', bubbles: true, cancelable: true }
  // dispatchEvent returns false when a handler called preventDefault, which needs a cancelable
  // event. So false stands for a key that was held back and true for one that went through.
  const isTaken = (repeat: boolean) =>
    input('Name').dispatchEvent(new KeyboardEvent('keydown', { ...enter, repeat }))
  // `repeat` is what the browser sets while a key is held down: that Enter is stopped, a fresh
  // press isn't.
  expect([isTaken(true), isTaken(false)]).toEqual([false, true])
})

test('Escape asks before it drops what was typed', async () => {
  const onClose = vi.fn()
  await render(<CustomerDialog onClose={onClose} />)
  await fill('Name', 'Ada')
  await press('Escape')
  // A second press doesn't count as consent: the dialog is still open and the text still there.
  // After the third press the question is answered with its button.
  await press('Escape')
  expect(onClose).not.toHaveBeenCalled()
  expect(input('Name').value).toBe('Ada')
  await press('Escape')
  await click('button', 'Discard changes')
  expect(onClose).toHaveBeenCalledOnce()
})

test('Escape asks nothing where the form keeps what was typed', async () => {
  const onClose = vi.fn()
  await render(<CustomerDialog keeps onClose={onClose} />)
  await fill('Name', 'Ada')
  await press('Escape')
  // One press is enough here, with the same text typed as in the test before.
  expect(onClose).toHaveBeenCalledOnce()
})

/**
 * Closing this dialog loses nothing by its own account, but leaving the page would, so the two
 * have to be guarded apart.
 */
function KeptNote() {
  const form = useZodForm({
    schema: z.object({ text: z.string() }),
    defaultValues: { text: '' },
    onSubmit: async () => {},
  })
  return (
    <FormDialog form={form} title="Note" submitLabel="Save" guarded={false} onClose={() => {}}>
      <TextField form={form} name="text" label="Text" />
    </FormDialog>
  )
}

test('a link and a reload ask before they drop typed text, also from a dialog that may be closed with it', async () => {
  startLeaveGuard()
  // Answers the question with “stay”.
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  await render(<KeptNote />)
  // Returns false if the page asked to stay, because that is done by cancelling the event.
  const reloads = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  // Nothing is typed yet, so there is nothing to ask about.
  expect(reloads()).toBe(true)
  await fill('Text', 'Half a page')
  expect(reloads()).toBe(false)
  const link = Object.assign(document.createElement('a'), { href: '/elsewhere' })
  // The link must be in the document for its click to bubble up to a listener there.
  document.body.append(link)
  expect(link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))).toBe(false)
  // The one call is for the link; the reload asks by way of its event and doesn't call `confirm`.
  expect(confirm).toHaveBeenCalledOnce()
  vi.unstubAllGlobals()
})

/**
 * Only `name` must be filled in; the others are there to change independently of it.
 */
const settingsSchema = z.object({ name: requiredText('Required'), city: z.string(), open: z.boolean() })
type Settings = z.input<typeof settingsSchema>
/**
 * Set on each render of SettingsForm. Tests call it to change the stored values from outside, as a
 * fresh read from the server would.
 */
let store: (settings: Settings) => void

function SettingsForm({ save }: { save: (settings: Settings) => unknown }) {
  const [values, setValues] = useState({ name: 'Corner', city: 'Oslo', open: false })
  store = setValues
  // Passes `values` and not `defaultValues`, since this form has to follow what is stored after it
  // was opened.
  const form = useZodForm({ schema: settingsSchema, values, onSubmit: save })
  return (
    <Form form={form}>
      <TextField form={form} name="name" label="Name" />
      <TextField form={form} name="city" label="City" />
      <SwitchField form={form} name="open" label="Open" />
      <button type="button" onClick={form.discard}>
        Discard
      </button>
      <output>{form.formState.isDirty ? 'dirty' : 'clean'}</output>
    </Form>
  )
}
const settings = () => [
  input('Name').value,
  input('City').value,
  document.querySelector('output')?.textContent,
]

// The name was edited, so the new one from outside doesn't replace it; the city wasn't, so it
// follows. Discarding then leads to 'Theirs', the latest stored name, and not to 'Corner', with
// which the form opened.
test('a settings form follows the stored values except where it was edited', async () => {
  await render(<SettingsForm save={() => {}} />)
  await fill('Name', 'Mine')
  await act(async () => store({ name: 'Theirs', city: 'Bergen', open: false }))
  expect(settings()).toEqual(['Mine', 'Bergen', 'dirty'])
  await click('button', 'Discard')
  expect(settings()).toEqual(['Theirs', 'Bergen', 'clean'])
})

test.each([
  ['is clean after a save', null, ['Mine', 'Oslo', 'clean']],
  ['keeps an edit made during the save as unsaved', 'Bergen', ['Mine', 'Bergen', 'dirty']],
])('a settings form %s', async (_, city, expected) => {
  const request = deferred()
  // The stored values change only once the request is done, and to what was sent, not to what the
  // form holds by then.
  await render(<SettingsForm save={(sent) => request.promise.then(() => store(sent))} />)
  await fill('Name', 'Mine')
  await submit()
  // Typed after the submit, so 'Oslo' is what was sent and stored. 'Bergen' differs from it and
  // has to stay on screen as an unsaved edit.
  if (city) await fill('City', city)
  await act(async () => request.resolve())
  expect(settings()).toEqual(expected)
})

test('what a colleague changed and a save brings along is no edit of this form', async () => {
  const reload = deferred()
  const save = (sent: Settings) => {
    // The new values arrive while the submit is still running, with a city that was never typed
    // here. Taken for an edit, it would leave the form dirty after a save.
    store({ ...sent, city: 'Bergen' })
    return reload.promise
  }
  await render(<SettingsForm save={save} />)
  await fill('Name', 'Mine')
  await submit()
  await act(async () => reload.resolve())
  expect(settings()).toEqual(['Mine', 'Bergen', 'clean'])
})

// This save is a plain function and no mutation, so no one else shows the error; the form has to
// do it itself and keep the edit.
test('a failure that no mutation reported is not swallowed', async () => {
  await render(<SettingsForm save={() => Promise.reject(new Error('Broken'))} />)
  await fill('Name', 'Mine')
  await submit()
  expect(takeToasts()).toMatchObject([{ description: 'Broken', variant: 'destructive' }])
  expect(settings()).toEqual(['Mine', 'Oslo', 'dirty'])
})

interface Upload {
  upload: () => Promise<void>
  save: (values: { name: string }) => void
}

function UploadForm({ upload, save }: Upload) {
  const form = useZodForm({
    schema: settingsSchema.pick({ name: true }),
    defaultValues: { name: '' },
    // The name starts as '', which the schema refuses. The save can only succeed if the values are
    // checked after this step, and not before it.
    beforeSubmit: async () => {
      await upload()
      form.setValue('name', 'Uploaded')
    },
    onSubmit: save,
  })
  return <Form form={form}>{form.isSubmitting && <output>Saving</output>}</Form>
}

/**
 * Closing unmounts the form, as an owner does that mounts its dialog only while it is open.
 */
function UploadDialog(props: Upload) {
  const [isOpen, setIsOpen] = useState(true)
  return (
    <>
      {isOpen && <UploadForm {...props} />}
      <button type="button" onClick={() => setIsOpen(false)}>
        Close
      </button>
    </>
  )
}

test('a submit waits for pending work, and saves nothing if the form was closed meanwhile', async () => {
  const save = vi.fn()
  // Not a constant, because `upload` reads the variable on each call: the second submit waits for
  // the second promise.
  let request = deferred()
  await render(<UploadDialog upload={() => request.promise} save={save} />)
  await submit()
  // The form counts as submitting during the upload already, before any save has begun.
  expect(document.querySelector('output')?.textContent).toBe('Saving')
  await act(async () => request.resolve())
  expect(save).toHaveBeenCalledExactlyOnceWith({ name: 'Uploaded' })

  request = deferred()
  await submit()
  await click('button', 'Close')
  await act(async () => request.resolve())
  // Still the one call from the first half: the second upload ended after the form was gone.
  expect(save).toHaveBeenCalledOnce()
})

// The rows cover the edges: blanks become null or “required” and not “invalid”, a 0 counts as
// given and so fails only on “positive”, '1.005' has a decimal too many, and an optional amount of
// '0' is 0 and not null.
test.each<[z.ZodType, unknown, unknown]>([
  [optionalText(), '  ', null],
  [optionalText(z.string().max(2, 'long')), 'abc', 'error: long'],
  [emailAddress('invalid', 'required'), ' ', 'error: required'],
  [emailAddress('invalid', 'required'), 'ada@shop', 'error: invalid'],
  [emailAddress('invalid'), ' ada@shop.io ', 'ada@shop.io'],
  [requiredNumber('required', z.number().positive('positive')), 0, 'error: positive'],
  [moneyAmount('amount'), '1.005', 'error: amount'],
  [moneyAmount('amount'), '-1', 'error: amount'],
  [optionalMoneyAmount('amount'), '', null],
  [optionalMoneyAmount('amount'), 'ten', 'error: amount'],
  [optionalMoneyAmount('amount'), '0', 0],
])('field schema %#', (schema, typed, expected) => {
  // The message gets a prefix, so that an error can't be mistaken for a parsed text of the same
  // wording.
  const { data, error } = schema.safeParse(typed)
  expect(error ? `error: ${error.issues[0]?.message}` : data).toBe(expected)
})

const textSchema = z.object({ text: requiredText('Required') })

/**
 * Both forms share one `save` and one schema, so only the text tells which of them was sent.
 */
function ProductForm({ save }: { save: (values: { text: string }) => void }) {
  const product = useZodForm({ schema: textSchema, defaultValues: { text: '' }, onSubmit: save })
  const unit = useZodForm({ schema: textSchema, defaultValues: { text: '' }, onSubmit: save })
  return (
    <Form form={product}>
      <TextField form={product} name="text" label="Product" />
      <InnerForm form={unit} data-waits-for={unit.watch('text') ? 'Add unit' : undefined}>
        <TextField form={unit} name="text" label="Unit" />
      </InnerForm>
    </Form>
  )
}

test('Enter in an inner form submits only that one, which the outer one doesn’t leave out unnoticed', async () => {
  const save = vi.fn()
  await render(<ProductForm save={save} />)
  await submit()
  expect(document.activeElement).toBe(input('Product'))
  await act(async () => input('Unit').focus())
  await press('Enter')
  // One message for each form: the outer one from the first submit, the inner one from Enter.
  expect(errors()).toEqual(['Required', 'Required'])
  expect(document.activeElement).toBe(input('Unit'))
  await type('box')
  // Sends the outer form while the unit is typed but not added, which has to be refused with a
  // notice.
  await submit()
  expect(takeToasts()).toMatchObject([{ title: expect.stringContaining('press “Add unit” for “box”') }])
  expect(save).not.toHaveBeenCalled()
  await press('Enter')
  // A single call with the unit's text: Enter didn't send the outer form along with it.
  expect(save.mock.calls).toEqual([[{ text: 'box' }]])
})

/**
 * Null is a valid cap, so the schema alone would let a text that can't be read pass as “no cap”.
 * The form is also sent whenever a field loses the focus.
 */
function CapForm({ save }: { save: (values: { cap: number | null }) => void }) {
  const schema = z.object({ cap: z.number().nullable() })
  const form = useZodForm({ schema, values: { cap: 500 }, onSubmit: save })
  return (
    <Form form={form} onBlur={() => form.submit()}>
      <NumberField form={form} name="cap" label="Cap" digits={2} />
    </Form>
  )
}

test.each(['1.250', 'abc'])('a cap typed as “%s” is not saved as none', async (typed) => {
  const save = vi.fn()
  await render(<CapForm save={save} />)
  await fill('Cap', typed)
  // Leaving the field submits once and the next line submits again; neither may save.
  await act(async () => input('Cap').blur())
  await submit()
  expect(save).not.toHaveBeenCalled()
  expect(document.activeElement).toBe(input('Cap'))
  expect(takeToasts()[0]?.title).toContain(typed)

  await fill('Cap', '1250')
  await submit()
  expect(save.mock.lastCall).toEqual([{ cap: 1250 }])
  // An emptied field does mean none, unlike a text that can't be read, so null is saved.
  await fill('Cap', '')
  await submit()
  expect(save.mock.lastCall).toEqual([{ cap: null }])
})

// The check happens in the type checker: an expected error that doesn't occur is itself an error.
// At run time this only calls an empty function.
test('the compiler refuses to submit a field that the service does not take', () => {
  const save: ReturnType<typeof useAppMutation<{ name: string }>>['mutateAsync'] = async () => {}
  // Held in a variable on purpose: TypeScript refuses extra properties of an object literal by
  // itself, but lets them pass from a variable, so here the type of `mutateAsync` has to refuse
  // `note`.
  const values = { name: 'Ann', note: 'Gate code 12' }
  // @ts-expect-error
  void save(values)
})
