export interface BlockUploadResult {
  /** Empty on failure. */
  url: string
  error?: string
}

export interface ProductPick {
  id: string
  name: string
  image: string | null
  selling_price: number
}

/** What the post's own blocks ask of whoever hosts the editor; they get it as their tool's config. */
export interface BlockRequests {
  pickProduct: (callback: (pick: ProductPick) => void) => void
  uploadImage: (file: File) => Promise<BlockUploadResult>
  uploadVideo: (file: File) => Promise<BlockUploadResult>
}
