import { Search } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/button'
import { toast } from '@/ui/toast'
import { ImageField } from './media/image-field'
import { StockPhotoDialog } from './media/stock-photo-dialog'
import type { ProductFieldsProps } from './product-fields'

export interface ProductImageFieldProps extends ProductFieldsProps {
  upload: (file: File) => Promise<string>
}

/** The picture that a product is listed with. */
export function ProductImageField({ draft, errors, onChange, upload }: ProductImageFieldProps) {
  const [isSearching, setIsSearching] = useState(false)
  return (
    <>
      <ImageField
        label="Product Image"
        alt="Product"
        image={draft.image}
        isUploaded={draft.hasUploadedImage}
        onChange={(image, hasUploadedImage) => onChange({ image, hasUploadedImage })}
        upload={upload}
        onUploaded={() => toast({ title: 'Image uploaded', description: 'Product image saved.' })}
        error={errors.image}
        hint="Primary image. Paste a URL or upload a file (JPEG, PNG, GIF, WebP)."
        showsSource
        search={
          <Button
            icon={<Search />}
            title="Open image helper"
            aria-label="Image search"
            onClick={() => setIsSearching(true)}
          >
            <span className="max-sm:hidden">Image search</span>
          </Button>
        }
      />
      {isSearching && (
        <StockPhotoDialog
          about={draft.name.trim() || draft.brand.trim()}
          onClose={() => setIsSearching(false)}
          onChoose={(image) => {
            onChange({ image, hasUploadedImage: false })
            setIsSearching(false)
          }}
        />
      )}
    </>
  )
}
