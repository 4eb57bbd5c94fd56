/*
 * Builds the Meta ads endpoint from separate reads and writes.
 */
import { adOperations } from '../server/ads/ad-operations.ts'
import { metaReads, metaWrites } from '../server/ads/meta-operations.ts'

export default adOperations(metaReads, metaWrites)
