import { Check } from 'lucide-react'
import { useState } from 'react'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { FailedState } from '@/ui/failed-state'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { Table, TableCell, TableHeading } from '@/ui/table'
import { toast } from '@/ui/toast'
import { getTaxCodeMappings, LAST_RESORT_CODE, saveTaxCodeMapping } from './tax-codes'

const SAVED_MS = 2000

/** Which tax code the goods of each category have. */
export function TaxCodeMappingPanel({ storeId }: { storeId: string }) {
  const {
    data: mappings,
    isError,
    isFetching,
    refetch,
  } = useStoreQuery(['tax-codes'], getTaxCodeMappings, {
    staleTime: 0,
  })
  const [typed, setTyped] = useState<Record<string, string>>({})
  const [saving, setSaving] = useState<string | null>(null)
  const [saved, setSaved] = useState<string | null>(null)

  const save = async (categoryName: string, code: string) => {
    setSaving(categoryName)
    try {
      await saveTaxCodeMapping(storeId, categoryName, code)
      await refetch()
      setTyped(({ [categoryName]: _, ...others }) => others)
      setSaved(categoryName)
      setTimeout(() => setSaved((now) => (now === categoryName ? null : now)), SAVED_MS)
    } catch {
      toast({
        title: 'Error',
        description: `Failed to save the tax code of ${categoryName}`,
        variant: 'destructive',
      })
    }
    setSaving(null)
  }

  return (
    <Card
      flush
      title="Tax codes (Avalara)"
      description="Map your product categories to Avalara tax codes. Defaults are set platform-wide; override a category only if its products need a specific code. Leave blank to use the default."
    >
      {!mappings && isError ? (
        <FailedState onRetry={() => void refetch()} retrying={isFetching} />
      ) : !mappings ? (
        <p role="status" className="flex items-center gap-2 px-5 pb-5 text-ink-soft text-sm">
          <Spinner />
          Loading categories…
        </p>
      ) : mappings.length === 0 ? (
        <p className="px-5 pb-5 text-ink-soft text-sm">No active categories to map.</p>
      ) : (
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
            {mappings.map(({ categoryName, avataxCode, isOverride }) => {
              const code = typed[categoryName] ?? avataxCode
              return (
                <tr key={categoryName}>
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
                      onValueChange={(text) => setTyped({ ...typed, [categoryName]: text })}
                    />
                  </TableCell>
                  <TableCell className="w-24 py-1.5 text-right">
                    {saved === categoryName ? (
                      <span role="status" className="inline-grid h-8 place-items-center px-4">
                        <Check aria-label="Saved" className="size-4 text-success-ink" />
                      </span>
                    ) : (
                      <Button
                        size="sm"
                        busy={saving === categoryName}
                        disabled={code === avataxCode}
                        onClick={() => save(categoryName, code)}
                      >
                        Save
                      </Button>
                    )}
                  </TableCell>
                </tr>
              )
            })}
          </tbody>
        </Table>
      )}
    </Card>
  )
}
