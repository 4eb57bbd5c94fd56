import { Printer, Search } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { Link } from 'react-router'
import { isPrintingAvailable } from '@/devices/receipt-transport'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { nativeAppsPhrase } from '@/foundation/runtime/shell-kind'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { formatCount } from '@/foundation/text/plural'
import { getPrinterSettings, updatePrinterSettings } from '@/services/settings/store-settings-service'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Checkbox } from '@/ui/checkbox'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { Textarea } from '@/ui/textarea'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { ReadOnlyNotice } from '../read-only'
import { SectionHeading } from '../section-heading'
import { SectionSkeleton } from '../section-skeleton'
import { type PrinterSettingsForm, toPrinterForm, toPrinterRow } from './printer-form'
import { usePrinters } from './use-printers'

const PAPER_SIZES = [
  { value: '58mm', label: '58mm' },
  { value: '80mm', label: '80mm' },
  { value: 'a4', label: 'A4' },
]

const MARGINS = [
  ['top', 'Top'],
  ['bottom', 'Bottom'],
  ['left', 'Left'],
  ['right', 'Right'],
] as const

const CHOICES = [
  ['printLogo', 'Print store logo on receipt'],
  ['printQRCode', 'Print QR code on receipt'],
  ['printBarcode', 'Print barcode on receipt'],
  ['autoprint', 'Automatically print receipt after sale'],
] as const

const SAVE_FAILED = 'Failed to save settings'
const NO_PRINTERS = 'No printers detected – click "Detect Printers"'

/** Which printer the tills of the store print on, and what they print. */
export function PrinterSettingsTab() {
  const { hasStore, isLoading } = useCurrentStore()
  const { hasPermission, loading } = usePermissions()
  // The others may still try a printer.
  const maySave = hasPermission(PERMISSIONS.MANAGE_SETTINGS)
  const platformName = usePlatformDisplayName()
  const stored = useStoreQuery(['printer-settings'], getPrinterSettings, { staleTime: 0, gcTime: 0 })
  const [draft, setDraft] = useState<PrinterSettingsForm | null>(null)
  const { printers, detecting, testing, detect, testPrint } = usePrinters()
  const { confirm, dialog } = useConfirmDialog()
  const save = useStoreMutation({
    mutationFn: (store, sent: PrinterSettingsForm) => updatePrinterSettings(store, toPrinterRow(sent)),
    onSuccess: async (_, sent) => {
      const { isSuccess } = await stored.refetch()
      // Keep the draft if the refetch failed or it was edited during the request.
      if (isSuccess) setDraft((now) => (now === sent ? null : now))
    },
    successToast: 'Printer settings saved successfully',
    errorToast: (error) => ({ title: SAVE_FAILED, description: getErrorMessage(error, SAVE_FAILED) }),
  })
  const saved = toPrinterForm(stored.data?.[0])
  const form = draft ?? saved
  const isDirty = JSON.stringify(form) !== JSON.stringify(saved)
  useUnsavedChangesGuard(isDirty)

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
  if (stored.isLoading) return <SectionSkeleton cards={2} />
  if (!stored.data) {
    return (
      <FailedState
        title="Failed to load settings"
        error={stored.error?.message}
        onRetry={() => void stored.refetch()}
        retrying={stored.isFetching}
      />
    )
  }

  const change = (changes: Partial<PrinterSettingsForm>) => setDraft({ ...form, ...changes })
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    const confirmed = await confirm({
      title: 'Save changes to printer settings?',
      message: 'Your receipt printer settings and preferences will be updated.',
      confirmLabel: 'Save',
    })
    if (confirmed) save.mutate(form)
  }

  const hasPrinting = isPrintingAvailable()
  const isUnlisted = form.defaultPrinter !== '' && printers.length === 0
  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      <SectionHeading
        title="Printer Settings"
        description="Configure receipt printer settings and preferences."
        actions={
          <>
            <Button disabled={save.isPending} onClick={() => setDraft(null)}>
              Reset
            </Button>
            <Button type="submit" variant="primary" disabled={!isDirty || !maySave} busy={save.isPending}>
              Save Changes
            </Button>
          </>
        }
      />
      {save.isError && <Notice tone="danger">{getErrorMessage(save.error, SAVE_FAILED)}</Notice>}
      {!maySave && !loading && <ReadOnlyNotice />}
      {isDirty && maySave && <Notice tone="warning">You have unsaved changes</Notice>}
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
                  ? `Saved default printer: ${form.defaultPrinter}. Detect printers to validate or change.`
                  : undefined
              }
            >
              <div className="flex gap-2">
                <Select
                  aria-label="Default Printer"
                  disabled={!hasPrinting || printers.length === 0}
                  value={printers.length === 0 ? '' : form.defaultPrinter}
                  onValueChange={(defaultPrinter) => change({ defaultPrinter })}
                  options={[
                    { value: '', label: printers.length === 0 ? NO_PRINTERS : 'Select Printer' },
                    ...printers.map(({ id, name }) => ({ value: id, label: name })),
                  ]}
                />
                <Button
                  disabled={form.defaultPrinter === ''}
                  busy={testing}
                  onClick={() => testPrint(form.defaultPrinter)}
                >
                  {testing ? 'Printing...' : 'Test Print'}
                </Button>
              </div>
            </Field>
            <Field label="Printer Address">
              <Input
                placeholder="IP address or printer name"
                value={form.printerAddress}
                onValueChange={(printerAddress) => change({ printerAddress })}
              />
            </Field>
            <Field label="Paper Size">
              <Select
                options={PAPER_SIZES}
                value={form.paperSize}
                onValueChange={(paperSize) => change({ paperSize })}
              />
            </Field>
            <Field label="Number of Copies">
              <Input
                type="number"
                min={1}
                max={5}
                value={form.copies}
                onValueChange={(copies) => change({ copies })}
              />
            </Field>
            <Field label="Receipt Footer">
              <Textarea rows={2} value={form.footer} onValueChange={(footer) => change({ footer })} />
            </Field>
            <fieldset>
              <legend className="mb-1.5 font-medium text-ink text-sm">Margins (mm)</legend>
              <div className="grid grid-cols-4 gap-2">
                {MARGINS.map(([side, label]) => (
                  <Field key={side} label={<span className="font-normal text-ink-soft">{label}</span>}>
                    <Input
                      type="number"
                      min={0}
                      step="any"
                      value={form.margins[side]}
                      onValueChange={(margin) => change({ margins: { ...form.margins, [side]: margin } })}
                    />
                  </Field>
                ))}
              </div>
            </fieldset>
          </div>
          <div className="grid gap-2 md:grid-cols-2">
            {CHOICES.map(([choice, label]) => (
              <Checkbox
                key={choice}
                label={label}
                checked={form[choice]}
                onCheckedChange={(isOn) => change({ [choice]: isOn })}
              />
            ))}
          </div>
        </div>
      </Card>
      {dialog}
    </form>
  )
}
