import { useCallback, useEffect, useRef } from 'react'
import { removeUnusedFiles } from '@/services/stored-images'
import { uploadViaPresignedUrl } from '@/services/uploads'

/**
 * Stores pictures for records that are not saved yet and gives their addresses. Those that nothing shows when the form
 * closes are removed again.
 */
export function useImageUploads(storeId: string | null) {
  const stored = useRef<string[]>([])
  useEffect(
    () => () => {
      void removeUnusedFiles(stored.current)
    },
    [],
  )
  return useCallback(
    async (file: File): Promise<string> => {
      if (!storeId) throw new Error('No store is open.')
      const { publicUrl } = await uploadViaPresignedUrl(file, { scope: 'product-images', ownerId: storeId })
      stored.current.push(publicUrl)
      return publicUrl
    },
    [storeId],
  )
}
