import type { BlockDocument } from '@/shared/block-editor/block-document'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Skeleton } from '@/ui/skeleton'
import { DescriptionEditor } from './description-editor'
import type { Description } from './use-description'

export interface DescriptionFieldProps {
  description: Description
  onChange: (document: BlockDocument) => void
}

/** What shoppers read about a product. */
export function DescriptionField({ description, onChange }: DescriptionFieldProps) {
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <p className="font-medium text-ink text-sm">Description</p>
      {description.isLoading ? (
        <Skeleton className="h-48 rounded-lg" />
      ) : description.document ? (
        <DescriptionEditor data={description.document} onChange={onChange} />
      ) : (
        <Notice
          tone="danger"
          action={
            <Button size="sm" onClick={description.retry}>
              Try again
            </Button>
          }
        >
          The description could not be loaded. Everything else can be saved; the description stays as it is.
        </Notice>
      )}
      <p className="text-ink-faint text-xs">
        Add headings, lists, and formatting — this is what shoppers see on your storefront.
      </p>
    </div>
  )
}
