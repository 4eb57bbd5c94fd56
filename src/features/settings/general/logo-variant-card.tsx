/*
 * Shows one logo slot with its image, and lets the user upload, replace or remove that image and
 * write guidance for its use. The stored row decides what is offered: without one there is only
 * the upload, with one also removal and guidance. Image changes and guidance are separate
 * mutations, and the card shows the new state when its parent passes a new row. Whether the
 * guidance is being edited is decided by the parent, which can thus keep it to one card at a time.
 */
import { ImageIcon, X } from 'lucide-react'
import * as z from 'zod'
import { IMAGE_TYPES } from '@/foundation/files/image-types'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { uploadStoreLogo } from '@/services/media/stored-images'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useFileChooser } from '@/ui/use-file-chooser'
import {
  deleteStoreLogoVariant,
  type LogoVariantSlot,
  type StoreLogoVariant,
  updateLogoGuidance,
  upsertStoreLogoVariant,
} from './logo-variants-service'

const ADD_GUIDANCE = 'Add guidance for how this mark should be used'
const guidanceSchema = z.object({ usageNote: optionalText() })

interface LogoVariantCardProps {
  slot: LogoVariantSlot
  /**
   * Undefined while nothing is stored for the slot.
   */
  row: StoreLogoVariant | undefined
  /** Shown while the slot has no image of its own. */
  fallbackUrl: string | null
  /**
   * Has an effect only together with a row, since guidance is stored on the row.
   */
  isEditing: boolean
  onEditingChange: (isEditing: boolean) => void
}

export function LogoVariantCard({
  slot,
  row,
  fallbackUrl,
  isEditing,
  onEditingChange,
}: LogoVariantCardProps) {
  const { confirm, dialog } = useConfirmDialog()
  // The file is uploaded first because the row needs the resulting URL and path. If the upload
  // fails, the row isn't touched and the slot keeps its earlier image.
  const upload = useStoreMutation({
    mutationFn: async (storeId, file: File) => {
      const { url, path } = await uploadStoreLogo(storeId, file)
      await upsertStoreLogoVariant(storeId, slot.key, url, path)
    },
    invalidates: [[]],
    successToast: 'Mark saved',
    errorToast: 'Could not save that mark',
  })
  const remove = useStoreMutation({
    mutationFn: deleteStoreLogoVariant,
    invalidates: [[]],
    successToast: 'Mark removed',
    errorToast: 'Could not remove it',
  })
  // `join()` puts commas between the types, giving the chooser one list of accepted types. The
  // upload starts as soon as a file is handed over, with no further question. `null` is passed to
  // `choose` because the slot is already known here.
  const { choose, chooser } = useFileChooser<null>(IMAGE_TYPES.join(), (file) => upload.mutate(file))
  // Uploading and removing block each other: while either runs, the spinner takes the image's
  // place, the remove button is gone and the upload button is disabled.
  const isBusy = upload.isPending || remove.isPending
  // The slot's own image wins over the fallback. With neither, the card draws an icon.
  const url = row?.url ?? fallbackUrl
  // Serves as the label of the remove button and, with a question mark, as the dialog's title:
  // "Icon only" gives "Remove the icon only mark".
  const removal = `Remove the ${slot.label.toLowerCase()} mark`

  // Removes by slot key, not by row id, as a store has one row for each slot.
  const askToRemove = async () => {
    const message = 'Anywhere that used it falls back to your main logo.'
    if (
      await confirm({
        title: `${removal}?`,
        message,
        confirmLabel: 'Remove',
        tone: 'danger',
        undo: 'You can upload it again.',
      })
    )
      remove.mutate(slot.key)
  }

  // The dark slot is previewed on a dark ground, since a light mark would hardly show on the pale
  // one. Removal and guidance depend on `row`, not on `url`: a card that merely shows the fallback
  // has nothing of its own to remove or describe.
  return (
    <li className="flex min-w-0 flex-col gap-2 rounded-lg border border-line p-3">
      <div className="flex min-h-14 items-start justify-between gap-2">
        <div>
          <h4 className="font-medium text-sm">{slot.label}</h4>
          <p className="text-ink-faint text-xs">{slot.hint}</p>
        </div>
        {row && !isBusy && <IconButton size="sm" label={removal} icon={<X />} onClick={askToRemove} />}
      </div>
      <div
        className={cn(
          'flex h-20 items-center justify-center rounded-md p-2 text-ink-faint',
          slot.key === 'dark_bg' ? 'bg-ink' : 'bg-canvas',
        )}
      >
        {isBusy && <Spinner />}
        {!isBusy && url && (
          <img src={url} alt={`${slot.label} logo`} className="max-h-full max-w-full object-contain" />
        )}
        {!isBusy && !url && <ImageIcon aria-hidden="true" />}
      </div>
      {!row && fallbackUrl && (
        <p className="text-ink-faint text-xs">
          Using your main logo. Upload one here only if this placement needs a different file.
        </p>
      )}
      <Button size="sm" disabled={isBusy} onClick={() => choose(null)}>
        {row ? 'Replace' : 'Upload'}
      </Button>
      {row && isEditing && <GuidanceForm row={row} isBusy={isBusy} onClose={() => onEditingChange(false)} />}
      {row && !isEditing && (
        <button
          type="button"
          title={row.usage_note ?? ADD_GUIDANCE}
          className="focus-ring tap truncate rounded-sm text-left text-ink-soft text-xs hover:text-ink"
          onClick={() => onEditingChange(true)}
        >
          {row.usage_note ? `Guidance: ${row.usage_note}` : `+ ${ADD_GUIDANCE}`}
        </button>
      )}
      {chooser}
      {dialog}
    </li>
  )
}

/**
 * Mounted only while its card is being edited, so each opening starts from the stored note, and
 * cancelling drops what was typed.
 */
function GuidanceForm({
  row,
  isBusy,
  onClose,
}: {
  row: StoreLogoVariant
  isBusy: boolean
  onClose: () => void
}) {
  // Names just the list of logo versions, where the image mutations above pass an empty key: a
  // note changes nothing but that list.
  const save = useStoreMutation({
    mutationFn: updateLogoGuidance,
    invalidates: [['logo-variants']],
    successToast: 'Guidance saved',
    errorToast: 'Could not save that',
  })
  const form = useZodForm({
    schema: guidanceSchema,
    defaultValues: { usageNote: row.usage_note ?? '' },
    // Closing hangs on the success of this call. If the save fails, the form stays open with the
    // text still in it.
    onSubmit: ({ usageNote }) =>
      save.mutateAsync({ id: row.id, usage_note: usageNote }, { onSuccess: onClose }),
  })
  return (
    <Form form={form} className="gap-2">
      <TextField
        form={form}
        name="usageNote"
        label="Guidance"
        hideLabel
        autoFocus
        maxLength={200}
        placeholder="e.g. Keep clear space equal to the mark height"
      />
      <div className="flex justify-end gap-2">
        <Button size="sm" variant="ghost" onClick={onClose}>
          Cancel
        </Button>
        <Button size="sm" type="submit" disabled={isBusy} busy={form.isSubmitting}>
          Save
        </Button>
      </div>
    </Form>
  )
}
