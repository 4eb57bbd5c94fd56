/*
 * Creates or edits a lookbook in a form dialog. The form holds the whole draft, including the
 * image list and the hotspots that the image grid edits, and nothing is saved until submit.
 * Uploads run as separate mutations that write their urls into the form when they finish, so
 * submit is disabled while one is pending; otherwise the lookbook could be saved without the new
 * pictures. The slug helper listens to the title and slug fields and decides whether the typed
 * slug is sent.
 */
import { Plus, Upload } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { IMAGE_ACCEPT } from '@/foundation/files/image-types'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { uploadLookbookImage } from '@/services/media/stored-images'
import { AiBannerButton } from '@/shared/ai-media/ai-banner-button'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { FileDrop } from '@/ui/file-drop'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { useFileChooser } from '@/ui/use-file-chooser'
import { STATUS_OPTIONS, STATUSES } from '../content-status'
import { FeaturedImagePreview } from '../featured-image-preview'
import { IMAGE_HINT } from '../image-files'
import { saveErrorToast } from '../save-error-toast'
import { useAutoSlug } from '../use-auto-slug'
import { LookbookImageGrid } from './lookbook-image-grid'
import { type CmsLookbook, type LookbookImage, saveCmsLookbook } from './lookbooks-service'

/**
 * The status enters as a plain string, as a select gives it, and leaves as one of STATUSES. The
 * images carry only a type: z.custom without a check accepts any item at run time. `imageUrl` is
 * the input for adding a picture and not part of the lookbook.
 */
const schema = z.object({
  title: requiredText('Title is required'),
  slug: z.string(),
  description: optionalText(),
  featured_image: optionalText(),
  featured_image_mobile: optionalText(),
  status: z.string().pipe(z.enum(STATUSES)),
  images: z.array(z.custom<LookbookImage>()),
  imageUrl: z.string(),
})

export function LookbookFormModal({
  lookbook,
  onClose,
}: {
  /**
   * Null means create. This also decides the titles, the slug behaviour and whether the AI cover
   * button appears.
   */
  lookbook: CmsLookbook | null
  onClose: () => void
}) {
  // Made once per opened dialog, so submitting again after a failed save sends the same id and not
  // a second new one.
  const [id] = useState(() => lookbook?.id ?? newId())
  const save = useStoreMutation({
    mutationFn: saveCmsLookbook,
    invalidates: [['cms']],
    errorToast: saveErrorToast('lookbook'),
    onClose,
  })
  // Missing texts start as empty strings, which keeps the inputs controlled. The image array is
  // the record's own, so changes to it must build a new array, as `setImages` callers do.
  const form = useZodForm({
    schema,
    defaultValues: {
      title: lookbook?.title ?? '',
      slug: lookbook?.slug ?? '',
      description: lookbook?.description ?? '',
      featured_image: lookbook?.featured_image ?? '',
      featured_image_mobile: lookbook?.featured_image_mobile ?? '',
      status: lookbook?.status ?? 'draft',
      images: lookbook?.images ?? [],
      imageUrl: '',
    },
    // Drops the helper input and fills the gaps. The slug is sent only if it no longer follows the
    // title and is not empty; in the other cases it is undefined. A missing cover falls back to
    // the first image's url, and to null when there are no images. `seen` hands over the record as
    // it was when the dialog got it, or null for a new one.
    onSubmit: ({ imageUrl, ...fields }): Promise<unknown> =>
      save.mutateAsync({
        fields: {
          ...fields,
          id,
          slug: (!slug.follows && fields.slug) || undefined,
          featured_image: fields.featured_image ?? fields.images[0]?.url ?? null,
        },
        seen: lookbook,
      }),
  })
  // Following is asked for only on a new lookbook, so that editing a title does not start out by
  // changing an existing slug. `onSubmit` above may use this constant because it runs only after
  // the render is complete.
  const slug = useAutoSlug(!lookbook, (value) => form.setValue('slug', value))
  // Watching makes the dialog render again when one of these changes. The names are matched by
  // position, so keep both lists in the same order.
  const [images, cover, imageUrl] = form.watch(['images', 'featured_image', 'imageUrl'])
  // A value set from code does not mark the form as changed by itself, hence shouldDirty.
  const setCover = (url: string) => form.setValue('featured_image', url, { shouldDirty: true })
  const setImages = (next: LookbookImage[]) => form.setValue('images', next, { shouldDirty: true })
  // Reads the form at the moment of adding and not the rendered `images`, because an upload can
  // finish long after it began. With 2 images at the start, 1 added by url meanwhile and 3
  // uploaded, the result is 6; the rendered list could lose the one in between. Each new image
  // starts without hotspots.
  const append = (added: { url: string }[]) =>
    setImages([...form.getValues('images'), ...added.map(({ url }) => ({ url, hotspots: [] }))])
  // Blank input adds nothing, but the box is cleared either way.
  const addByUrl = () => {
    if (imageUrl.trim()) append([{ url: imageUrl.trim() }])
    form.setValue('imageUrl', '')
  }

  const uploadCover = useStoreMutation({
    mutationFn: uploadLookbookImage,
    errorToast: 'Failed to upload image',
    // Replaces whatever cover is set by then, including a pasted url.
    onSuccess: ({ url }) => setCover(url),
  })
  const uploadImages = useStoreMutation({
    // Uploads run side by side, yet the results keep the order of the chosen files. If one fails,
    // the whole batch counts as failed and none of its pictures is added to the form. The error is
    // shown as a notice under the drop area, which is why the toast is off.
    mutationFn: (storeId, files: File[]) =>
      Promise.all(files.map((file) => uploadLookbookImage(storeId, file))),
    errorToast: false,
    onSuccess: append,
  })
  const { choose, chooser } = useFileChooser<null>(IMAGE_ACCEPT, (file) => uploadCover.mutate(file))

  return (
    <FormDialog
      form={form}
      size="lg"
      title={lookbook ? 'Edit Lookbook' : 'Create Lookbook'}
      submitLabel={lookbook ? 'Update' : 'Create'}
      pendingLabel="Saving..."
      submitDisabled={uploadCover.isPending || uploadImages.isPending}
      onClose={onClose}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          form={form}
          name="title"
          label="Title"
          placeholder="Lookbook title"
          required
          onValueChange={slug.onTitleChange}
        />
        <TextField
          form={form}
          name="slug"
          label="Slug"
          placeholder="url-friendly-slug"
          onValueChange={slug.onSlugChange}
        />
      </div>
      <TextareaField
        form={form}
        name="description"
        label="Description"
        rows={2}
        placeholder="Brief description of this lookbook"
      />
      <div className="flex items-end gap-2">
        <TextField
          form={form}
          name="featured_image"
          label="Featured Image"
          type="url"
          placeholder="Or paste URL"
          className="flex-1"
        />
        <Button icon={<Upload />} busy={uploadCover.isPending} onClick={() => choose(null)}>
          Upload
        </Button>
        {chooser}
      </div>
      {lookbook && (
        <div>
          <AiBannerButton
            label="Generate cover with AI"
            lookbookId={lookbook.id}
            promotionName={form.watch('title')}
            uploadedImageUrl={cover}
            onApproved={({ desktopUrl, mobileUrl }) => {
              // Each size is written only if it was delivered, so a missing one leaves the earlier
              // value in place.
              if (desktopUrl) form.setValue('featured_image', desktopUrl, { shouldDirty: true })
              // The form has no input for the mobile cover; it changes only here and is otherwise
              // saved as loaded.
              if (mobileUrl) form.setValue('featured_image_mobile', mobileUrl, { shouldDirty: true })
            }}
          />
        </div>
      )}
      <FeaturedImagePreview url={cover} onRemove={() => setCover('')} />
      <SelectField
        form={form}
        name="status"
        label="Status"
        options={STATUS_OPTIONS}
        hint={form.watch('status') === 'scheduled' && 'It has no date: publish it yourself when it is time.'}
      />
      <section className="flex flex-col gap-3">
        <h3 className="font-medium text-sm">{`Lookbook Images (${images.length})`}</h3>
        <FileDrop
          multiple
          takesAnyDrop
          accept={IMAGE_ACCEPT}
          label={uploadImages.isPending ? 'Uploading images...' : 'Drag and drop images here, or browse'}
          hint={IMAGE_HINT}
          busy={uploadImages.isPending}
          onFiles={uploadImages.mutate}
        />
        {uploadImages.error && (
          <Notice tone="danger">{getErrorMessage(uploadImages.error, 'Failed to upload images')}</Notice>
        )}
        <div className="flex items-end gap-2">
          <TextField
            form={form}
            name="imageUrl"
            label="Image URL"
            hideLabel
            type="url"
            placeholder="Or paste image URL"
            data-waits-for={imageUrl.trim() ? 'Add image' : undefined}
            className="flex-1"
            onKeyDown={(event) => {
              // Enter in a text input would submit the whole form. Here it adds the picture
              // instead.
              if (event.key !== 'Enter') return
              event.preventDefault()
              addByUrl()
            }}
          />
          <IconButton
            label="Add image"
            icon={<Plus />}
            variant="secondary"
            disabled={!imageUrl.trim()}
            onClick={addByUrl}
          />
        </div>
        <LookbookImageGrid images={images} onChange={setImages} />
        <p className="text-ink-faint text-xs">Click on an image to add product hotspots</p>
      </section>
    </FormDialog>
  )
}
