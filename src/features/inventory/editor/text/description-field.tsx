/*
 * Shows a product's description in one of three states: a skeleton while it loads, the editor once
 * there is a document, or a notice with a retry button. Edits go to the form value `text` along
 * with the stored HTML. A document already in the form comes before the loaded one, so edits are
 * still there when the section is opened again.
 */
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Skeleton } from '@/ui/skeleton'
import type { DetailsValues } from '../shared-fields'
import { DescriptionEditor } from './description-editor'
import type { Description } from './use-description'

export interface DescriptionFieldProps {
  form: ZodForm<DetailsValues>
  /** As it is stored. */
  description: Description
}

/** The product description that shoppers see. */
export function DescriptionField({ form, description }: DescriptionFieldProps) {
  // Read when the editor opens, and again when its section is unfolded.
  const document = form.getValues('text')?.document ?? description.document
  // The skeleton needs both loading and no document, so a reload does not take away an editor in
  // use. When loading ends without a document, the notice appears and nothing is written to
  // `text`.
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <p className="font-medium text-ink text-sm">Description</p>
      {description.isLoading && !document ? (
        <Skeleton className="h-48 rounded-lg" />
      ) : document ? (
        <DescriptionEditor
          data={document}
          onChange={(edited) =>
            form.setValue('text', { document: edited, shown: description.html ?? '' }, { shouldDirty: true })
          }
        />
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
        {description.isReplacedOnline
          ? 'Shoppers don’t see this text: your storefront shows the Website Description that was written under E-commerce.'
          : 'Add headings, lists, and formatting — this is what shoppers see on your storefront.'}
      </p>
    </div>
  )
}
