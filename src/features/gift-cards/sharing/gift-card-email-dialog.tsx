/*
 * Previews a gift card email and, on confirmation, sends it through an edge function with a
 * picture and a PDF of the card attached to the request. The preview and the request use the same
 * recipient, name and email type, worked out once per render. The picture is taken from a second,
 * off-screen rendering of the card, which therefore has to stay mounted while the dialog is open.
 * What happens after success depends on whether a mail sender is configured.
 */
import { Send } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { settings } from '@/foundation/runtime/settings'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { giftCardEmailType } from '@/services/marketing/gift-card-message'
import { offerDay } from '@/services/marketing/offer-day'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import type { ShownGiftCard } from '../gift-card-queries'
import { captureCard, cardPdf } from './card-files'
import { EmailPreview } from './email-preview'
import { GiftCardFace } from './gift-card-face'
import { maskEmail } from './mask-email'

/**
 * Height of the PDF page; `cardPdf` supplies the width and converts to points, so 53.98 mm becomes
 * about 153.
 */
const PAGE_HEIGHT_MM = 53.98
const CLOSE_AFTER_MS = 2000

interface GiftCardEmailDialogProps {
  giftCard: ShownGiftCard
  recipient: string
  onClose: () => void
}

export function GiftCardEmailDialog({ giftCard: card, recipient, onClose }: GiftCardEmailDialogProps) {
  const { store } = useCurrentStore()
  // Points at the wrapper of the off-screen card, which `captureCard` reads when sending starts.
  // It is null until the dialog has mounted.
  const face = useRef<HTMLDivElement>(null)
  const storeName = store?.store_name || 'Your Store'
  const name = card.customers?.name || 'Valued Customer'
  // With `keepShort`, a local part of up to five characters is left as it is: `maria` stays whole,
  // while `robert` becomes `rober****`.
  const maskedEmail = maskEmail(recipient, { keepShort: true })
  const type = giftCardEmailType(card, offerDay())

  // The picture has to exist before the PDF, which embeds it. Both are ready before the edge
  // function is called, so a failed capture or conversion means no request is made. The toast is
  // switched off because the footer reports the error.
  const send = useStoreMutation({
    mutationFn: async (storeId) => {
      const png = await captureCard(face.current)
      await invokeEdgeFunction('send-gift-card-email', {
        giftCardId: card.id,
        storeId,
        recipientEmail: recipient,
        recipientName: name,
        emailType: type,
        giftCardImagePNG: png,
        giftCardImagePDF: await cardPdf(png, PAGE_HEIGHT_MM),
      })
    },
    errorToast: false,
  })
  useEffect(() => {
    // Without a configured sender the dialog stays open, so that the warning about handing over
    // the card can be read.
    if (!send.isSuccess || !settings.mailSender) return
    const timer = setTimeout(onClose, CLOSE_AFTER_MS)
    // Clears the timer on unmount or when `onClose` changes. A caller that passes a new function
    // on each render restarts the two seconds each time, so a stable one is better.
    return () => clearTimeout(timer)
  }, [send.isSuccess, onClose])

  // The card to capture is moved off the screen rather than hidden with `display: none`, since an
  // element without layout has a `scrollHeight` of 0 and `captureCard` measures it. Sending stays
  // disabled after success, so one opening of the dialog sends at most one successful request, but
  // after an error it can be tried again.
  return (
    <Dialog
      title="Email Gift Card Preview"
      description={`Preview the email before sending to ${maskedEmail}`}
      bodyClassName="flex flex-col gap-4 text-sm"
      onClose={onClose}
      footer={
        <>
          {send.isSuccess && settings.mailSender && (
            <p role="status" className="w-full text-sm text-success-ink">
              ✅ Gift card email sent successfully to {recipient}!
            </p>
          )}
          {send.isSuccess && !settings.mailSender && (
            <p role="status" className="w-full text-sm text-warning-ink">
              No mail server is set up. Unless your store has a mail provider of its own, give the customer
              the card yourself.
            </p>
          )}
          {send.isError && (
            <p role="alert" className="w-full text-danger-ink text-sm">
              ❌ {getEdgeErrorMessage(send.error, 'Failed to send email')}
            </p>
          )}
          <Button disabled={send.isPending} onClick={onClose}>
            Close
          </Button>
          <Button
            variant="primary"
            icon={<Send />}
            busy={send.isPending}
            disabled={send.isSuccess}
            onClick={() => send.mutate()}
          >
            {send.isSuccess && settings.mailSender ? 'Sent!' : send.isPending ? 'Sending...' : 'Send Email'}
          </Button>
        </>
      }
    >
      <EmailPreview
        card={card}
        type={type}
        to={recipient}
        name={name}
        storeName={storeName}
        storeEmail={store?.email?.trim()}
      />
      <div aria-hidden="true" className="fixed top-0 left-[-9999px]">
        <GiftCardFace
          ref={face}
          card={card}
          month="long"
          storeName={storeName}
          recipientName={name}
          maskedEmail={maskedEmail}
        />
      </div>
    </Dialog>
  )
}
