/*
 * Reads and writes the sheets that hold a variant's values under a template. The functions set the
 * store context before they query, and the full reads share one select that brings in template,
 * variant and field values. Writes of a single sheet meet in one helper, which calls a database
 * function, starts the cache refreshes and reads the sheet back. Updating and copying first read
 * what is stored, because that database function is addressed by variant and template and takes
 * the values as a whole. Publishing for several variants has its own database call and returns
 * nothing.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { refreshSpecificationsCache, refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import { unwrap } from '@/foundation/backend/unwrap'
import type {
  ProductSpecification,
  SpecificationData,
  SpecificationStatus,
} from '@/services/specifications/specification-records'

export interface SpecificationFilters {
  variantId?: string
  templateId?: string
  status?: SpecificationStatus
}

export interface SpecificationInput {
  variantId: string
  templateId: string
  specificationData: SpecificationData
  status?: SpecificationStatus
}

export interface SpecificationCopy {
  sourceVariantId: string
  targetVariantId: string
  /** Which sheet to take from a source that has several; else the one edited last. */
  preferredTemplateId?: string
}

/**
 * The store filter sits here, so a caller only adds its own conditions and a sheet of another
 * store is simply not found.
 */
const sheetsOf = (storeId: string) =>
  backendClient
    .from('product_specifications')
    .select(
      `*, template:specification_templates(id, name, category_id),
      variant:product_variants(id, name, sku, product:products(id, name, category_id)),
      field_values:specification_field_values(*)`,
    )
    .eq('store_id', storeId)

/**
 * Neither refresh is awaited, so a write returns without waiting for the caches and must not count
 * on them being fresh yet.
 */
export function refreshCachesAfterSpecificationWrite(storeId: string): void {
  void refreshStoreInfoCache(storeId)
  void refreshSpecificationsCache(storeId)
}

/** Newest first. */
export async function getProductSpecifications(
  storeId: string,
  { variantId, templateId, status }: SpecificationFilters = {},
): Promise<ProductSpecification[]> {
  await setStoreContext(storeId)
  // An omitted filter adds no condition, and those given must all hold. Since the cap applies
  // after sorting, a store with more sheets than that loses the oldest from the result.
  return unwrap(
    await sheetsOf(storeId)
      .match({
        ...(variantId && { variant_id: variantId }),
        ...(templateId && { template_id: templateId }),
        ...(status && { status }),
      })
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching product specifications:',
  )
}

export async function getProductSpecification(
  storeId: string,
  id: string,
): Promise<ProductSpecification | null> {
  await setStoreContext(storeId)
  // No match gives null instead of an error.
  return unwrap(await sheetsOf(storeId).eq('id', id).maybeSingle(), 'Error fetching product specification:')
}

export async function getProductSpecificationByVariantAndTemplate(
  storeId: string,
  { variantId, templateId }: Pick<SpecificationInput, 'variantId' | 'templateId'>,
): Promise<ProductSpecification | null> {
  await setStoreContext(storeId)
  // Expects at most one sheet per variant and template: `maybeSingle` answers null for none and an
  // error for two.
  return unwrap(
    await sheetsOf(storeId).match({ variant_id: variantId, template_id: templateId }).maybeSingle(),
    'Error fetching product specification:',
  )
}

/**
 * Variant and template identify the sheet, so the caller passes no sheet id. An undefined `status`
 * drops out of the JSON request, which leaves the choice to the database function.
 */
async function upsert(
  storeId: string,
  input: SpecificationInput,
  logAs: string,
): Promise<ProductSpecification> {
  await setStoreContext(storeId)
  const [specification] = unwrap(
    await backendClient.rpc('upsert_product_specification', {
      p_store_id: storeId,
      p_variant_id: input.variantId,
      p_template_id: input.templateId,
      p_specification_data: input.specificationData,
      p_status: input.status,
    }),
    logAs,
  )
  // Comes before the read below, so the caches are refreshed even if reading the sheet back fails.
  refreshCachesAfterSpecificationWrite(storeId)
  // The write yields an id; this read adds the joined template, variant and field values that
  // callers expect.
  const sheet = specification?.o_id && (await getProductSpecification(storeId, specification.o_id))
  if (!sheet) throw new Error('Specification not found')
  return sheet
}

/** Replaces a sheet that the variant already has under the template. */
export const createProductSpecification = (
  storeId: string,
  { status = 'draft', ...input }: SpecificationInput,
) => upsert(storeId, { ...input, status }, 'Error creating product specification:')

/** The given values replace the stored ones as a whole; nothing is merged. */
export async function updateProductSpecification(
  storeId: string,
  {
    id,
    specificationData,
    status,
  }: { id: string } & Partial<Pick<SpecificationInput, 'specificationData' | 'status'>>,
): Promise<ProductSpecification> {
  // Turns the id into the variant and template that the write needs, and supplies the values when
  // the caller changes the status alone.
  const storedSheet = await getProductSpecification(storeId, id)
  if (!storedSheet) throw new Error('Specification not found')
  // Only omitted values fall back to the stored ones. An empty object is not nullish, so it is
  // sent as given.
  return upsert(
    storeId,
    {
      variantId: storedSheet.variant_id,
      templateId: storedSheet.template_id,
      specificationData: specificationData ?? storedSheet.specification_data,
      status,
    },
    'Error updating product specification:',
  )
}

/** Publishes the same values for several variants in one transaction. */
export async function publishProductSpecifications(
  storeId: string,
  input: { variantIds: string[]; templateId: string; specificationData: SpecificationData },
): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('publish_product_specifications', {
      p_store_id: storeId,
      p_variant_ids: input.variantIds,
      p_template_id: input.templateId,
      p_specification_data: input.specificationData,
    }),
    'Error updating product specification:',
  )
  // One refresh covers the whole list of variants.
  refreshCachesAfterSpecificationWrite(storeId)
}

/** A variant's sheets, the one edited last first. */
export async function getVariantSheets(storeId: string, variantId: string) {
  await setStoreContext(storeId)
  // Of the field values only the names are read, which is enough for the check on own values when
  // copying. No cap applies here.
  return unwrap(
    await backendClient
      .from('product_specifications')
      .select('*, field_values:specification_field_values(field_name)')
      .match({ store_id: storeId, variant_id: variantId })
      .order('updated_at', { ascending: false }),
    'Error fetching product specifications:',
  )
}

/** Writes the source's sheet to the target as a draft. Returns null when `mayReplace` declines to replace a stored one. */
export async function copyProductSpecifications(
  storeId: string,
  { sourceVariantId, targetVariantId, preferredTemplateId }: SpecificationCopy,
  mayReplace: () => Promise<boolean>,
): Promise<ProductSpecification | null> {
  const sheets = await getVariantSheets(storeId, sourceVariantId)
  // Without a preferred template, or when the source has no sheet under it, this falls back to the
  // first sheet, which is the one edited last.
  const source = sheets.find((sheet) => sheet.template_id === preferredTemplateId) ?? sheets[0]
  if (!source) throw new Error('Source product has no specifications to copy')

  const target = { variantId: targetVariantId, templateId: source.template_id }
  const storedSheet = await getProductSpecificationByVariantAndTemplate(storeId, target)
  // The question is asked only when a sheet would be replaced, and before anything is written, so
  // declining leaves the target untouched.
  if (storedSheet && !(await mayReplace())) return null
  // Saved for sales channels without a field on the sheet, these are true of one variant only.
  const isOwn = ([name]: [string, unknown]) =>
    ['gtin', 'condition'].includes(name) && !source.field_values.some(({ field_name }) => field_name === name)
  // Own values come from the target, everything else from the source. With no `gtin` field on the
  // source's sheet, a source of color red, gtin 1 and a target of color blue, gtin 2 give color
  // red, gtin 2. A target without a sheet gets no gtin at all.
  const specificationData = Object.fromEntries([
    ...Object.entries(source.specification_data).filter((entry) => !isOwn(entry)),
    ...Object.entries(storedSheet?.specification_data ?? {}).filter(isOwn),
  ])
  // No status is passed, so the result is a draft even where the replaced sheet had another
  // status.
  return createProductSpecification(storeId, { ...target, specificationData })
}
