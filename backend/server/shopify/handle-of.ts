import { createHash } from 'node:crypto'

/** The handle of the product that a push makes for a SKU. It differs even where SKUs differ only in punctuation or case. */
export const handleOf = (sku: string) =>
  [
    ...(sku.toLowerCase().match(/[a-z0-9]+/g) ?? []),
    createHash('sha256').update(sku).digest('hex').slice(0, 8),
  ].join('-')
