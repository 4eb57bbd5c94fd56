import { adOperations } from '../server/ads/ad-operations.ts'
import { googleReads, googleWrites } from '../server/ads/google-operations.ts'

export default adOperations(googleReads, googleWrites)
