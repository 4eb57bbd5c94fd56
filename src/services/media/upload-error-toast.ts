import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { EdgeFunctionError } from '@/foundation/backend/edge-functions'

/** Prefers the upload function's own reason, such as a full storage quota, to the generic apology. */
export const uploadErrorToast = (error: Error) => ({
  title: 'Upload failed',
  description:
    (error instanceof EdgeFunctionError && error.rawMessage) ||
    getErrorMessage(error, 'Unable to upload image'),
})
