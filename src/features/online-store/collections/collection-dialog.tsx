/*
 * Creates or edits a product collection in one form dialog; whether `collection` is given decides
 * which. Text and checkbox fields write to the form directly, while each banner goes through
 * `useBanner`, which uploads the chosen file and puts the resulting address in the form. AI-made
 * banners end up in the same two form values. Submitting validates against `schema` and hands the
 * result to the save mutation, which calls the create or the update function of the service. Both
 * upload hooks feed the submit button, which stays disabled until neither is uploading.
 */
import { Monitor, Smartphone } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import { AiBannerButton } from '@/shared/ai-media/ai-banner-button'
import { editedFields } from '@/shared/forms/edited-fields'
import { CheckboxField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm, type ZodForm } from '@/shared/forms/use-zod-form'
import { useFileChooser } from '@/ui/use-file-chooser'
import { BannerImageField } from './banner-image-field'
import {
  COLLECTION_KEYS,
  createProductCollection,
  type ProductCollection,
  updateProductCollection,
} from './collections-service'

/**
 * Null in `image` or `image_mobile` means that there is no banner. The collection's id is not a
 * form value; the save mutation adds it.
 */
const schema = z.object({
  name: requiredText('Name is required'),
  collection_type: optionalText(),
  description: optionalText(),
  show_on_homepage: z.boolean(),
  image: z.string().nullable(),
  image_mobile: z.string().nullable(),
})

/** The props of a banner's field. Its address is stored when the collection is saved. */
function useBanner(
  form: ZodForm<z.input<typeof schema>, z.output<typeof schema>>,
  slot: 'image' | 'image_mobile',
  collectionId: string | undefined,
) {
  const noun = slot === 'image' ? 'Banner' : 'Mobile banner'
  // Uploading and removing both go through here. `shouldDirty` makes a value set by code count as
  // an edit, as typing in a field would.
  const setUrl = (url: string | null) => form.setValue(slot, url, { shouldDirty: true })
  const upload = useStoreMutation({
    // A stored collection's file is uploaded under that collection. A new one has no row to refer
    // to until the form is submitted, so its file goes under the store, in the `collection-media`
    // scope.
    mutationFn: (storeId, file: File) =>
      uploadViaPresignedUrl(
        file,
        collectionId ? { storeId, collectionId } : { scope: 'collection-media', ownerId: storeId },
      ),
    onSuccess: ({ publicUrl }) => setUrl(publicUrl),
    successToast: {
      title: 'Banner uploaded',
      description: collectionId
        ? `${noun} uploaded successfully.`
        : `${noun} ready — it will be saved with the collection.`,
    },
    errorToast: 'Upload failed',
  })
  // `choose` opens the file picker and the chosen file goes straight to the upload. The dialog has
  // to render `chooser` as well, which it does at the end of the form.
  const { choose, chooser } = useFileChooser<void>('image/*', (file) => upload.mutate(file))
  const field = {
    url: form.watch(slot),
    uploading: upload.isPending,
    // The wrapper drops the click event that the button would otherwise pass on to `choose`.
    onPick: () => choose(),
    onRemove: () => setUrl(null),
  }
  // The two are kept apart so that the dialog can spread `field` into `BannerImageField` and place
  // `chooser` elsewhere.
  return { field, chooser }
}

export function CollectionDialog({
  collection,
  onClose,
}: {
  collection?: ProductCollection
  onClose: () => void
}) {
  const assistant = useAssistantDisplayName()
  // The initializer runs once per opened dialog, so a new collection keeps the same id across
  // renders. If a create fails after the row was written, submitting again upserts that row
  // instead of adding a second one.
  const [id] = useState(() => collection?.id ?? newId())
  const save = useStoreMutation({
    // An edit sends what `editedFields` returns for the form values and the collection as it was
    // opened; a new collection sends all its fields. `id` comes last in both objects, so nothing
    // spread before it can replace it.
    mutationFn: (storeId, fields: z.output<typeof schema>) =>
      collection
        ? updateProductCollection(storeId, { ...editedFields(fields, collection), id })
        : createProductCollection(storeId, { ...fields, id }),
    invalidates: COLLECTION_KEYS,
    onClose,
    // For an edit this gives false instead of a toast; the suggestion to ask the assistant belongs
    // to new collections.
    successToast: ({ name }) =>
      !collection && {
        title: 'Collection created',
        description: `Want this kept up to date automatically? Ask ${assistant} to "keep ${name} showing what's actually selling" and it will refresh it for you.`,
      },
    errorToast: 'Failed to save collection',
  })
  // Stored nulls become empty strings for the text fields. `show_on_homepage` uses `??`, so a
  // stored false stays false, and a new collection starts out as shown.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: collection?.name ?? '',
      collection_type: collection?.collection_type ?? '',
      description: collection?.description ?? '',
      show_on_homepage: collection?.show_on_homepage ?? true,
      image: collection?.image ?? null,
      image_mobile: collection?.image_mobile ?? null,
    },
    onSubmit: save.mutateAsync,
  })
  // Each call has its own upload and file chooser, so both banners can be uploading at once.
  // Submitting waits for both, since saving earlier would store the address from before the
  // upload.
  const desktop = useBanner(form, 'image', collection?.id)
  const mobile = useBanner(form, 'image_mobile', collection?.id)

  return (
    <FormDialog
      form={form}
      size="lg"
      title={collection ? 'Edit Product Collection' : 'New Product Collection'}
      submitLabel={collection ? 'Update Collection' : 'Create Collection'}
      pendingLabel="Saving…"
      submitDisabled={desktop.field.uploading || mobile.field.uploading}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="name"
        label="Name"
        required
        placeholder="e.g. Featured Products, Trending Now, Summer Collection"
      />
      <TextField
        form={form}
        name="collection_type"
        label="Collection Type (optional)"
        placeholder="featured, best_sellers, new_arrivals, sale, etc."
      />
      <TextareaField
        form={form}
        name="description"
        label="Description (optional)"
        rows={3}
        placeholder="Internal notes or storefront description."
      />
      <CheckboxField form={form} name="show_on_homepage" label="Show this collection on the homepage" />
      <div>
        <div className="mb-1 flex items-center justify-between gap-2">
          <h3 className="font-medium text-sm">Banner images (optional)</h3>
          <AiBannerButton
            label="Generate with AI"
            disabled={!collection}
            title={
              collection
                ? 'Generate desktop + mobile banners with AI'
                : 'Create the collection first to generate banners with AI'
            }
            collectionId={collection?.id}
            promotionName={form.watch('name')}
            uploadedImageUrl={desktop.field.url}
            onApproved={({ desktopUrl, mobileUrl }) => {
              // Either address may be missing from the result. Checking each one keeps the current
              // banner of that slot: a result with just `desktopUrl` leaves `image_mobile` as it
              // was.
              if (desktopUrl) form.setValue('image', desktopUrl, { shouldDirty: true })
              if (mobileUrl) form.setValue('image_mobile', mobileUrl, { shouldDirty: true })
            }}
          />
        </div>
        <p className="text-ink-faint text-xs">
          The desktop banner is used everywhere and is the fallback; add a mobile banner to fine-tune how the
          collection looks on phones.
        </p>
      </div>
      <div className="grid gap-4 sm:grid-cols-[7fr_4fr]">
        <BannerImageField label="Desktop banner" icon={<Monitor />} aspect={21 / 9} {...desktop.field} />
        <BannerImageField label="Mobile banner" icon={<Smartphone />} aspect={4 / 3} {...mobile.field} />
      </div>
      {desktop.chooser}
      {mobile.chooser}
    </FormDialog>
  )
}
