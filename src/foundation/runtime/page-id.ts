import { newId } from '@/foundation/runtime/new-id'

/** Goes with a request for a mailed code: others can ask for codes to the same address, and this page's own stays good. */
export const PAGE_ID = newId()
