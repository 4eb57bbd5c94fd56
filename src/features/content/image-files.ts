/**
 * Gives the upload hint and two small helpers for image files.
 */
export const IMAGE_HINT = 'JPEG, PNG, GIF, WebP up to 10MB'

export const isImageFile = (file: File) => file.type.startsWith('image/')

/**
 * Only the last extension goes: 'a.b.png' gives 'a.b'.
 */
export const nameWithoutExtension = (file: File) => file.name.replace(/\.[^/.]+$/, '')
