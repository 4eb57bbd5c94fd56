import * as z from 'zod'
import { storageObjectPathFromUrl } from '@/services/media/stored-images'

export const imageSchema = z.object({
  url: z.string(),
  /** An uploaded file, whose URL can't be edited. */
  isUploaded: z.boolean(),
})
export type ImageValue = z.infer<typeof imageSchema>

export const openedImage = (url: string | null | undefined): ImageValue => ({
  url: url ?? '',
  isUploaded: storageObjectPathFromUrl(url ?? '') !== null,
})

export const isWebAddress = (url: string) => URL.canParse(url) && /^https?:$/.test(new URL(url).protocol)

/** Accepts http(s) URLs, and whatever is already stored. */
export function imageAddressError({ url }: ImageValue, stored: ImageValue | undefined): string | undefined {
  if (!url || url === stored?.url || isWebAddress(url)) return undefined
  return 'Enter the whole address of the picture, beginning with https://'
}
