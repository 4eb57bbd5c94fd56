/*
 * Provides the media, search engine and publishing steps of the post editor. The steps share one
 * react-hook-form instance and keep no copies of its values, so what is entered in one step is
 * there for the others. They watch just the fields that change what they display. An uploaded or
 * generated image reaches the form as its URL, not as a file.
 */
import { useWatch } from 'react-hook-form'
import { useAuth } from '@/foundation/auth/use-auth'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { IMAGE_ACCEPT } from '@/foundation/files/image-types'
import { serverNow } from '@/foundation/runtime/server-clock'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { uploadLookbookImage } from '@/services/media/stored-images'
import { AiBannerButton } from '@/shared/ai-media/ai-banner-button'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FileDrop } from '@/ui/file-drop'
import { Notice } from '@/ui/notice'
import { STATUS_OPTIONS } from '../content-status'
import { FeaturedImagePreview } from '../featured-image-preview'
import { IMAGE_HINT, isImageFile } from '../image-files'
import { localMinute, type PostForm } from './post-form'

/**
 * Without a postId the AI button is left out, as it needs the id of a post; uploading and pasting
 * a URL work either way.
 */
export function MediaStep({ form, postId }: { form: PostForm; postId: string | undefined }) {
  // The values arrive in the order of the names, so both lists must be changed together.
  const [cover, title] = useWatch({ control: form.control, name: ['featured_image', 'title'] })
  // setValue does not mark a field as edited by itself, hence shouldDirty. The preview and the URL
  // field below read the same form value and follow at once.
  const setCover = (url: string) => form.setValue('featured_image', url, { shouldDirty: true })
  // The error is shown in a notice under the drop area, so the toast is turned off to avoid
  // reporting it twice.
  const upload = useStoreMutation({
    mutationFn: uploadLookbookImage,
    errorToast: false,
    // The cover changes only once the upload has succeeded; a failed one leaves the earlier image
    // in place.
    onSuccess: ({ url }) => setCover(url),
  })
  // Of several dropped files only the first is considered. An empty drop does nothing, and a file
  // that isImageFile turns down is not uploaded.
  return (
    <>
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-medium text-sm">Featured Image</h3>
        {postId && (
          <AiBannerButton
            label="Generate cover with AI"
            postId={postId}
            promotionName={title}
            uploadedImageUrl={cover}
            onApproved={({ desktopUrl, mobileUrl }) => {
              // Each size is written only if it was delivered, so a result with one of them does
              // not blank the other.
              if (desktopUrl) form.setValue('featured_image', desktopUrl, { shouldDirty: true })
              if (mobileUrl) form.setValue('featured_image_mobile', mobileUrl, { shouldDirty: true })
            }}
          />
        )}
      </div>
      <FeaturedImagePreview url={cover} onRemove={() => setCover('')} />
      <FileDrop
        takesAnyDrop
        accept={IMAGE_ACCEPT}
        label={upload.isPending ? 'Uploading image...' : 'Drag and drop an image here, or browse'}
        hint={IMAGE_HINT}
        busy={upload.isPending}
        onFiles={([file]) => file && isImageFile(file) && upload.mutate(file)}
      />
      {upload.error && <Notice tone="danger">{getErrorMessage(upload.error, 'Upload failed')}</Notice>}
      <TextField
        form={form}
        name="featured_image"
        label="Or paste image URL"
        type="url"
        placeholder="https://example.com/image.jpg"
      />
    </>
  )
}

export function SeoStep({ form }: { form: PostForm }) {
  // Watched so that the counters follow the typing. Both SEO fields must hold strings, with '' for
  // empty, because their length is read directly.
  const [title, seoTitle, description] = useWatch({
    control: form.control,
    name: ['title', 'seo_title', 'seo_description'],
  })
  // The post title is merely the placeholder of the SEO title and does not become its value. The
  // limits 60 and 160 stand in both maxLength and the hint, so change them in pairs.
  return (
    <>
      <TextField
        form={form}
        name="seo_title"
        label="SEO Title"
        maxLength={60}
        placeholder={title || 'Enter SEO title'}
        hint={`${seoTitle.length}/60 characters`}
      />
      <TextareaField
        form={form}
        name="seo_description"
        label="Meta Description"
        rows={3}
        maxLength={160}
        placeholder="Brief description for search engines"
        hint={`${description.length}/160 characters`}
      />
      <TextField
        form={form}
        name="keywords"
        label="Keywords"
        placeholder="keyword1, keyword2, keyword3"
        hint="Separate keywords with commas"
      />
    </>
  )
}

export function PublishStep({ form }: { form: PostForm }) {
  const { user } = useAuth()
  const status = useWatch({ control: form.control, name: 'status' })
  // Built inside the component because the first label contains the email of the signed-in user.
  const authorTypes = [
    { value: 'user', label: `Published by User (${user?.email})` },
    { value: 'store', label: 'Published by Store' },
  ]
  // The date field exists only while the status is 'scheduled'. Its earliest minute comes from
  // serverNow and not directly from the device clock, and is worked out again on each render.
  return (
    <>
      <SelectField
        form={form}
        name="author_type"
        label="Author Type"
        options={authorTypes}
        hint="Choose whether this post is attributed to you or the store"
      />
      <SelectField form={form} name="status" label="Status" options={STATUS_OPTIONS} />
      {status === 'scheduled' && (
        <TextField
          form={form}
          name="scheduleDate"
          label="Schedule Date"
          type="datetime-local"
          min={localMinute(new Date(serverNow()))}
        />
      )}
    </>
  )
}
