/*
 * The first screen of the import: a drop area for the file, a template to download, and help on
 * columns and values. It holds no state. The chosen file goes straight to `onFile`, and `busy`
 * comes back from the caller while that file is being processed. The help is fixed text and is not
 * derived from the column definitions.
 */
import type { ReactNode } from 'react'
import { FileDrop } from '@/ui/file-drop'
import { DownloadTemplateButton } from '../download-template-button'

/**
 * Reading the file is the caller's work; nothing here looks at its contents.
 */
export interface UploadStepProps {
  /**
   * Handed on to the template button alone. The drop area and the help do not depend on them.
   */
  categories: readonly { name: string }[]
  /**
   * Switches the label to "Processing..." and is passed to the drop area as well.
   */
  busy: boolean
  /**
   * Gets a single file per choice, and is not called when the choice is empty.
   */
  onFile: (file: File) => void
}

/**
 * One paragraph of help with an optional bold lead. No space is put between the lead and the text,
 * so callers begin their text with `{' '}` or a leading space. JSX drops a line break after a tag
 * together with its indentation, and without the explicit space the two would run together, as in
 * "Numbers" and "may" becoming "Numbersmay".
 */
function Help({ lead, children }: { lead?: string; children: ReactNode }) {
  return (
    <p>
      {lead && <strong className="font-medium text-ink">{lead}</strong>}
      {children}
    </p>
  )
}

/**
 * The drop area reports a list, of which the first entry is used: of a.csv and b.csv dropped
 * together, a.csv is passed on. An empty list leaves `file` undefined, and the `&&` then stops the
 * call.
 */
export function UploadStep({ categories, busy, onFile }: UploadStepProps) {
  // The column names, the default threshold, the matching on SKU and the treatment of empty cells
  // are described here but decided in other modules. Whoever changes one of those rules has to
  // change the matching sentence too, as nothing ties them together.
  return (
    <div className="flex flex-col gap-5">
      <div className="text-center">
        <h3 className="font-medium text-ink">Upload Your Inventory File</h3>
        <p className="mx-auto mt-1 max-w-lg text-pretty text-ink-soft text-sm">
          Upload a CSV file with your inventory data. The first row should contain column headers.
        </p>
      </div>
      <FileDrop
        label={busy ? 'Processing...' : 'Choose File'}
        hint="or drop a CSV file here. Save an Excel workbook as “CSV UTF-8” first."
        accept=".csv,.txt"
        busy={busy}
        onFiles={([file]) => file && onFile(file)}
      />
      <DownloadTemplateButton categories={categories} className="self-center" />
      <div className="grid gap-x-8 gap-y-2 text-ink-soft text-sm md:grid-cols-2 [&>div]:flex [&>div]:flex-col [&>div]:gap-2">
        <div>
          <Help lead="Supported format:">
            {' '}
            CSV files (.csv) as spreadsheets and shop systems save them, with commas, semicolons or tabs
          </Help>
          <Help lead="Required columns:">
            {' '}
            Product Name, SKU, Category, Price, Cost Price, Stock Quantity
          </Help>
          <Help lead="What must exist already:">
            {' '}
            the categories, by the names that the file gives them. Subcategories are created.
          </Help>
          <Help lead="Optional columns:">
            {' '}
            Low Stock Threshold (defaults to 0), Subcategory, Description, Brand, Image URL, Barcode, Barcode
            Type, GTIN (UPC / EAN), Condition, Product Group, Variant Name, SEO Title, SEO Description, SEO
            Keywords, Online Enabled, Online Price, Online Sale Price, MPN (Manufacturer Part Number), Weight
            (grams), Dimensions (cm), Google Product Category, Meta Product Category, Tags
          </Help>
          <Help lead="Sizes and colours:">
            {' '}
            rows with the same Product Group are one product. Only the first needs its name and category; a
            row with nothing but an image adds a picture.
          </Help>
          <Help lead="Updating existing products:">
            {' '}
            rows are matched on SKU. A column you leave out, or a cell you leave empty, keeps whatever the
            product already has — only the values you actually fill in are changed.
          </Help>
          <Help>
            SEO fields can also be generated automatically after import — see the optional AI step on the
            results screen.
          </Help>
        </div>
        <div>
          <Help lead="Cost Price">
            {' '}
            is required for everything you sell and is never estimated. Rows without it are left out — it is
            what your profit, margin and stock valuation are calculated from, and a guessed figure is
            indistinguishable from a real one once it reaches your books. Leave out sales tax that you
            reclaim.
          </Help>
          <Help lead="Goods sold by weight">
            {' '}
            need the price, cost and stock per 100 g, or per 10 g, as the till sells whole units.
          </Help>
          <Help lead="Numbers">
            {' '}
            may carry thousands separators, a decimal comma or a currency symbol — 145,000, 49,90 and KES
            1,234.56 all import correctly. <strong className="font-medium text-ink">GTIN</strong> is the
            manufacturer's UPC/EAN that Google and Meta match your listing against, which is a different thing
            from the Barcode you scan in store. <strong className="font-medium text-ink">Condition</strong>{' '}
            accepts new, refurbished or used.
          </Help>
          <p className="font-medium text-ink">Barcode Handling:</p>
          <ul className="flex list-disc flex-col gap-1 pl-5">
            <li>
              <Help lead="Single barcode:"> Use one barcode value (quantity-based tracking)</Help>
            </li>
            <li>
              <Help lead="Multiple barcodes:">
                {' '}
                Separate with commas for barcode-based tracking. After the code of a single unit, write a
                comma too.
              </Help>
            </li>
            <li>
              <Help lead="Example:">
                {' '}
                <code className="break-words font-mono text-xs">123456789, 987654321, 456789123</code>
              </Help>
            </li>
            <li>Products with comma-separated barcodes will automatically use barcode-mode tracking</li>
          </ul>
        </div>
      </div>
    </div>
  )
}
