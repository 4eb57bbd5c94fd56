/*
 * Shows a gift card and lets the user download it as a PNG or a PDF. The card on display is also
 * the one captured, so the file matches what is on screen. Both formats begin with the same
 * capture; the PDF wraps that picture in a page, and the result is turned from a data URL into a
 * file and saved. The dialog stays open afterwards, so the other format can be fetched too.
 */
import { Download } from 'lucide-react'
import { useRef } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { saveFile } from '@/foundation/files/save-file'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import type { ShownGiftCard } from '../gift-card-queries'
import { captureCard, cardPdf, fileOf } from './card-files'
import { GiftCardFace } from './gift-card-face'
import { maskEmail } from './mask-email'

/**
 * Drives the buttons, the toast texts and the file extension. A further entry would need its own
 * branch in the mutation, where whatever is not `PNG` becomes a PDF.
 */
const FORMATS = ['PNG', 'PDF'] as const
/**
 * Page height for `cardPdf`: 56.5 mm comes to about 160 points.
 */
const PAGE_HEIGHT_MM = 56.5

export function GiftCardPrintDialog({
  giftCard: card,
  onClose,
}: {
  giftCard: ShownGiftCard
  onClose: () => void
}) {
  // Refers to the card's own wrapper rather than the scrolling box around it, so the capture is
  // not limited to the part scrolled into view.
  const face = useRef<HTMLDivElement>(null)
  const download = useAppMutation({
    // The input is the chosen format. For a card with the code `ABC123`, `PDF` saves
    // `gift-card-ABC123.pdf`. Both branches yield a base64 data URL, which is the form `fileOf`
    // splits into type and bytes.
    mutationFn: async (format: (typeof FORMATS)[number]) => {
      const png = await captureCard(face.current)
      const content = format === 'PNG' ? png : await cardPdf(png, PAGE_HEIGHT_MM)
      saveFile(fileOf(content, `gift-card-${card.code}.${format.toLowerCase()}`))
    },
    // The second argument is the format the mutation was started with, so the message names the
    // right one.
    successToast: (_, format) => ({
      title: 'Success',
      description: `Gift card downloaded as ${format}`,
      variant: 'success',
    }),
    errorToast: (_, format) => ({ title: 'Error', description: `Failed to download gift card as ${format}` }),
  })
  // Only the clicked button looks busy, but both are disabled until the download settles, so two
  // captures cannot overlap. Deleted cards come without customer and store, hence the optional
  // reads: the name falls back to `issued_to` and then to a general phrase. The address is masked
  // without `keepShort`, so even a short local part gets stars: `anna` becomes `anna****`.
  return (
    <Dialog
      size="lg"
      title="Print Gift Card"
      description="Download this beautiful gift card as PNG or PDF for printing or digital sharing"
      bodyClassName="flex flex-col gap-3 text-ink-soft text-sm"
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Close</Button>
          {FORMATS.map((format) => (
            <Button
              key={format}
              variant={format === 'PDF' ? 'primary' : 'secondary'}
              icon={<Download />}
              busy={download.pendingInput === format}
              disabled={download.isPending}
              onClick={() => download.mutate(format)}
            >
              <span>
                <span className="max-sm:hidden">Download as </span>
                {format}
              </span>
            </Button>
          ))}
        </>
      }
    >
      <div className="shrink-0 overflow-x-auto rounded-xl bg-canvas p-3.5">
        <GiftCardFace
          ref={face}
          card={card}
          month="short"
          storeName={card.stores?.store_name}
          recipientName={card.customers?.name || card.issued_to || 'Valued Customer'}
          maskedEmail={card.customers?.email && maskEmail(card.customers.email)}
        />
      </div>
      <p className="text-center text-xs md:hidden">← Scroll horizontally to view full card →</p>
      <p>💡 High resolution downloads for best printing</p>
      <div className="rounded-lg bg-canvas p-3">
        <h3 className="font-medium text-ink">Printing Tips:</h3>
        <ul>
          <li>
            • <strong>PNG:</strong> Best for digital sharing
          </li>
          <li>
            • <strong>PDF:</strong> Best for printing (85.6mm × 54mm)
          </li>
          <li className="max-sm:hidden">• Use high-quality cardstock paper for best results</li>
          <li className="max-sm:hidden">• Consider laminating the card for durability</li>
        </ul>
      </div>
    </Dialog>
  )
}
