import { storageObjectPathFromUrl } from '@/services/media/stored-images'

export const isUploadedImage = (url: string) => storageObjectPathFromUrl(url) !== null

/** An address that was stored before passes as it is. */
export function imageAddressError(image: string, stored: string | undefined): string | undefined {
  const isWebAddress = URL.canParse(image) && /^https?:$/.test(new URL(image).protocol)
  if (!image || image === stored || isWebAddress) return undefined
  return 'Enter the whole address of the picture, beginning with https://'
}
