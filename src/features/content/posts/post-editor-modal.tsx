/*
 * Writes a new post or edits a saved one in a dialog of steps. A saved post is loaded first,
 * because the editor takes its starting values from it when it mounts. From then on the state has
 * three parts: the form's fields, the body document in a ref, and the linked products and
 * lookbooks. Submitting on the last step has the editor report its content, builds the post data
 * from form and ref, and sends it with the links in a single save.
 */
import { useIsMutating, useQuery } from '@tanstack/react-query'
import { type ReactNode, useRef, useState } from 'react'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { BlockDocument } from '@/shared/block-editor/block-document'
import type { BlockEditorHandle } from '@/shared/block-editor/block-editor'
import { SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { DraftDialog } from '@/ui/draft-dialog'
import { FormSkeleton } from '@/ui/form-skeleton'
import { useNotify } from '@/ui/use-notify'
import { cmsCategoriesQuery } from '../categories/categories-service'
import { saveErrorToast } from '../save-error-toast'
import { useAutoSlug } from '../use-auto-slug'
import { PostBodyEditor } from './post-body-editor'
import { documentOf, postDataOf, postSchema, postValues } from './post-form'
import { PostLinksStep } from './post-links-step'
import { MediaStep, PublishStep, SeoStep } from './post-steps'
import { type CmsPost, cmsPostQuery, type PostLinks, postLinksQuery, saveCmsPost } from './posts-service'

/**
 * The order sets both the numbering and the meaning of the step index. Each panel is matched by
 * its exact name, so a renamed step has to be renamed at its panel as well.
 */
const STEPS = ['Content', 'Products & Lookbooks', 'Media', 'SEO', 'Publish'] as const
/**
 * What a new post starts from, as its links query is disabled and would give no data to show.
 */
const NO_LINKS: PostLinks = { products: [], lookbooks: [] }

/**
 * Any step can be opened directly, in any order and without a check of the current one. The index
 * counts from 0 and the label shows it plus 1.
 */
function StepBar({ step, onStep }: { step: number; onStep: (step: number) => void }) {
  return (
    <nav aria-label="Steps" className="flex justify-between gap-1 border-line-soft border-b px-5 pb-3">
      {STEPS.map((label, index) => (
        <Button
          key={label}
          variant="ghost"
          className="px-2"
          aria-current={index === step && 'step'}
          onClick={() => onStep(index)}
        >
          <span
            className={cn(
              'grid size-6 place-items-center rounded-full text-xs',
              index === step ? 'bg-brand-600 text-white' : 'bg-ink/6',
            )}
          >
            {index + 1}
          </span>
          <span className={cn('max-sm:sr-only', index === step && 'text-ink')}>{label}</span>
        </Button>
      ))}
    </nav>
  )
}

function PostEditor({ post, onClose }: { post: CmsPost | null; onClose: () => void }) {
  const storeId = useStoreId()
  const { notifyWarning } = useNotify()
  // Chosen once per mounted editor. A new post thus keeps its id when a failed save is tried
  // again, and the second attempt refers to the same post.
  const [id] = useState(() => post?.id ?? newId())
  const [step, setStep] = useState(0)
  const isLast = step === STEPS.length - 1
  const categories = useQuery(cmsCategoriesQuery(storeId)).data ?? []
  // Links are sent only once edited, which they can't be until the stored ones have been read.
  const storedLinks = useQuery({ ...postLinksQuery(storeId, id), enabled: post !== null })
  // Null means untouched and is sent as null. Once set, these links take precedence over the
  // stored ones in the panel and mark the dialog as unsaved.
  const [editedLinks, setEditedLinks] = useState<PostLinks | null>(null)
  const editor = useRef<BlockEditorHandle>(null)
  // Undefined until the editor first calls onChange, which postDataOf passes on as it is. A ref
  // suffices because the document is read on submit and not while rendering.
  const content = useRef<BlockDocument>(undefined)
  // Stays set when the links fail after the post was written: its status may then be changed back.
  const isMoved = useRef(!post)
  // Changing the content ref causes no render, so this flag is what tells the dialog that the body
  // has unsaved changes.
  const [isWritten, setIsWritten] = useState(false)
  // A running upload would be missing from the saved post.
  const isBusy = useIsMutating() > 0

  const save = useStoreMutation({
    mutationFn: saveCmsPost,
    invalidates: [['cms']],
    errorToast: saveErrorToast('post'),
    onClose,
  })
  const form = useZodForm({
    schema: postSchema,
    defaultValues: postValues(post),
    onSubmit: async (values): Promise<void> => {
      // The schema lets an empty title through, so it is stopped here. A notice is visible from
      // the last step, whereas the title field sits in a panel that is hidden by then.
      if (!values.title) return notifyWarning('Title is required')
      // Has to finish before content.current is read below, since the editor's onChange is what
      // fills that ref.
      await editor.current?.report()
      // A slug that still follows the title is sent as empty, which postDataOf turns into
      // undefined. Status and schedule are split off so that they can be left out below.
      const { status, scheduled_at, ...fields } = postDataOf(
        { ...values, slug: slug.follows ? '' : values.slug },
        content.current,
        post,
      )
      // Another window may have withdrawn the post since this one loaded it.
      if (dirtyFields.status || dirtyFields.scheduleDate) isMoved.current = true
      // For a saved post whose status and date were not touched, neither is sent. Otherwise a save
      // of the text alone would write back the status from when the dialog was opened.
      const postData = isMoved.current ? { ...fields, status, scheduled_at } : fields
      // The post and links as loaded go along with the save; for a new post there is nothing seen
      // to pass.
      const seenPost = post ? { post, links: storedLinks.data } : undefined
      // Awaited so that the form counts as submitting until the save has ended, which keeps Cancel
      // disabled.
      await save.mutateAsync({ id, postData, links: editedLinks, seen: seenPost })
    },
  })
  // onSubmit above refers to dirtyFields and slug, which are assigned from here on. That works
  // because it runs on a submit, after the render is complete.
  const { isDirty, dirtyFields } = form.formState
  const slug = useAutoSlug(!post, (value) => form.setValue('slug', value))
  const submitLabel = post ? 'Update Post' : 'Create Post'

  // Steps stay mounted, so that uploads go on while another one is shown.
  const panel = (name: (typeof STEPS)[number], fields: ReactNode) => (
    <section
      aria-label={`${name} step`}
      hidden={STEPS[step] !== name}
      className="flex flex-col gap-4 overflow-y-auto px-5 py-4 *:shrink-0"
    >
      {fields}
    </section>
  )

  // Submitting is ignored before the last step, so Enter in an early field does not save a
  // half-filled post, and also while a mutation is running. Unsaved changes can come from the
  // fields, the body or the links, so all three are tested.
  return (
    <DraftDialog
      size="lg"
      title={post ? 'Edit Post' : 'Create New Post'}
      onClose={onClose}
      onSubmit={(event) => isLast && !isBusy && form.submit(event)}
      isSending={form.isSending}
      unsaved={isDirty || isWritten || editedLinks !== null}
      ignoresEscape
      className="h-[92dvh] sm:h-[86dvh] sm:max-w-4xl"
      bodyClassName="flex flex-col overflow-hidden p-0 pt-1"
      footer={
        <>
          {step > 0 && (
            <Button className="mr-auto" onClick={() => setStep(step - 1)}>
              ← Previous
            </Button>
          )}
          <Button disabled={form.isSubmitting} onClick={onClose}>
            Cancel
          </Button>
          {/* With keys, or the click on "Next" would land on the submit button that takes its place. */}
          {isLast ? (
            <Button key="submit" type="submit" variant="primary" busy={isBusy || form.isSubmitting}>
              {form.isSubmitting ? 'Saving...' : submitLabel}
            </Button>
          ) : (
            <Button key="next" variant="primary" onClick={() => setStep(step + 1)}>
              Next →
            </Button>
          )}
        </>
      }
    >
      <StepBar step={step} onStep={setStep} />
      {panel(
        'Content',
        <>
          <div className="grid items-start gap-4 sm:grid-cols-2">
            <TextField
              form={form}
              name="title"
              label="Title"
              placeholder="Enter post title"
              required
              onValueChange={slug.onTitleChange}
            />
            <TextField
              form={form}
              name="slug"
              label="Slug"
              placeholder="url-friendly-slug"
              hint="Leave empty to auto-generate from title"
              onValueChange={slug.onSlugChange}
            />
          </div>
          <TextareaField
            form={form}
            name="excerpt"
            label="Excerpt"
            rows={2}
            placeholder="Brief summary of the post"
          />
          <div className="flex flex-col gap-1.5">
            <p className="font-medium text-sm">Content</p>
            <PostBodyEditor
              ref={editor}
              data={documentOf(post)}
              onChange={(document) => {
                // The ref is set without a render; the flag after it causes one the first time and
                // no further change later.
                content.current = document
                setIsWritten(true)
              }}
            />
            <p className="text-ink-faint text-xs">
              Use the toolbar to add headers, lists, quotes, tables, products, and more. Press Tab to access
              block tools.
            </p>
          </div>
          <SelectField
            form={form}
            name="category_id"
            label="Category"
            options={[
              { value: '', label: 'Select category' },
              ...categories.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        </>,
      )}
      {panel(
        'Products & Lookbooks',
        <QueryState
          query={{ ...storedLinks, data: editedLinks ?? (post ? storedLinks.data : NO_LINKS) }}
          errorTitle="The linked products and lookbooks could not be loaded"
          errorDescription="Saving the post leaves them as they are."
        >
          {(links) => <PostLinksStep links={links} onChange={setEditedLinks} />}
        </QueryState>,
      )}
      {panel('Media', <MediaStep form={form} postId={post?.id} />)}
      {panel('SEO', <SeoStep form={form} />)}
      {panel('Publish', <PublishStep form={form} />)}
    </DraftDialog>
  )
}

function SavedPostEditor({ postId, onClose }: { postId: string; onClose: () => void }) {
  const query = useQuery(cmsPostQuery(useStoreId(), postId))
  // Tests the data before anything else, so a later refetch that fails does not replace an open
  // editor and lose its input.
  if (query.data) return <PostEditor post={query.data} onClose={onClose} />
  // Covers loading and failure. The child renders nothing because the case with data has already
  // returned above.
  return (
    <Dialog size="lg" title="Edit Post" onClose={onClose}>
      <QueryState query={query} loading={<FormSkeleton />}>
        {() => null}
      </QueryState>
    </Dialog>
  )
}

/** Without a `postId` it writes a new post. */
export function PostEditorModal({ postId, onClose }: { postId: string | null; onClose: () => void }) {
  return postId ? (
    <SavedPostEditor postId={postId} onClose={onClose} />
  ) : (
    <PostEditor post={null} onClose={onClose} />
  )
}
