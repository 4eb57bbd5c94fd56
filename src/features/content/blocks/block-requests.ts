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

/** The callbacks that custom blocks need from the page around the editor, passed in their tool config. */
export interface BlockRequests {
  /** An amount in the open store's currency. */
  formatPrice: (amount: number) => string
  pickProduct: (callback: (pick: ProductPick) => void) => void
  uploadImage: (file: File) => Promise<BlockUploadResult>
  uploadVideo: (file: File) => Promise<BlockUploadResult>
}
