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

/** A stored description as the editor takes it. */
export function storedDocument(product: Described | null | undefined): BlockDocument {
  const blocks = product?.description_blocks
  return isBlockDocument(blocks) ? blocks : htmlToBlocks(product?.description)
}

/** Catalogue rows come without their descriptions: reads that of one product for as long as its editor is open. */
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
