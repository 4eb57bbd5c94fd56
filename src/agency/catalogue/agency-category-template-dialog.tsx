/*
 * Renders the form through which an agency adds a category template or edits an existing one; a
 * null `category` means adding, and the name can be typed only then. Values start from the
 * category, pass through the schema and go to upsertAgencyCategoryTemplate: all of them for a new
 * category, but cut down by editedFields for an existing one. A chosen image is uploaded straight
 * away, yet only its URL enters the form, so the category points to it only once the form is
 * saved.
 */
import { ImageIcon, Upload, X } from 'lucide-react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import { editedFields } from '@/shared/forms/edited-fields'
import { CheckboxField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { useFileChooser } from '@/ui/use-file-chooser'
import { FailureNotice } from '../failure-notice'
import { useAgency } from '../use-agency'
import {
  type AgencyCategoryTemplate,
  agencyTaxonomyQuery,
  upsertAgencyCategoryTemplate,
} from './catalogue-service'
import { optionalLabel, templateName } from './template-parts'

/**
 * trim runs during parsing, so saved texts have no outer spaces and a text of spaces alone becomes
 * ''. The name is the one text that may not be blank.
 */
const schema = z.object({
  name: templateName('Give the category a name.'),
  display_name: z.string().trim(),
  description: z.string().trim(),
  image: z.string().trim(),
  is_enabled: z.boolean(),
})

interface AgencyCategoryTemplateDialogProps {
  category: AgencyCategoryTemplate | null
  /**
   * Used here only to tell whether a typed name is that of a platform category.
   */
  categories: AgencyCategoryTemplate[]
  onClose: () => void
}

export function AgencyCategoryTemplateDialog({
  category,
  categories,
  onClose,
}: AgencyCategoryTemplateDialogProps) {
  const { agency } = useAgency()
  const save = useAppMutation({
    // The name is split off because an edit must not send it: subcategories and spec templates
    // refer to a category by its name. A new category gets it put back. In an edit the id is added
    // last, so the upsert knows which row to change.
    mutationFn: ({ name, ...values }: z.output<typeof schema>) =>
      upsertAgencyCategoryTemplate(
        agency.id,
        category ? { ...editedFields(values, category), id: category.id } : { ...values, name },
      ),
    invalidates: [agencyTaxonomyQuery(agency.id).queryKey],
    errorToast: false,
    onClose,
  })
  // Null texts become '' because the inputs work with strings. The name is filled in for an edit
  // too, although its field is not shown then, since the schema still checks it on submit.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: category?.name ?? '',
      display_name: category?.display_name ?? '',
      description: category?.description ?? '',
      image: category?.image ?? '',
      is_enabled: category?.is_enabled ?? true,
    },
    onSubmit: save.mutateAsync,
  })
  // Serves both a finished upload and the remove button, which passes ''. setValue does not mark a
  // field as changed unless told to, hence shouldDirty.
  const setImage = (url: string) => form.setValue('image', url, { shouldDirty: true })
  // The Save button is disabled while this is pending, so a save cannot go out with the old URL
  // while the new file is still on its way.
  const upload = useAppMutation({
    mutationFn: (file: File) => uploadViaPresignedUrl(file, { scope: 'agency-taxonomy', ownerId: agency.id }),
    errorToast: false,
    onSuccess: ({ publicUrl }) => setImage(publicUrl),
  })
  const { choose, chooser } = useFileChooser<void>('image/*', (file) => upload.mutate(file))
  const { name, image } = form.watch()
  // Trimmed and lower-cased to match loosely: ' shoes ' counts as the platform category 'Shoes'
  // and brings up no warning. At 'sho' there is no match yet, so the warning can show until the
  // name is complete.
  const typedName = name.trim().toLowerCase()
  const isStandard = categories.some((one) => one.is_platform && one.name.toLowerCase() === typedName)
  // A new category is in no store, and 0 keeps the hint of the checkbox away.
  const inUse = category?.in_use ?? 0
  return (
    <FormDialog
      form={form}
      title={category?.name ?? 'Add a category'}
      description={
        category
          ? 'Applies to stores you onboard from now on'
          : 'Stores you onboard from now on will include it'
      }
      submitLabel="Save"
      pendingLabel="Saving…"
      submitDisabled={upload.isPending}
      onClose={onClose}
    >
      <FailureNotice error={save.error} fallback="Failed to save the category" />
      <FailureNotice error={upload.error} fallback="Failed to upload the image" />
      {!category && (
        <TextField
          form={form}
          name="name"
          label="Name"
          placeholder="e.g. Bespoke Millinery"
          hint="Choose carefully — a category's name cannot be changed once saved, because it links products, templates and storefront styling. The label merchants see can change freely."
        />
      )}
      {!category && agency.quarro_agency_id && typedName && !isStandard && (
        <Notice tone="warning">
          This is not one of the standard categories. Your merchants will get it and it works everywhere — but
          generated storefronts have no ready-made styling for a category of your own, so products in it fall
          back to a generic look. Adding a starter subcategory set and a product specification on the other
          two tabs closes most of the gap.
        </Notice>
      )}
      <TextField
        form={form}
        name="display_name"
        label={optionalLabel('Shown to merchants as')}
        placeholder={category?.name ?? 'Defaults to the name above'}
      />
      <TextareaField form={form} name="description" label={optionalLabel('Description')} rows={2} />
      <fieldset className="flex flex-col gap-1.5">
        <legend className="mb-1.5 font-medium text-ink text-sm">{optionalLabel('Starter image')}</legend>
        <div className="flex items-center gap-3">
          <span className="grid size-16 place-items-center overflow-hidden rounded-lg border border-line bg-canvas">
            {image ? (
              <img src={image} alt="" className="size-16 object-cover" />
            ) : (
              <ImageIcon aria-hidden="true" className="size-5 text-ink-faint" />
            )}
          </span>
          <Button icon={<Upload />} busy={upload.isPending} onClick={() => choose()}>
            {upload.isPending ? 'Uploading…' : image ? 'Replace' : 'Upload'}
          </Button>
          {image && <IconButton label="Remove image" icon={<X />} onClick={() => setImage('')} />}
          {chooser}
        </div>
        <p className="text-ink-faint text-xs">
          What the category looks like when a store is created. Merchants can change it afterwards.
        </p>
      </fieldset>
      <CheckboxField
        form={form}
        name="is_enabled"
        label="Include in new stores"
        hint={
          inUse > 0 && `${formatCount(inUse, 'store')} already has this category and will keep it either way.`
        }
      />
    </FormDialog>
  )
}
