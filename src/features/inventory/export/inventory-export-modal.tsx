/*
 * Shows a dialog for choosing the format, columns and filters of an inventory export, and saves
 * the resulting file. The choices live together in one options state. The products passed in only
 * supply the count on display: the export reads the products again and puts them through the same
 * filters. Then runInventoryExport builds the file, which is saved before the dialog closes.
 */
import { Download } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { saveFile } from '@/foundation/files/save-file'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { getCustomFieldsForEntity } from '@/services/custom-fields'
import { getStoreProducts } from '@/services/products/product-items'
import type { InventoryItem } from '@/services/products/product-records'
import type { Category } from '@/services/taxonomy/category-service'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { RadioGroup } from '@/ui/radio-group'
import { SearchableSelect } from '@/ui/searchable-select'
import { Select } from '@/ui/select'
import { useNotify } from '@/ui/use-notify'
import { customColumn, defaultExportFields, EXPORT_COLUMNS } from './export-columns'
import {
  EXPORT_FORMATS,
  type ExportFilters,
  type ExportFormat,
  filterExportRows,
  runInventoryExport,
} from './inventory-export'

/**
 * The order here is the order of the segments in the dialog.
 */
const FORMATS: ExportFormat[] = ['csv', 'json', 'excel', 'pdf']
const STOCK: { value: ExportFilters['stockFilter']; label: string }[] = [
  { value: 'all', label: 'All Stock Levels' },
  { value: 'in', label: 'In Stock' },
  { value: 'low', label: 'Low Stock' },
  { value: 'out', label: 'Out of Stock' },
]

interface ExportOptions {
  format: ExportFormat
  /**
   * The selection by column key. A key without an entry counts as not selected, both in its
   * checkbox and in the export.
   */
  fields: ReturnType<typeof defaultExportFields>
  filters: ExportFilters
}

/**
 * A function, so that each opened dialog starts with a fresh selection. useState receives it
 * uncalled and runs it for the first render only.
 */
const firstOptions = (): ExportOptions => ({
  format: 'csv',
  fields: defaultExportFields(),
  filters: { categoryId: 'all', stockFilter: 'all' },
})

export interface InventoryExportModalProps {
  storeId: string
  onClose: () => void
  /** The whole catalogue, unfiltered. */
  products: readonly InventoryItem[]
  categories: readonly Category[]
}

/** Exports the catalogue: selects columns, products and the format. */
export function InventoryExportModal({ storeId, onClose, products, categories }: InventoryExportModalProps) {
  const { notifyWarning } = useNotify()
  const timeZone = useStoreTimezone()
  // With a stale time of zero, cached definitions count as outdated at once, so a field that was
  // just added can appear here. Until they have loaded, the list is empty and the dialog offers
  // the fixed columns alone.
  const { data: customFields = [] } = useStoreQuery(
    ['custom-fields', 'products', 'export'],
    (store) => getCustomFieldsForEntity(store, 'products'),
    { staleTime: 0 },
  )
  // Decides whether the cost column exists in this dialog at all.
  const seesCosts = usePermissions().mayDo('see_costs')
  // The cost price is removed before the list is used for the checkboxes and for the export.
  // Without the permission it therefore stays out of the file, even if the selection holds its
  // key. Keep both uses on this list.
  const columns = [...EXPORT_COLUMNS, ...customFields.map(customColumn)].filter(
    ({ key }) => seesCosts || key !== 'cost_price',
  )
  const [options, setOptions] = useState(firstOptions)
  const { format, fields, filters } = options
  // Merges into the latest state, so a change of the format leaves the columns and filters as they
  // are.
  const choose = (changes: Partial<ExportOptions>) => setOptions((now) => ({ ...now, ...changes }))
  // Options are merged one level deep, so the other filter has to be copied here. Choosing "low"
  // while the category is "c1" gives { categoryId: 'c1', stockFilter: 'low' }; without the copy
  // the category would be lost.
  const filter = (changes: Partial<ExportFilters>) => choose({ filters: { ...filters, ...changes } })
  // Holds only the state of the "Select All Fields" box and locks the single checkboxes while it
  // is on. What is exported depends on the fields in the options.
  const [allFields, setAllFields] = useState(false)
  // Serves the count in the footer and on the button, and an empty result disables the export. The
  // file can hold a different number of products, because the export filters a newly read list.
  const items = filterExportRows(products, filters)

  // Reading the products is part of the mutation, so a failed read ends in the same error toast as
  // a failed build, and no file is saved.
  const { mutate: runExport, isPending: isExporting } = useAppMutation({
    mutationFn: async () =>
      runInventoryExport({
        ...{ storeId, format, timeZone },
        // A colleague may have changed prices since the page was opened.
        items: filterExportRows(await getStoreProducts(storeId), filters),
        columns: columns.filter(({ key }) => fields[key]),
        onGap: notifyWarning,
      }),
    // Only a finished file closes the dialog. After an error it stays open with its choices, so
    // the user can try again.
    onSuccess: (file) => {
      saveFile(file)
      onClose()
    },
    onError: (error) => console.error('Error exporting the inventory:', error),
    errorToast: { title: 'Failed to export inventory. Please try again.' },
  })

  return (
    <Dialog
      size="lg"
      title="Export Inventory"
      onClose={onClose}
      bodyClassName="flex flex-col gap-6"
      footer={
        <>
          <p className="mr-auto text-ink-soft text-sm">
            {`${items.length} products will be exported`}
            <span className="text-ink-faint">{` · Format: ${format.toUpperCase()}`}</span>
          </p>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            variant="primary"
            icon={<Download />}
            busy={isExporting}
            disabled={items.length === 0}
            onClick={() => runExport()}
          >
            {isExporting ? 'Exporting...' : `Export ${items.length} Products`}
          </Button>
        </>
      }
    >
      <Field label="Export Format">
        <RadioGroup
          look="segments"
          value={format}
          onValueChange={(chosen) => choose({ format: chosen })}
          options={FORMATS.map((value) => ({ value, label: EXPORT_FORMATS[value].label }))}
        />
      </Field>
      <fieldset aria-label="Fields to Export">
        <div className="mb-3 flex items-center justify-between gap-4">
          <h3 className="font-medium text-ink text-sm">Fields to Export</h3>
          <Checkbox
            label="Select All Fields"
            checked={allFields}
            onCheckedChange={(on) => {
              // Switching this on replaces the selection. Switching it off only unlocks the
              // checkboxes: the earlier selection does not come back, and the user can remove
              // single fields from the full one.
              setAllFields(on)
              if (on) choose({ fields: defaultExportFields(true) })
            }}
          />
        </div>
        <div className="grid gap-x-6 gap-y-2.5 sm:grid-cols-2 pointer-coarse:gap-y-0">
          {columns.map(({ key, label, description }) => (
            <Checkbox
              key={key}
              label={label}
              hint={description}
              disabled={allFields}
              checked={fields[key] ?? false}
              onCheckedChange={(on) => choose({ fields: { ...fields, [key]: on } })}
            />
          ))}
        </div>
      </fieldset>
      <div className="grid gap-x-4 gap-y-3 sm:grid-cols-2">
        <h3 className="col-span-full font-medium text-ink text-sm">Filters</h3>
        <Field label="Category">
          <SearchableSelect
            placeholder="All Categories"
            searchPlaceholder="Search categories…"
            value={filters.categoryId}
            onChange={(categoryId) => filter({ categoryId: categoryId || 'all' })}
            options={[
              { value: 'all', label: 'All Categories' },
              ...categories.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        </Field>
        <Field label="Stock Status">
          <Select
            value={filters.stockFilter}
            onValueChange={(value) =>
              filter({
                stockFilter: STOCK.find((choice) => choice.value === value)?.value ?? 'all',
              })
            }
            options={STOCK}
          />
        </Field>
      </div>
    </Dialog>
  )
}
