/*
 * Shows the form for a store's receipt printer and saves what was edited in it. The stored row
 * goes through toPrinterForm into the form, and on saving through toPrinterRow and editedFields
 * back to the service, so that the edited columns are what is sent. Detecting printers and
 * printing a test run beside this through usePrinters and write nothing to the store; they meet
 * the form only in the default printer field. All hooks run first, then the guards for store and
 * settings, and only then the form is drawn.
 */
import { Printer, Search } from 'lucide-react'
import type { FormEvent } from 'react'
import { useController } from 'react-hook-form'
import { Link } from 'react-router'
import { isPrintingAvailable } from '@/devices/receipt-transport'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { getErrorMessage, isUnanswered } from '@/foundation/backend/backend-errors'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { nativeAppsPhrase } from '@/foundation/runtime/shell-kind'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { formatCount } from '@/foundation/text/plural'
import { getPrinterSettings, updatePrinterSettings } from '@/services/settings/store-settings-service'
import { editedFields } from '@/shared/forms/edited-fields'
import { CheckboxField, NumberField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { SaveBar } from '@/shared/forms/save-bar'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { ReadOnlyNotice } from '@/shared/rights/read-only'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { SectionHeading } from '../section-heading'
import { SectionSkeleton } from '../section-skeleton'
import { type PrinterSettingsForm, printerSchema, toPrinterForm, toPrinterRow } from './printer-form'
import { usePrinters } from './use-printers'

/**
 * The value is what the form holds for the field, the label is only what the select displays.
 */
const PAPER_SIZES = [
  { value: '58mm', label: '58mm' },
  { value: '80mm', label: '80mm' },
  { value: 'a4', label: 'A4' },
]

/**
 * Pairs of form key and label, in the order they are drawn. The same list drives the filling of
 * blank margins before a save, so a side added here is handled in both places. "as const" keeps
 * the keys as literal types, which lets `margins.${side}` pass as a typed field path.
 */
const MARGINS = [
  ['top', 'Top'],
  ['bottom', 'Bottom'],
  ['left', 'Left'],
  ['right', 'Right'],
] as const

/**
 * Each key is the name of a checkbox field in the form, so it has to match the schema; the literal
 * types from "as const" let the compiler check that.
 */
const CHOICES = [
  ['printLogo', 'Print store logo on receipt'],
  ['printQRCode', 'Print QR code on receipt'],
  ['printBarcode', 'Print barcode on receipt'],
  ['autoprint', 'Automatically print receipt after sale'],
] as const

/**
 * Serves as the title of the error toast and as the fallback text handed to getErrorMessage, both
 * there and in the notice above the form.
 */
const SAVE_FAILED = 'Failed to save settings'
/**
 * Label of the empty option while no printer has been detected; it quotes the caption of the
 * button, so the two have to change together.
 */
const NO_PRINTERS = 'No printers detected – click "Detect Printers"'

/** Which printer the tills of the store print on, and what they print. */
export function PrinterSettingsTab() {
  const { hasStore, isLoading } = useCurrentStore()
  // While the permissions load, maySave is not yet a verdict. The read-only notice therefore also
  // waits for loading to end, or it could flash up for someone who may save.
  const { hasPermission, loading } = usePermissions()
  // The others may still try a printer.
  const maySave = hasPermission(PERMISSIONS.MANAGE_SETTINGS)
  const platformName = usePlatformDisplayName()
  // With both times at 0 the answer counts as stale at once and is dropped from the cache when the
  // tab is left. Each visit thus starts from freshly loaded settings, not from a remembered copy
  // that another till may have changed since.
  const storedSettings = useStoreQuery(['printer-settings'], getPrinterSettings, { staleTime: 0, gcTime: 0 })
  // The detected printers live in this component's state: the list is empty on each visit until
  // someone detects, even when a default printer is stored.
  const { printers, detecting, testing, detect, testPrint } = usePrinters()
  const { confirm, dialog } = useConfirmDialog()
  const save = useStoreMutation({
    // The form is turned into a row first, because the comparison is between rows. storedSettings
    // is read when the save runs, so the edits are measured against the latest loaded row. A store
    // without a row is compared with an empty object.
    mutationFn: (store, printerForm: PrinterSettingsForm) =>
      updatePrinterSettings(store, editedFields(toPrinterRow(printerForm), storedSettings.data?.[0] ?? {})),
    invalidates: [['printer-settings']],
    successToast: 'Printer settings saved successfully',
    // The toast passes by, while the notice above the form stays as long as the mutation is in its
    // error state. The notice leaves out errors that isUnanswered recognises; those are reported
    // here alone.
    errorToast: (error) => ({ title: SAVE_FAILED, description: getErrorMessage(error, SAVE_FAILED) }),
  })
  // Without a stored row toPrinterForm gets undefined and supplies the starting values, so a new
  // store sees a filled form. The save is passed as mutateAsync, whose promise lets the form wait
  // for the outcome and learn of a failure; mutate would return nothing to wait for.
  const form = useZodForm({
    schema: printerSchema,
    values: toPrinterForm(storedSettings.data?.[0]),
    // The callback may refer to form although it stands inside the call that creates it, since it
    // runs only on a submit, when the constant has long been set.
    beforeSubmit: async () => {
      // A blank margin is stored as 0, which would otherwise come back as an unsaved change.
      for (const [side] of MARGINS) {
        // Only null is replaced. Margins of null, 3, 0 and 2.5 become 0, 3, 0 and 2.5: the typed
        // zero and the fraction stay as they are.
        if (form.getValues(`margins.${side}`) === null)
          form.setValue(`margins.${side}`, 0, { shouldDirty: true })
      }
    },
    onSubmit: save.mutateAsync,
  })
  // This field is wired by hand because its value is needed outside its own select: the hint shows
  // it, and the test button prints on it, even before it has been saved.
  const { field: defaultPrinter } = useController({ control: form.control, name: 'defaultPrinter' })

  // The guards have to stay below the hooks, as React needs the same hooks in the same order on
  // each render. Their own order matters too: hasStore means little until the store has finished
  // loading.
  if (isLoading) return <SectionSkeleton cards={2} label="Loading store information..." />
  if (!hasStore) {
    return (
      <EmptyState
        icon={<Printer />}
        title="No Store Selected"
        description="Please select a store to manage printer settings."
      />
    )
  }
  // The first load shows the skeleton. A later refetch in the background does not count as
  // isLoading, so it leaves the form and what was typed into it on screen.
  if (storedSettings.isLoading) return <SectionSkeleton cards={2} />
  // The check is for missing data, not for an error. An empty array passes, so a store that has
  // saved nothing yet gets the form, and a failed refetch does not take away a form whose data is
  // still there.
  if (!storedSettings.data) {
    return (
      <FailedState
        title="Failed to load settings"
        error={storedSettings.error?.message}
        onRetry={() => void storedSettings.refetch()}
        retrying={storedSettings.isFetching}
      />
    )
  }

  // Stands between the browser's submit and the form's own: validation, the filling of blank
  // margins and the save begin only after the person has confirmed. Cancelling leaves the typed
  // values untouched.
  const submit = async (event: FormEvent) => {
    // Has to come before the first await. By the time the dialog is answered the browser would
    // already have submitted the form itself and reloaded the page.
    event.preventDefault()
    const isConfirmed = await confirm({
      title: 'Save changes to printer settings?',
      message: 'Your receipt printer settings and preferences will be updated.',
      confirmLabel: 'Save',
    })
    if (isConfirmed) await form.submit()
  }

  // False in a plain browser. It turns off detection and the printer select and brings up the
  // explanation, while the remaining fields can still be filled in for use in the app.
  const hasPrinting = isPrintingAvailable()
  // True when a default is set but nothing has been detected in this visit. With a value of
  // "till-1" and an empty list, the select is given an empty value and shows NO_PRINTERS, so the
  // hint is what tells the person that "till-1" is still set. The form's value is not changed by
  // this.
  const isUnlisted = defaultPrinter.value !== '' && printers.length === 0
  // The right to save decides about the read-only notice and the save bar; detecting and test
  // printing do not ask for it. The dialog element has to be rendered here, or confirm would have
  // nowhere to appear.
  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      <SectionHeading
        title="Printer Settings"
        description="Configure receipt printer settings and preferences."
      />
      {save.isError && !isUnanswered(save.error) && (
        <Notice tone="danger">{getErrorMessage(save.error, SAVE_FAILED)}</Notice>
      )}
      {!maySave && !loading && <ReadOnlyNotice />}
      {!hasPrinting && (
        <Notice title="Printing needs the desktop or mobile app">
          <p>
            {`A web browser cannot send a receipt to a thermal printer. You can save your settings here, and they will be used when you open ${platformName} in ${nativeAppsPhrase()}. Receipts download as a PDF in the browser.`}
          </p>
          <Link
            to="/downloads"
            className="focus-ring tap-around relative mt-1 inline-block rounded-md font-medium text-brand-700 hover:underline"
          >
            Get the app
          </Link>
        </Notice>
      )}
      <Card title="Receipt Printer Configuration">
        <div className="flex flex-col gap-6">
          <div className="flex flex-wrap items-start justify-between gap-3 text-sm">
            <div>
              <h3 className="font-medium text-ink">Detected Printers</h3>
              {!hasPrinting && (
                <p className="text-ink-soft">Open the app to detect printers connected to this device.</p>
              )}
              {printers.length > 0 && (
                <>
                  <p className="text-ink-soft">{`Found ${formatCount(printers.length, 'printer')}:`}</p>
                  <ul className="mt-1 text-ink">
                    {printers.map(({ id, name, isSystemDefault }) => (
                      <li key={id}>{isSystemDefault ? `${name} (system default)` : name}</li>
                    ))}
                  </ul>
                </>
              )}
            </div>
            <Button icon={<Search />} disabled={!hasPrinting} busy={detecting} onClick={detect}>
              {detecting ? 'Detecting...' : 'Detect Printers'}
            </Button>
          </div>
          <div className="grid gap-x-8 gap-y-5 md:grid-cols-2">
            <Field
              label="Default Printer"
              hint={
                isUnlisted
                  ? `Saved default printer: ${defaultPrinter.value}. Detect printers to validate or change.`
                  : undefined
              }
            >
              <div className="flex gap-2">
                <Select
                  aria-label="Default Printer"
                  disabled={!hasPrinting || printers.length === 0}
                  value={printers.length === 0 ? '' : defaultPrinter.value}
                  onValueChange={defaultPrinter.onChange}
                  options={[
                    { value: '', label: printers.length === 0 ? NO_PRINTERS : 'Select Printer' },
                    ...printers.map(({ id, name }) => ({ value: id, label: name })),
                  ]}
                />
                <Button
                  disabled={defaultPrinter.value === ''}
                  busy={testing}
                  onClick={() => testPrint(defaultPrinter.value)}
                >
                  {testing ? 'Printing...' : 'Test Print'}
                </Button>
              </div>
            </Field>
            <TextField
              form={form}
              name="printerAddress"
              label="Printer Address"
              placeholder="IP address or printer name"
            />
            <SelectField form={form} name="paperSize" label="Paper Size" options={PAPER_SIZES} />
            <NumberField form={form} name="copies" label="Number of Copies" min={1} max={5} />
            <TextareaField form={form} name="footer" label="Receipt Footer" rows={2} />
            <fieldset>
              <legend className="mb-1.5 font-medium text-ink text-sm">Margins (mm)</legend>
              <div className="grid grid-cols-4 gap-2">
                {MARGINS.map(([side, label]) => (
                  <NumberField
                    key={side}
                    form={form}
                    name={`margins.${side}`}
                    label={<span className="font-normal text-ink-soft">{label}</span>}
                    min={0}
                    digits={2}
                  />
                ))}
              </div>
            </fieldset>
          </div>
          <div className="grid gap-2 md:grid-cols-2">
            {CHOICES.map(([choice, label]) => (
              <CheckboxField key={choice} form={form} name={choice} label={label} />
            ))}
          </div>
        </div>
      </Card>
      {maySave && <SaveBar form={form} />}
      {dialog}
    </form>
  )
}
