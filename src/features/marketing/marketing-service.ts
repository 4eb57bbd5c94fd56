import { type QueryKey, queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { mergedSelection } from '@/foundation/backend/merged-selection'
import { unwrap } from '@/foundation/backend/unwrap'
import { roundToCents } from '@/foundation/money/money'
import { allocateCampaignBudget, reduceCampaignBudget } from '@/services/marketing/campaign-budgets'
import {
  type Campaign,
  createCampaign,
  getCampaigns,
  updateCampaign,
} from '@/services/marketing/campaigns-service'
import {
  createPromotion,
  listPromotions,
  type Promotion,
  updatePromotion,
} from '@/services/marketing/promotions-service'
import { uploadAsChosen } from '@/services/media/uploads'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { type CampaignFormValues, campaignColumns } from './campaigns/campaign-form'
import { storedOffer } from './offer-form'
import {
  formType,
  type ListedProduct,
  type PromotionFormData,
  promotionColumns,
} from './promotions/promotion-form'

/** What any write on the page outdates. */
export const MARKETING_KEYS: [QueryKey, ...QueryKey[]] = [
  ['campaigns'],
  ['promotions'],
  ['marketing-figures'],
]

/** Without the assistant's drafts, which wait for approval elsewhere. A merchant's own drafts are listed. */
export async function getListedPromotions(storeId: string) {
  const promotions = await listPromotions(storeId)
  if (!promotions.some(({ status }) => status === 'draft')) return promotions
  const proposed = unwrap(await backendClient.rpc('proposed_promotion_ids', { p_store_id: storeId }))
  return promotions.filter(({ id }) => !proposed.includes(id))
}

// The tills move these figures all day, so none of them is ever fresh.
export const campaignsQuery = (storeId: string) =>
  queryOptions({ queryKey: [storeId, 'campaigns'], staleTime: 0, queryFn: () => getCampaigns(storeId) })

export const promotionsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'promotions'],
    staleTime: 0,
    queryFn: () => getListedPromotions(storeId),
  })

export const marketingFiguresQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'marketing-figures'],
    staleTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrap(await backendClient.rpc('marketing_figures', { p_store_id: storeId }))
    },
  })

/** Asked anew each time the campaign form opens. */
export const deliveryStatusQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'marketing-delivery-status'],
    gcTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrap(await backendClient.rpc('store_marketing_delivery_status', { p_store_id: storeId }))
    },
  })

/** The products that a promotion lists, by id, at today's price of their default variant. Deleted ones are missing. */
export const listedProductsQuery = (storeId: string, productIds: string[]) =>
  queryOptions({
    queryKey: [storeId, 'promotion-products', productIds],
    gcTime: 0,
    queryFn: async () => {
      const products = new Map<string, ListedProduct>()
      if (productIds.length === 0) return products
      await setStoreContext(storeId)
      const variants = unwrap(
        await backendClient
          .from('inventory_view')
          .select('product_id, name, sku, price, image:primary_media_url')
          .eq('store_id', storeId)
          .in('product_id', productIds)
          .order('is_default', { ascending: false, nullsFirst: false }),
      )
      for (const { product_id, ...product } of variants) {
        if (product_id && !products.has(product_id)) products.set(product_id, product)
      }
      return products
    },
  })

interface CampaignSave {
  /** Made when the form opens, so that a retry updates what an earlier attempt created. */
  id: string
  values: CampaignFormValues
  /** The campaign as it was before an edit. */
  campaign: Campaign | null
}

async function storedCampaign(storeId: string, id: string) {
  await setStoreContext(storeId)
  const query = backendClient.from('campaigns').select('*').match({ id, store_id: storeId })
  return unwrap(await query.maybeSingle())
}

async function mergedCampaign(
  storeId: string,
  columns: ReturnType<typeof campaignColumns>,
  campaign: Campaign,
) {
  const { channels, apply_to_days } = campaign
  const readAgain = async () => {
    const stored = (await storedCampaign(storeId, campaign.id)) ?? campaign
    // Of these, both people's choices are kept, so there is nothing to ask.
    return { ...storedOffer(stored), channels, apply_to_days }
  }
  return mergedEdits(columns, storedOffer(campaign), readAgain, ['discount_type', 'discount_value'])
}

/** Saves the campaign, then posts its prepaid budget or the change of it. A failed posting leaves it saved. */
export async function saveCampaign(
  storeId: string,
  { id, values, campaign }: CampaignSave,
): Promise<{ isBudgetPosted: boolean }> {
  const columns = campaignColumns(values)
  const changes = campaign && (await mergedCampaign(storeId, columns, campaign))
  // The budget may have been changed, and posted, from another window. One that is as typed already can also be from an
  // attempt whose answer was lost, and which posted nothing; what is posted is not posted again.
  const stored = campaign && (await storedCampaign(storeId, id))
  const earlierBudget = stored?.budget ?? 0
  const before = earlierBudget === columns.budget ? (campaign?.budget ?? 0) : earlierBudget
  for (const name of ['channels', 'apply_to_days'] as const) {
    const chosen = changes?.[name]
    if (chosen) changes[name] = mergedSelection(stored?.[name] ?? [], campaign?.[name] ?? [], chosen)
  }
  const savedOffer = await (changes
    ? updateCampaign(id, changes, storeId)
    : createCampaign({ ...columns, id }, storeId))

  const change = changes && !('budget' in changes) ? 0 : roundToCents(columns.budget - before)
  if (savedOffer.budget_type !== 'prepaid' || change === 0 || (!campaign && change < 0)) {
    return { isBudgetPosted: true }
  }
  return {
    isBudgetPosted: await (change > 0
      ? allocateCampaignBudget(id, change, storeId, campaign !== null)
      : reduceCampaignBudget(id, -change, storeId)),
  }
}

interface PromotionSave {
  /** Made when the form opens. */
  id: string
  values: PromotionFormData
  /** The promotion as it was before an edit. */
  promotion: Promotion | null
}

const storedPromotion = (promotion: Promotion) => ({ ...storedOffer(promotion), type: formType(promotion) })

export async function savePromotion(storeId: string, { id, values, promotion }: PromotionSave) {
  const columns = promotionColumns(values)
  if (!promotion) return createPromotion({ ...columns, id }, storeId)
  const readAgain = async () => {
    const promotions = await listPromotions(storeId)
    return storedPromotion(promotions.find((one) => one.id === id) ?? promotion)
  }
  const changes = await mergedEdits(columns, storedPromotion(promotion), readAgain, ['type', 'value'])
  return updatePromotion(id, changes, storeId)
}

export async function uploadPromotionImage(storeId: string, { id, file }: { id: string; file: File }) {
  const image = await uploadAsChosen(file, { storeId, promotionId: id })
  return updatePromotion(id, { image }, storeId)
}
