import { PageSizes } from '@cantoo/pdf-lib'
import type { PageGeometry } from '@/shared/pdf/page-writer'

const [width, height] = PageSizes.A4
const MARGIN = 50
export const LEFT = MARGIN
export const RIGHT = width - MARGIN
export const CENTRE = width / 2

/** Only the closing lines may be printed in the bottom margin. */
export const DOCUMENT_PAGE: PageGeometry = {
  width,
  height,
  top: MARGIN,
  bottom: 100,
  left: MARGIN,
  right: MARGIN,
}
