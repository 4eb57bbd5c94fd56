/*
 * Connects the block editor to product picking, price formatting and uploads. The tools get one
 * requests object: uploads run as mutations and answer with a result, while a product request
 * opens the picker and is answered through the callback the tool passed in.
 */
import { useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { uploadLookbookImage } from '@/services/media/stored-images'
import { uploadViaPresignedUrl } from '@/services/media/uploads'
import { BlockEditor, type BlockEditorProps } from '@/shared/block-editor/block-editor'
import type { BlockRequests, BlockUploadResult, ProductPick } from '../blocks/block-requests'
import { ProductPickerModal } from '../product-picker-modal'

async function uploadVideo(storeId: string, file: File) {
  const { publicUrl } = await uploadViaPresignedUrl(file, { scope: 'lookbooks', ownerId: storeId })
  return { url: publicUrl }
}

/**
 * Turns a failed upload into a result with an empty url and a message, so the tool has one shape
 * to handle and no rejected promise.
 */
const resultOf = (upload: Promise<{ url: string }>): Promise<BlockUploadResult> =>
  upload.catch((error: unknown) => ({ url: '', error: getErrorMessage(error, 'Upload failed') }))

/** The block editor with a post's tools; it handles their requests for a product or an upload. */
export function PostBodyEditor(props: Pick<BlockEditorProps, 'data' | 'onChange' | 'ref'>) {
  // The callback is wrapped in an object because React would call a bare function given to
  // setRequest as a state updater.
  const [request, setRequest] = useState<{ callback: (pick: ProductPick) => void } | null>(null)
  const image = useStoreMutation({ mutationFn: uploadLookbookImage, errorToast: 'Upload failed' })
  const video = useStoreMutation({ mutationFn: uploadVideo, errorToast: 'Upload failed' })
  const { formatPrice } = useCurrency()
  const requests: BlockRequests = {
    formatPrice,
    pickProduct: (callback) => setRequest({ callback }),
    uploadImage: (file) => resultOf(image.mutateAsync(file)),
    uploadVideo: (file) => resultOf(video.mutateAsync(file)),
  }
  // The tool setup is imported when the editor asks for it, which keeps it out of the initial
  // bundle. The picker returns a list even for a single choice; if it is empty, the callback is
  // not called.
  return (
    <>
      <BlockEditor
        {...props}
        loadSetup={async () => (await import('../blocks/post-setup')).postSetup(requests)}
        label="Content"
        placeholder="Start writing your post content..."
        minHeight={100}
        className="post-editor"
      />
      {request && (
        <ProductPickerModal
          multiple={false}
          onSelect={([product]) =>
            product &&
            request.callback({
              id: product.id,
              name: product.product_name,
              image: product.image_url,
              selling_price: product.price,
            })
          }
          onClose={() => setRequest(null)}
        />
      )}
    </>
  )
}
