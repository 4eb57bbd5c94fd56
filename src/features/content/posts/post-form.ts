/*
 * Translates between a stored post and the flat text values of its form. postValues fills the
 * form, postSchema checks and trims the input, and postDataOf turns the result into the data to
 * save. The schedule and the keywords change shape on the way: an instant becomes local
 * date-and-time text, and a list becomes one comma-separated string.
 */
import * as z from 'zod'
import { type BlockDocument, isBlockDocument } from '@/shared/block-editor/block-document'
import { optionalText } from '@/shared/forms/schemas'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { STATUSES } from '../content-status'
import type { CmsPost, PostSubmission } from './posts-service'

const fields = z.object({
  title: z.string().trim(),
  slug: z.string().trim(),
  excerpt: optionalText(),
  featured_image: optionalText(),
  featured_image_mobile: optionalText(),
  category_id: optionalText(),
  author_type: z.string().pipe(z.enum(['user', 'store'])),
  status: z.string().pipe(z.enum(STATUSES)),
  scheduleDate: z.string(),
  seo_title: optionalText(),
  seo_description: optionalText(),
  keywords: z.string().trim(),
})

/**
 * A date is required for a scheduled post alone. The path attaches the message to the date field.
 */
export const postSchema = fields.refine(
  ({ status, scheduleDate }) => status !== 'scheduled' || scheduleDate,
  {
    path: ['scheduleDate'],
    message: 'Choose when the post is to be published',
  },
)

type PostValues = z.input<typeof postSchema>
export type PostForm = ZodForm<PostValues, z.output<typeof postSchema>>

/** An instant as a date-and-time field holds it: in the browser's zone, to the minute. */
export const localMinute = (instant: Date) =>
  new Date(instant.getTime() - instant.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)

/**
 * With the browser at UTC+2 the offset is -120, so 10:30 UTC becomes 12:30. A post without a
 * schedule gives an empty string.
 */
const scheduleDateOf = (post: CmsPost | null) =>
  post?.scheduled_at ? localMinute(new Date(post.scheduled_at)) : ''

/**
 * Content that is not a block document gives null, as for a new post.
 */
export const documentOf = (post: CmsPost | null) =>
  post && isBlockDocument(post.content) ? post.content : null

export const postValues = (post: CmsPost | null): PostValues => ({
  title: post?.title ?? '',
  slug: post?.slug ?? '',
  excerpt: post?.excerpt ?? '',
  featured_image: post?.featured_image ?? '',
  featured_image_mobile: post?.featured_image_mobile ?? '',
  category_id: post?.category_id ?? '',
  author_type: post?.author_type ?? 'user',
  status: post?.status ?? 'draft',
  scheduleDate: scheduleDateOf(post),
  seo_title: post?.seo_title ?? '',
  seo_description: post?.seo_description ?? '',
  keywords: post?.seo_keywords?.join(', ') ?? '',
})

export function postDataOf(
  { scheduleDate, keywords, slug, ...fields }: z.output<typeof postSchema>,
  /** Undefined as long as nothing was written. */
  content: BlockDocument | undefined,
  post: CmsPost | null,
): PostSubmission['postData'] {
  // An untouched field keeps its instant, seconds included.
  const instant = () =>
    scheduleDate === scheduleDateOf(post) ? post?.scheduled_at : new Date(scheduleDate).toISOString()
  // Keywords are trimmed and blanks dropped, so "a, ,b" gives a and b, while an empty field gives
  // null. Leaving the scheduled status clears the date. A stored 10:30:45 shows as 10:30 in the
  // field; if that text is unchanged, the stored instant is kept, otherwise the text is read as
  // local time.
  return {
    ...fields,
    slug: slug || undefined,
    content,
    scheduled_at: fields.status === 'scheduled' && scheduleDate ? instant() : null,
    seo_keywords: keywords
      ? keywords
          .split(',')
          .map((keyword) => keyword.trim())
          .filter(Boolean)
      : null,
  }
}
