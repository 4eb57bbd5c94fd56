/*
 * Joins the actions on collections and promotions, for operators and merchants, into one table
 * dispatched under `storefront.marketplace_enabled`.
 */
import { dispatch } from '../server/placements/actions.ts'
import { collectionActions } from '../server/placements/collections.ts'
import { merchantPromotionActions, operatorPromotionActions } from '../server/placements/promotions.ts'

export default dispatch('storefront.marketplace_enabled', {
  ...collectionActions,
  ...operatorPromotionActions,
  ...merchantPromotionActions,
})
