/*
 * Lets a store see and override the Avalara tax code of each of its active categories. The panel
 * loads the mappings and renders a row for each, and every row keeps its own draft and its own
 * save, so rows are edited and saved independently. A save invalidates the tax codes, and the
 * reloaded mapping then tells the row which code is in force.
 */
import { useQuery } from '@tanstack/react-query'
import { Check } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { Table, TableCell, TableHeading } from '@/ui/table'
import { LAST_RESORT_CODE, saveAvalaraTaxCode, type TaxCodeMapping, taxCodeMappingsQuery } from './tax-codes'

/**
 * Milliseconds for which the check mark takes the place of the save button.
 */
const SAVED_MS = 2000

function TaxCodeRow({ categoryName, avataxCode, isOverride }: TaxCodeMapping) {
  // Null means not edited. An emptied field is '' and therefore still a draft, which is how a user
  // asks for the default.
  const [draft, setDraft] = useState<string | null>(null)
  // Only null falls through to the stored code; with || a cleared field would jump back to that
  // code at once. The save button is disabled while this equals avataxCode, so typing a code and
  // then restoring the old one leaves nothing to save.
  const code = draft ?? avataxCode
  const save = useStoreMutation({
    // Sends the code of the current render, which may be '' to remove the override.
    mutationFn: (storeId) => saveAvalaraTaxCode(storeId, categoryName, code),
    invalidates: [['tax-codes']],
    // Without a draft the row follows the stored code again. After an emptied field was saved, the
    // default appears once the mappings are reloaded.
    onSuccess: () => setDraft(null),
    errorToast: { title: 'Error', description: `Failed to save the tax code of ${categoryName}` },
  })
  // Success is only cleared by a reset, so this timer brings the save button back. The
  // dependencies are the two members used and not the whole save object, since a new object on a
  // later render would restart the timer.
  useEffect(() => {
    if (!save.isSuccess) return
    const timer = setTimeout(save.reset, SAVED_MS)
    // Stops a pending reset when the row unmounts or the effect runs again.
    return () => clearTimeout(timer)
  }, [save.isSuccess, save.reset])

  return (
    <tr>
      <TableCell>
        <span className="flex items-center gap-2 text-ink">
          {categoryName}
          {isOverride && <Badge tone="brand">custom</Badge>}
        </span>
      </TableCell>
      <TableCell className="py-1.5">
        <Input
          size="sm"
          className="w-28 font-mono sm:w-40"
          aria-label={`AvaTax code of ${categoryName}`}
          placeholder={LAST_RESORT_CODE}
          value={code}
          onValueChange={setDraft}
        />
      </TableCell>
      <TableCell className="w-24 py-1.5 text-right">
        {save.isSuccess ? (
          <span role="status" className="inline-grid h-8 place-items-center px-4">
            <Check aria-label="Saved" className="size-4 text-success-ink" />
          </span>
        ) : (
          <Button
            size="sm"
            busy={save.isPending}
            disabled={code === avataxCode}
            onClick={() => save.mutate()}
          >
            Save
          </Button>
        )}
      </TableCell>
    </tr>
  )
}

/** The tax code of each category's goods. */
export function TaxCodeMappingPanel() {
  const query = useQuery(taxCodeMappingsQuery(useStoreId()))
  return (
    <Card
      flush
      title="Tax codes (Avalara)"
      description="Map your product categories to Avalara tax codes. Defaults are set platform-wide; override a category only if its products need a specific code. Leave blank to use the default."
    >
      <QueryState
        query={query}
        errorDescription=""
        loading={
          <p role="status" className="flex items-center gap-2 px-5 pb-5 text-ink-soft text-sm">
            <Spinner />
            Loading categories…
          </p>
        }
        empty={<p className="px-5 pb-5 text-ink-soft text-sm">No active categories to map.</p>}
      >
        {(mappings) => (
          <Table>
            <thead>
              <tr>
                <TableHeading>Category</TableHeading>
                <TableHeading>AvaTax code</TableHeading>
                <TableHeading>
                  <span className="sr-only">Actions</span>
                </TableHeading>
              </tr>
            </thead>
            <tbody>
              {mappings.map((mapping) => (
                <TaxCodeRow key={mapping.categoryName} {...mapping} />
              ))}
            </tbody>
          </Table>
        )}
      </QueryState>
    </Card>
  )
}
