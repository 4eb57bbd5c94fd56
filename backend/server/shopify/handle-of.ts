import { sha256 } from '../sha256.ts'

/** The handle of the product that a push makes for a SKU. It differs even where SKUs differ only in punctuation or case. */
export const handleOf = (sku: string) =>
  [...(sku.toLowerCase().match(/[a-z0-9]+/g) ?? []), sha256(sku).slice(0, 8)].join('-')
