/*
 * Lets somebody receive units one code at a time and lists those already there. Each way in, be it
 * Enter, the Add button, a hardware scan or the camera, leads to `receive`, which empties the box,
 * turns the scanner off and passes the code to `useUnits`. That hook decides between storing the
 * unit at once and keeping its code in the form, and reports the outcome in toasts. The table
 * below shows the units it returns, page by page.
 */
import { Trash2 } from 'lucide-react'
import { CameraScanButton } from '@/shared/camera-scan-button'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Notice } from '@/ui/notice'
import { Table, TableCell, TableHeading } from '@/ui/table'
import { ScannerToggle } from './scanner-toggle'
import { useScannerSwitch } from './use-scanner-switch'
import { type ListedUnit, useUnits } from './use-units'

const BARCODES_PER_PAGE = 10

/**
 * A status that is missing here gets the warning tone.
 */
const TONES = new Map<string, Tone>([
  ['available', 'success'],
  ['sold', 'neutral'],
  ['damaged', 'danger'],
])

/** The two editors' wording differs slightly. */
export interface UnitWords {
  heading: string
  scannerOn: string
  scannerOff: string
  /**
   * Shown only while the scanner is on and no code is coming in.
   */
  ready: string
  /**
   * Gets the length of the whole list, so sold and damaged units count too, not just the available
   * ones.
   */
  listed: (count: number) => string
  /**
   * Gets the code as it is listed, which may differ in capitals from what was typed. `useUnits`
   * puts a full stop and some advice after the text, so it needs no full stop of its own.
   */
  duplicate: (code: string) => string
}

export interface UnitReceiverProps {
  storeId: string | null
  /** The saved variant; without one the codes stay in the form. */
  variantId: string | undefined
  /**
   * Listed and changed only while there is no saved variant; otherwise the units come from the
   * backend.
   */
  codes: readonly string[]
  /**
   * Takes a function of the current codes instead of a finished list, so that a change builds on
   * the codes held at that moment.
   */
  onCodesChange: (change: (codes: readonly string[]) => string[]) => void
  /** The code being typed, which the form holds. */
  text: string
  onTextChange: (text: string) => void
  /**
   * The form's own complaint about the box. Refused codes don't appear here but in toasts.
   */
  error: string | undefined
  words: UnitWords
}

/** Receives units by their individual barcodes: typed, scanned or read by the camera. */
export function UnitReceiver({ words, text, onTextChange, error, ...owner }: UnitReceiverProps) {
  // `owner` carries the store, the variant and the codes with their setter, which the hook needs
  // to choose where units are kept.
  const { units, isLoading, isError, refetch, addScannedUnit, removeScannedUnit } = useUnits({
    ...owner,
    describeDuplicate: words.duplicate,
  })
  // The arrow function puts off the call until a scan arrives: `receive` itself uses `scanner`,
  // which doesn't exist yet while this line runs.
  const scanner = useScannerSwitch((code) => receive(code))

  function receive(code: string) {
    // A refused code too: the next scan would be joined to it.
    onTextChange('')
    // A typed code or one from the camera doesn't pass through the scanner's own handler, so the
    // switch has to be turned off here.
    scanner.switchOff()
    // Not awaited: the box is free for the next code while this one is being stored, and
    // `addScannedUnit` tells the outcome itself.
    void addScannedUnit(code)
  }

  return (
    <div className="flex flex-col gap-3 rounded-lg border border-line bg-canvas p-4">
      <Field label={words.heading} error={error}>
        <div className="flex gap-2 max-sm:flex-wrap">
          <Input
            {...scanner.fieldProps}
            value={text}
            onValueChange={onTextChange}
            placeholder="Scan or enter barcode"
            autoComplete="off"
            className={cn('font-mono sm:flex-1', scanner.isScanning && 'border-success ring-1 ring-success')}
            onKeyDown={(event) => {
              // Enter adds the unit and must not submit a surrounding form. An empty box goes the
              // same way, and `addScannedUnit` answers it with an error.
              if (event.key !== 'Enter') return
              event.preventDefault()
              receive(text)
            }}
          />
          <Button className="max-sm:flex-1" onClick={() => receive(text)}>
            Add
          </Button>
          <ScannerToggle
            isOn={scanner.isOn}
            onToggle={scanner.toggle}
            onLabel={words.scannerOn}
            offLabel={words.scannerOff}
          />
          <CameraScanButton compact onScan={receive} />
        </div>
      </Field>
      {scanner.isOn && !scanner.isScanning && (
        <p role="status" className="text-sm text-success-ink">
          {words.ready}
        </p>
      )}
      <p className="font-medium text-ink text-sm">{words.listed(units.length)}</p>
      {isLoading ? (
        <p className="text-ink-faint text-sm">Loading barcodes...</p>
      ) : isError ? (
        <Notice
          tone="danger"
          action={
            <Button size="sm" onClick={() => refetch()}>
              Try again
            </Button>
          }
        >
          The barcodes could not be loaded.
        </Notice>
      ) : units.length === 0 ? (
        <p className="text-ink-soft text-sm">No barcodes scanned yet. Scan or enter barcodes to add stock.</p>
      ) : (
        <>
          {owner.variantId && (
            <p className="text-ink-soft text-sm">
              A piece that came before today counts as lost when you remove it. To correct its code, add the
              right one first, then remove the wrong one.
            </p>
          )}
          <UnitTable units={units} onRemove={removeScannedUnit} />
        </>
      )}
    </div>
  )
}

interface UnitTableProps {
  units: readonly ListedUnit[]
  /**
   * Offered only for available units, the same condition that `removeScannedUnit` checks again.
   */
  onRemove: (unit: ListedUnit) => void
}

function UnitTable({ units, onRemove }: UnitTableProps) {
  const list = useListState({ filters: {}, pageSize: BARCODES_PER_PAGE })
  // `first` is the number of the page's first unit, counted from one over the whole list. With 23
  // units and 10 per page, the third page numbers its rows 21 to 23.
  const { page, pages, first, last } = list.rangeOf(units.length)
  return (
    <>
      <div className="max-h-104 overflow-y-auto rounded-lg border border-line bg-surface">
        <Table className="max-sm:text-xs [&_td]:h-9 [&_td]:py-0 max-sm:[&_:is(td,th)]:px-1.5!">
          <thead>
            <tr>
              <TableHeading>#</TableHeading>
              <TableHeading>Barcode</TableHeading>
              <TableHeading>Status</TableHeading>
              <TableHeading>Action</TableHeading>
            </tr>
          </thead>
          <tbody>
            {list.pageOf(units).map((unit, at) => (
              <tr key={unit.id}>
                <TableCell className="text-ink-faint tabular-nums">{first + at}</TableCell>
                <TableCell className="break-all font-mono">{unit.barcode}</TableCell>
                <TableCell>
                  <Badge tone={TONES.get(unit.status) ?? 'warning'}>{unit.status}</Badge>
                </TableCell>
                <TableCell>
                  {unit.status === 'available' && (
                    <IconButton
                      size="sm"
                      label="Remove barcode"
                      icon={<Trash2 />}
                      onClick={() => onRemove(unit)}
                    />
                  )}
                </TableCell>
              </tr>
            ))}
          </tbody>
        </Table>
      </div>
      {pages > 1 && (
        <div className="flex flex-wrap items-center justify-end gap-2">
          <p className="mr-auto text-ink-soft text-sm tabular-nums">
            {`Showing ${first} to ${last} of ${units.length}`}
          </p>
          <Button size="sm" disabled={page === 1} onClick={() => list.setPage(page - 1)}>
            Previous
          </Button>
          <Button size="sm" disabled={page === pages} onClick={() => list.setPage(page + 1)}>
            Next
          </Button>
        </div>
      )}
    </>
  )
}
