/*
 * Previews what a stored source would import and lets the user start that import. The query runs
 * when the dialog mounts. The import itself belongs to the parent, which gets a callback.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Notice } from '@/ui/notice'
import { type IngestionSource, sourcePreviewQuery } from '../catalog-sync-service'
import { counted, PreviewList } from './preview-list'

interface SourcePreviewDialogProps {
  storeId: string
  source: IngestionSource
  onImport: () => void
  onClose: () => void
}

export function SourcePreviewDialog({ storeId, source, onImport, onClose }: SourcePreviewDialogProps) {
  const { data: preview, isError, isPending } = useQuery(sourcePreviewQuery(storeId, source.id))
  // A failed read closes the dialog, since there is nothing to show. This waits for an effect
  // because closing sets state in the parent, which must not happen while rendering.
  useEffect(() => {
    if (isError) onClose()
  }, [isError, onClose])

  // Closes before it starts the import. The mutation lives in the parent, so it carries on after
  // this dialog is gone.
  function importNow() {
    onClose()
    onImport()
  }

  // The import button needs at least one product in the preview, and it stays locked while the
  // source is disabled, with the reason in its title.
  return (
    <Dialog
      title={`Preview — ${source.name}`}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Close</Button>
          {!!preview?.products.length && (
            <Button
              variant="primary"
              disabled={!source.is_enabled}
              title={source.is_enabled ? 'Import now' : 'Enable the source first'}
              onClick={importNow}
            >
              Import now
            </Button>
          )}
        </>
      }
    >
      <p role="status" className="text-ink-soft text-sm">
        {preview
          ? `This source would import ${counted(preview.summary.products, 'product')} (${counted(preview.summary.variants, 'variant')}). Nothing is changed by previewing.`
          : isPending
            ? 'Reading the source…'
            : 'No preview available.'}
      </p>
      {preview?.note && <Notice tone="warning">{preview.note}</Notice>}
      {preview && <PreviewList preview={preview} />}
    </Dialog>
  )
}
