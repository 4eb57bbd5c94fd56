/** The MIME types accepted for photos, logos and avatars. */
export const IMAGE_TYPES = ['image/jpeg', 'image/jpg', 'image/png', 'image/gif', 'image/webp']

/** The same, for a file input's `accept`. */
export const IMAGE_ACCEPT = IMAGE_TYPES.join(',')
