/*
 * A button that submits the store's products for review, shared by the marketplace notices. It
 * names 'listing-status' for invalidation, the data those notices depend on.
 */
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { submitMarketplaceListing } from '@/services/online-store/listing-review'
import { Button, type ButtonProps } from '@/ui/button'

interface SubmitListingButtonProps extends Pick<ButtonProps, 'variant' | 'size' | 'className'> {
  label: string
}

export function SubmitListingButton({ label, ...rest }: SubmitListingButtonProps) {
  const submit = useStoreMutation({
    mutationFn: submitMarketplaceListing,
    invalidates: [['listing-status']],
    successToast: 'Products submitted for review',
    errorToast: 'Submit failed',
  })
  // The caller's props are spread first, so they can't replace the busy state or the click
  // handler.
  return (
    <Button {...rest} busy={submit.isPending} onClick={() => submit.mutate()}>
      {submit.isPending ? 'Submitting…' : label}
    </Button>
  )
}
