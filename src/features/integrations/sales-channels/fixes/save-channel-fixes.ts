/*
 * Writes the filled-in fixes to two places: brand, description and image go to the product,
 * condition and GTIN to the variant's specification sheet. The sheet is updated if the variant has
 * one; otherwise one is created from the first template of the product's category.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { updateProduct } from '@/services/products/product-service'
import {
  createProductSpecification,
  getVariantSheets,
  updateProductSpecification,
} from '@/services/specifications/specifications-service'
import { getTemplatesByCategory } from '@/services/specifications/template-service'
import { type Fixes, filledIn, PRODUCT_FIX_FIELDS, SPEC_FIX_FIELDS } from './fix-fields'

interface ChannelFixes {
  productId: string
  variantId: string
  fixes: Fixes
}

/**
 * Undefined when the product has no category or its category has no templates.
 */
async function firstTemplateId(storeId: string, productId: string) {
  await setStoreContext(storeId)
  const { category_id } = unwrap(
    await backendClient
      .from('products')
      .select('category_id')
      .match({ store_id: storeId, id: productId })
      .single(),
  )
  return category_id ? (await getTemplatesByCategory(storeId, category_id))[0]?.id : undefined
}

async function saveToSheet(storeId: string, { productId, variantId }: ChannelFixes, fixes: Fixes) {
  const templateId = await firstTemplateId(storeId, productId)
  // A failed read must not pass for "no sheet": creating one replaces the values of the one that is there.
  const sheets = await getVariantSheets(storeId, variantId)
  // Prefers the sheet of the category's template; failing that, the highest version wins, so
  // versions 1, 3 and 2 give 3.
  const sheet =
    sheets.find(({ template_id }) => template_id === templateId) ??
    sheets.sort((a, b) => b.version - a.version)[0]
  if (sheet) {
    // Stored values come first, so the fixes override matching keys and the rest of the sheet is
    // kept.
    const specificationData = { ...sheet.specification_data, ...fixes }
    return updateProductSpecification(storeId, { id: sheet.id, specificationData, status: 'published' })
  }
  // Only creating needs a template; an existing sheet was already handled above.
  if (!templateId) {
    throw new Error(
      'No specification template exists for this product’s category. Create one in Product Specifications first.',
    )
  }
  return createProductSpecification(storeId, {
    variantId,
    templateId,
    specificationData: fixes,
    status: 'published',
  })
}

/** The product's fields are written first, and stay written if the specification sheet then fails. */
export async function saveChannelFixes(storeId: string, input: ChannelFixes) {
  const product = filledIn(input.fixes, PRODUCT_FIX_FIELDS)
  const spec = filledIn(input.fixes, SPEC_FIX_FIELDS)
  if (product) await updateProduct(input.productId, product, storeId)
  if (spec) await saveToSheet(storeId, input, spec)
  return { product: Boolean(product), spec: Boolean(spec) }
}
