/*
 * Serves the merchants' and the operators' ad actions from one table, dispatched under
 * `advertising.enabled`.
 */
import { dispatch } from '../server/placements/actions.ts'
import { merchantAdActions } from '../server/placements/merchant-ads.ts'
import { operatorAdActions } from '../server/placements/operator-ads.ts'

export default dispatch('advertising.enabled', { ...merchantAdActions, ...operatorAdActions })
