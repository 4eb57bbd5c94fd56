/*
 * Shows the dialog in which the specifications of a product's variant are filled in, copied from
 * another product, and saved to one or more variants. One query supplies templates, sheets and
 * variants; from these and the user's choice each render works out the template and its sheet, and
 * shows either the form or the template chooser. The form's key holds the template's id and update
 * time and the sheet's version, so a change in any of them starts the form again from the stored
 * values. Saving merges the edits into a fresh read of the sheet, while copying changes the stored
 * sheet right away.
 */
import { useQuery } from '@tanstack/react-query'
import { Copy } from 'lucide-react'
import { useState } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { InventoryItem } from '@/services/products/product-records'
import type { SpecificationData } from '@/services/specifications/specification-records'
import {
  copyProductSpecifications,
  getVariantSheets,
  publishProductSpecifications,
} from '@/services/specifications/specifications-service'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { QueryState } from '@/shared/lists/query-state'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import type { ConfirmOptions } from '@/ui/confirm-dialog'
import { DraftDialog } from '@/ui/draft-dialog'
import { LoadingState } from '@/ui/loading-state'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { pictureOf } from '../catalogue'
import { SpecTemplateEditor } from '../templates/spec-template-editor'
import { CopySpecificationsDialog } from './copy-specifications-dialog'
import { editorQuery } from './editor-service'
import { blankSheet, openingTemplate } from './sheet-rules'
import { SpecificationForm } from './specification-form'
import { SpecificationTemplateChooser } from './specification-template-chooser'
import { VariantPicker } from './variant-picker'

/**
 * Worded as an immediate replacement, because the copy is stored before the user presses Save.
 */
const replaceQuestion = (source: InventoryItem): ConfirmOptions => ({
  title: 'Replace the saved specifications?',
  message: `They will be replaced with those of ${source.name} right away, and stay a draft that shoppers don’t see until you save.`,
  confirmLabel: 'Replace',
  tone: 'danger',
  undo: null,
})

export function SpecificationEditor({ product, onClose }: { product: InventoryItem; onClose: () => void }) {
  const query = useQuery(editorQuery(useStoreId(), product))
  const { formatPrice } = useCurrency()
  const { confirm, dialog: question } = useConfirmDialog()
  // Stays undefined until a template is picked or a copy brings one; until then openingTemplate
  // decides.
  const [chosenId, setChosenId] = useState<string>()
  const [isChoosing, setIsChoosing] = useState(false)
  // Set by the first edit in the form, and cleared when a template is picked. It marks the dialog
  // as unsaved, guards its closing and enables saving.
  const [isChanged, setIsChanged] = useState(false)
  // Starts with the opened variant alone. The user may empty the list, in which case submitting
  // saves nothing.
  const [variantIds, setVariantIds] = useState([product.variant_id])
  const [dialog, setDialog] = useState<'copy' | 'new-template' | null>(null)

  // The empty defaults let the lines below run before the query has data.
  const { templates = [], sheets = [], variants = [] } = query.data ?? {}
  // A chosen id that isn't in the list falls through to the opening template, so a stale choice
  // does no harm.
  const template =
    templates.find(({ id }) => id === chosenId) ??
    openingTemplate(
      templates,
      sheets.map((sheet) => sheet.template_id),
      product,
    )
  // Undefined when the variant has no sheet under this template; the form then starts from a blank
  // one.
  const sheet = sheets.find(({ template_id }) => template_id === template?.id)
  // The chooser takes the form's place on request, and also when there is no template to show.
  const showsForm = template && !isChoosing

  // Rebuilds the sheet from what is stored now, not from what was loaded when the editor opened,
  // so that entries changed elsewhere in the meantime aren't simply overwritten by the form's
  // older copy.
  const save = useStoreMutation({
    mutationFn: async (
      storeId,
      { specificationData, ...input }: Parameters<typeof publishProductSpecifications>[1],
    ) => {
      // Reads the opened variant's sheet under the template being saved; a variant without one
      // gives an empty sheet.
      const readAgain = async () => {
        const storedSheets = await getVariantSheets(storeId, product.variant_id)
        return (
          storedSheets.find(({ template_id }) => template_id === input.templateId)?.specification_data ?? {}
        )
      }
      // What the form started from, which is the base for telling the user's edits from other
      // changes.
      const seenData = sheet?.specification_data ?? {}
      // A field that was cleared is missing from what the form gives.
      const clearedData = Object.fromEntries(Object.keys(seenData).map((name) => [name, null]))
      const editedData = await mergedEdits<SpecificationData>(
        { ...clearedData, ...specificationData },
        seenData,
        readAgain,
      )
      // Copied, because the loop below adds and deletes entries. Names that don't occur in the
      // edits keep the value just read.
      const mergedData = { ...(await readAgain()) }
      for (const [name, value] of Object.entries(editedData)) {
        // A null stands for a cleared field, so the name leaves the sheet instead of being stored
        // as null.
        if (value === null || value === undefined) delete mergedData[name]
        else mergedData[name] = value
      }
      // The one merged sheet, based on the opened variant, is passed on for all the chosen
      // variants.
      await publishProductSpecifications(storeId, { ...input, specificationData: mergedData })
    },
    successToast: (_, { variantIds: { length } }) => ({
      title: 'Specifications Saved',
      description: `Specifications for ${length === 1 ? 'variant' : `${length} variants`} of ${product.name} have been updated`,
    }),
    errorToast: { title: 'Error', description: 'Failed to save specifications. Please try again.' },
    onClose,
  })
  // A copy may come under a template that isn't in the loaded list, and the editor can't show that
  // one.
  const isListed = (templateId: string) => templates.some(({ id }) => id === templateId)
  // Passes the current template as the preferred one, and hands over the question as a callback,
  // so the service decides whether it has to be asked. The editor's query is invalidated
  // afterwards, to bring the copied sheet into the form.
  const copy = useStoreMutation({
    mutationFn: (storeId, source: InventoryItem) =>
      copyProductSpecifications(
        storeId,
        {
          sourceVariantId: source.variant_id,
          targetVariantId: product.variant_id,
          preferredTemplateId: template?.id,
        },
        () => confirm(replaceQuestion(source)),
      ),
    invalidates: [['specification-editor']],
    onSuccess: (copied) => {
      // With no result, or a template that can't be shown, the editor stays on its present
      // template.
      if (!copied || !isListed(copied.template_id)) return
      setChosenId(copied.template_id)
      setIsChoosing(false)
    },
    // Gives false in the same cases in which onSuccess leaves the editor as it is, so the message
    // doesn't announce a copy that isn't on screen.
    successToast: (copied, source) =>
      copied !== null &&
      isListed(copied.template_id) && {
        title: 'Specifications Copied',
        description: `Copied specifications from ${source.name}. You can now edit and save.`,
      },
    errorToast: (error) => ({
      title: 'Copy Failed',
      description: getErrorMessage(error, 'Failed to copy specifications'),
    }),
  })
  // Saving and copying both write the stored sheet, so while either runs the buttons for both are
  // held back and the dialog is guarded.
  const isBusy = save.isPending || copy.isPending

  return (
    <DraftDialog
      size="lg"
      title="Product Specifications"
      description={`${product.name} • SKU: ${product.sku}`}
      unsaved={isChanged}
      guarded={isChanged || isBusy}
      onClose={onClose}
      bodyClassName="flex flex-col overflow-hidden p-0"
    >
      <div className="flex flex-wrap items-center gap-3 border-line-soft border-y bg-canvas px-5 py-3 text-sm">
        <ProductPicture url={pictureOf(product)} className="max-sm:hidden" />
        <div className="flex min-w-0 flex-1 basis-60 flex-wrap items-center gap-x-3 gap-y-1 text-ink-soft">
          <span className="font-medium text-ink max-sm:hidden">{product.name}</span>
          <span>Stock: {product.stock}</span>
          <span>Price: {formatPrice(product.price)}</span>
          {product.category_name && <Badge>{product.category_name}</Badge>}
          {showsForm && (
            <Badge tone="brand" className="max-w-full truncate">
              📋 {template.name}
            </Badge>
          )}
        </div>
        <div className="flex gap-2">
          <Button
            size="sm"
            icon={<Copy />}
            disabled={isBusy || !query.data}
            onClick={() => setDialog('copy')}
          >
            Copy from Product
          </Button>
          {showsForm && (
            <Button size="sm" disabled={isBusy} onClick={() => setIsChoosing(true)}>
              Change Template
            </Button>
          )}
        </div>
      </div>

      <QueryState
        query={query}
        loading={<LoadingState>Loading specifications…</LoadingState>}
        errorTitle="Failed to load specification templates"
      >
        {() =>
          showsForm ? (
            <SpecificationForm
              key={`${template.id} ${template.updated_at} ${sheet?.version}`}
              template={template}
              initialData={sheet?.specification_data ?? blankSheet(template.fields, product.brand)}
              isChanged={isChanged}
              isDraft={sheet?.status === 'draft'}
              isBusy={isBusy}
              onEdit={() => setIsChanged(true)}
              onSubmit={(specificationData) =>
                variantIds.length > 0 &&
                save.mutateAsync({ variantIds, templateId: template.id, specificationData })
              }
              onCancel={onClose}
            >
              {variants.length > 1 && (
                <VariantPicker
                  productName={product.name}
                  variants={variants}
                  selected={variantIds}
                  onChange={setVariantIds}
                />
              )}
            </SpecificationForm>
          ) : (
            <SpecificationTemplateChooser
              productCategory={product.category_name ?? 'General'}
              availableTemplates={templates}
              onTemplateSelect={({ id }) => {
                setChosenId(id)
                setIsChoosing(false)
                // The form was unmounted when the chooser took its place, and its edits went with
                // it. The flag is therefore cleared even if the same template is picked again.
                setIsChanged(false)
              }}
              onCreate={() => setDialog('new-template')}
            />
          )
        }
      </QueryState>

      {dialog === 'copy' && (
        <CopySpecificationsDialog
          target={product}
          onSelect={(source) => {
            // The product list closes before the copy starts, so a question about replacing
            // doesn't open on top of it.
            setDialog(null)
            copy.mutate(source)
          }}
          onClose={() => setDialog(null)}
        />
      )}
      {dialog === 'new-template' && <SpecTemplateEditor onClose={() => setDialog(null)} />}
      {question}
    </DraftDialog>
  )
}
