import { capitalize } from '@/foundation/text/words'

/** "net30" reads "Net 30". */
export const paymentTermsLabel = (terms: string | null) =>
  capitalize((terms ?? '').replace(/^net(?=\d)/, 'net '))
