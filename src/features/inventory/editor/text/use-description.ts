import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { Product } from '@/services/products/product-records'
import { getProductById } from '@/services/products/product-service'
import { type BlockDocument, htmlToBlocks, isBlockDocument } from '@/shared/block-editor/block-document'

export interface Description {
  /** Null while it is loading or when that failed. */
  document: BlockDocument | null
  isLoading?: boolean
  retry?: () => void
}

type Described = Pick<Product, 'description' | 'description_blocks'>

/** Converts a stored description to the editor's format. */
export function storedDocument(product: Described | null | undefined): BlockDocument {
  const blocks = product?.description_blocks
  return isBlockDocument(blocks) ? blocks : htmlToBlocks(product?.description)
}

/** Loads one product's description, which catalogue rows omit, and caches it until its editor closes. */
export function useDescription(productId: string | undefined): Description {
  const { data, isLoading, refetch } = useStoreQuery(
    ['product-description', productId],
    async (storeId) => storedDocument(await getProductById(productId ?? '', storeId)),
    { enabled: productId !== undefined, gcTime: 0, staleTime: Number.POSITIVE_INFINITY },
  )
  return {
    document: productId === undefined ? storedDocument(null) : (data ?? null),
    isLoading,
    retry: () => void refetch(),
  }
}
