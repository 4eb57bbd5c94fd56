/*
 * Connects the main image field with a dialog that finds stock photos. The button opens the
 * dialog, and a chosen photo is written to the form's `image` before the dialog closes.
 */
import { Search } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/button'
import { toast } from '@/ui/toast'
import { MainImageField, type MainImageFieldProps } from './main-image-field'
import { StockPhotoDialog } from './media/stock-photo-dialog'

/** The main image, with a search for stock photos. */
export function ProductImageField({ form, upload }: Pick<MainImageFieldProps, 'form' | 'upload'>) {
  // The dialog is mounted only while this is true, so each search starts afresh, with the
  // product's name or, if that is blank, its brand.
  const [isSearching, setIsSearching] = useState(false)
  return (
    <>
      <MainImageField
        form={form}
        upload={upload}
        onUploaded={() => toast({ title: 'Image uploaded', description: 'Product image saved.' })}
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
          about={form.getValues('name').trim() || form.getValues('brand').trim()}
          onClose={() => setIsSearching(false)}
          onChoose={(url) => {
            // `setValue` marks nothing as changed unless told to, hence `shouldDirty`. The address
            // is marked as not uploaded, unlike a file that was sent.
            form.setValue('image', { url, isUploaded: false }, { shouldDirty: true })
            setIsSearching(false)
          }}
        />
      )}
    </>
  )
}
