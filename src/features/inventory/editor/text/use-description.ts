import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { Product } from '@/services/products/product-records'
import { getProductById } from '@/services/products/product-service'
import { type BlockDocument, htmlToBlocks, isBlockDocument } from '@/shared/block-editor/block-document'

export interface Description {
  /** Null while it is loading or when that failed. */
  document: BlockDocument | null
  /** The same as it is stored. */
  html?: string | null
  /** Shoppers are shown a text of the online store's own in its place. */
  isReplacedOnline?: boolean
  isLoading?: boolean
  retry?: () => void
}

type Described = Pick<Product, 'description' | 'description_blocks' | 'online_description'>

/** Converts a stored description to the editor's format. */
export function storedDescription(product: Described | null | undefined) {
  const {
    description: html = null,
    description_blocks: blocks,
    online_description: onlineText,
  } = product ?? {}
  return {
    document: isBlockDocument(blocks) ? blocks : htmlToBlocks(html),
    html,
    isReplacedOnline: Boolean(onlineText),
  }
}

/** Loads one product's description, which catalogue rows omit, and caches it until its editor closes. */
export function useDescription(productId: string | undefined): Description {
  const { data, isLoading, refetch } = useStoreQuery(
    ['product-description', productId],
    async (storeId) => storedDescription(await getProductById(productId ?? '', storeId)),
    { enabled: productId !== undefined, gcTime: 0, staleTime: Number.POSITIVE_INFINITY },
  )
  return {
    ...(productId === undefined ? storedDescription(null) : (data ?? { document: null })),
    isLoading,
    retry: () => void refetch(),
  }
}
