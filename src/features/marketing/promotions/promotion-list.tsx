/*
 * Lists promotions with columns chosen by screen width, and lets their images be changed in place.
 * Editing and deleting are left to the parent through callbacks, while uploading and removing an
 * image run here as mutations that invalidate the promotions query. One file chooser and one
 * confirm dialog serve all rows, so the id of the promotion travels with each request. The
 * performance dialog opens for the row held in state.
 */
import { ChartColumn, ImageUp, Pencil, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { promotionFigure } from '@/services/marketing/promotion-rules'
import { type Promotion, updatePromotion } from '@/services/marketing/promotions-service'
import { uploadErrorToast } from '@/services/media/upload-error-toast'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useFileChooser } from '@/ui/use-file-chooser'
import { useMediaQuery } from '@/ui/use-media-query'
import { uploadPromotionImage } from '../marketing-service'
import { DATE_COLUMNS, DURATION_COLUMN, nameCell, STATUS_COLUMN, statusBadge } from '../offer-columns'
import { PerformanceDialog } from '../performance-dialog'

/**
 * A percentage discount is stored under either of two names, so both have the same label. Partial
 * makes a lookup possibly undefined, which reminds callers to handle a type that is not listed.
 */
const TYPE_LABELS: Partial<Record<string, string>> = {
  fixed: 'Fixed amount off',
  discount: 'Percentage Discount',
  percentage: 'Percentage Discount',
  bundle: 'Bundle promotion',
  bogo: 'Buy One Get One',
}

interface PromotionListProps {
  promotions: Promotion[]
  /**
   * When false, editing, deleting and changing images are out of reach, while the performance
   * figures can still be opened.
   */
  mayChange: boolean
  onEdit: (promotion: Promotion) => void
  onDelete: (promotion: Promotion) => void
  /**
   * Marks the one row whose delete button shows as busy; undefined when no deletion is running.
   */
  deletingId: string | undefined
}

/**
 * A missing count reads as 0, and large ones are grouped as the browser's locale does it.
 */
const uses = (promotion: Promotion) => (promotion.usage_count ?? 0).toLocaleString()

export function PromotionList(props: PromotionListProps) {
  const { promotions, mayChange, onEdit, onDelete, deletingId } = props
  const { formatPrice } = useCurrency()
  // Known in code and not just in styles, because the two layouts have different columns and
  // button labels.
  const isTable = useMediaQuery('(min-width: 768px)')
  // Keeps the row as it was when opened, so a refetch of the list does not change the figures in
  // an open dialog.
  const [viewedPromotion, setViewedPromotion] = useState<Promotion | null>(null)

  // The pending input carries the promotion's id, which lets the image cells show only the row
  // being uploaded as busy.
  const upload = useStoreMutation({
    mutationFn: uploadPromotionImage,
    invalidates: [['promotions']],
    successToast: { title: 'Image uploaded', description: 'Promotion image uploaded successfully' },
    errorToast: uploadErrorToast,
  })
  const removeImage = useStoreMutation({
    // Passes the image alone, so the mobile image is not part of the change. With null the cell
    // goes back to its upload button.
    mutationFn: (storeId, id: string) => updatePromotion(id, { image: null }, storeId),
    invalidates: [['promotions']],
    successToast: { title: 'Image removed', description: 'Promotion image removed successfully' },
    errorToast: (error) => ({
      title: 'Error',
      description: getErrorMessage(error, 'Unable to remove image'),
    }),
  })
  const { confirm, dialog } = useConfirmDialog()
  // Waits for the answer before anything is sent. The id is taken from the row when asking, so a
  // list that changes meanwhile cannot redirect the removal.
  const askToRemoveImage = async ({ id, name }: Promotion) => {
    const isConfirmed = await confirm({
      title: `Remove the image of "${name}"?`,
      message: 'The promotion is shown without a picture.',
      confirmLabel: 'Remove',
      tone: 'danger',
      undo: 'You can upload it again.',
    })
    if (isConfirmed) removeImage.mutate(id)
  }
  // The id given to choose comes back beside the chosen file, which is how a single chooser knows
  // the row it was opened for.
  const { choose, chooser } = useFileChooser('image/*', (file, id: string) => upload.mutate({ id, file }))

  // Over an existing image the buttons are see-through until hover or keyboard focus, and stay
  // visible on touch screens, where there is no hover. They are hidden by opacity because elements
  // taken out of the display could not receive focus. Without an image the cell is a single upload
  // button, disabled during any upload and not just its own.
  const imageCell = (promotion: Promotion) => {
    const { id, image, name } = promotion
    return image ? (
      <div className="group/image relative size-16">
        <img src={image} alt={name} loading="lazy" className="size-full rounded-lg bg-ink/6 object-cover" />
        {mayChange && (
          <div className="absolute inset-0 flex items-center justify-center opacity-0 pointer-coarse:opacity-100 focus-within:opacity-100 group-hover/image:opacity-100">
            <IconButton
              variant="secondary"
              size="sm"
              label="Change image"
              icon={<ImageUp />}
              busy={upload.pendingInput?.id === id}
              onClick={() => choose(id)}
            />
            <IconButton
              variant="secondary"
              size="sm"
              label="Remove image"
              icon={<X />}
              onClick={() => askToRemoveImage(promotion)}
            />
          </div>
        )}
      </div>
    ) : (
      <IconButton
        variant="secondary"
        className="size-16 border-dashed text-ink-faint"
        label="Upload image"
        icon={<ImageUp />}
        disabled={!mayChange || upload.isPending}
        busy={upload.pendingInput?.id === id}
        onClick={() => choose(id)}
      />
    )
  }

  const discountOf = (row: Promotion) => formatPrice(row.total_discount_given ?? 0)
  // The columns that both layouts have in common, spread into each set below.
  const terms: DataListColumn<Promotion>[] = [
    {
      key: 'type',
      header: 'Type',
      tablet: 'hidden',
      // An unlisted type is shown as stored. A missing one finds no label and falls through to
      // null, which renders nothing.
      cell: ({ type }) => <p className="whitespace-normal">{TYPE_LABELS[type ?? ''] ?? type}</p>,
    },
    {
      key: 'value',
      header: 'Value',
      // A minimum of 0 or null means there is none, so its line is left out.
      cell: (row) => (
        <div className="tabular-nums">
          <p className="whitespace-normal font-medium text-ink">{promotionFigure(row, formatPrice)}</p>
          {(row.min_purchase ?? 0) > 0 && (
            <p className="text-xs">{`Min: ${formatPrice(row.min_purchase)}`}</p>
          )}
        </div>
      ),
    },
  ]
  // The narrow set has no image, name or status column, because the list gets these as cover,
  // primary and trailing. It also splits the table's usage cell in two and takes separate date
  // columns instead of the duration.
  const columns: DataListColumn<Promotion>[] = isTable
    ? [
        { key: 'image', header: 'Image', cell: imageCell },
        { key: 'name', header: 'Promotion', cell: (row) => nameCell(row.name, row.conditions) },
        ...terms,
        DURATION_COLUMN,
        {
          key: 'usage',
          header: 'Usage',
          tablet: 'hidden',
          numeric: true,
          cell: (row) => (
            <>
              <p>{`Used: ${uses(row)}`}</p>
              <p className="whitespace-normal text-xs">
                Discount: <span className="whitespace-nowrap">{discountOf(row)}</span>
              </p>
            </>
          ),
        },
        STATUS_COLUMN,
      ]
    : [
        ...terms,
        ...DATE_COLUMNS,
        { key: 'uses', header: 'Usage Count', cell: uses },
        { key: 'given', header: 'Discount Given', cell: discountOf },
      ]

  // The chooser and the confirm dialog must be rendered for their functions to have something to
  // open. They stand outside the rows, so there is one of each however long the list is. The
  // performance dialog is mounted only while a row is being viewed, and closing it sets that row
  // back to null.
  return (
    <>
      <ResponsiveDataList
        label="Promotions"
        items={promotions}
        columns={columns}
        rowKey={(row) => row.id}
        cover={({ image, name }) =>
          image && (
            <img src={image} alt={name} loading="lazy" className="h-32 w-full rounded-t-xl object-cover" />
          )
        }
        primary={(row) => row.name}
        secondary={(row) => row.conditions}
        trailing={statusBadge}
        actionsHeader="Actions"
        actions={(row) => (
          <>
            {mayChange && (
              <>
                <IconButton
                  size="sm"
                  label={isTable ? 'Edit promotion' : 'Edit Promotion'}
                  icon={<Pencil />}
                  onClick={() => onEdit(row)}
                />
                <IconButton
                  size="sm"
                  label={isTable ? 'Delete promotion' : 'Delete Promotion'}
                  icon={<Trash2 />}
                  busy={deletingId === row.id}
                  onClick={() => onDelete(row)}
                />
              </>
            )}
            <IconButton
              size="sm"
              label={isTable ? 'View performance' : 'View Analytics'}
              icon={<ChartColumn />}
              onClick={() => setViewedPromotion(row)}
            />
          </>
        )}
      />
      {chooser}
      {dialog}
      {viewedPromotion && (
        <PerformanceDialog
          name={viewedPromotion.name}
          figures={{
            'Usage Count': uses(viewedPromotion),
            'Discount Given': discountOf(viewedPromotion),
            Revenue: formatPrice(viewedPromotion.attributed_revenue ?? 0),
          }}
          onClose={() => setViewedPromotion(null)}
        />
      )}
    </>
  )
}
