import { readFileSync } from 'node:fs'
import { join } from 'node:path'

export interface Axis {
  name: string
  values: { name: string; factor: number }[]
}

export interface Good {
  name: string
  /** The file of its picture, without the ending. */
  slug: string
  /** The platform's category, then the shop's own subcategories from the top down. */
  shelf: string[]
  brand: string
  price: number
  cost: number
  /** What to draw, in which colours. */
  picture: { kind: string; main: string; accent: string }
  axes: Axis[]
  /** Whether each unit has its own barcode. */
  coded: boolean
  description: string
}

const COMMON_OPTIONS: Record<string, string> = {
  '@beans': 'Size: 250 g, 1 kg ×3.6; Grind: Whole bean, Filter, Espresso',
  '@tea': 'Size: 50 g, 100 g ×1.8, 250 g ×4.1',
}

function readAxes(text: string): Axis[] {
  return text.split('; ').flatMap((part) => {
    const [name = '', values] = part.split(': ')
    if (!values) return []
    return {
      name,
      values: values.split(', ').map((value) => {
        const [goodName = '', factor = '1'] = value.split(' ×')
        return { name: goodName, factor: Number(factor) }
      }),
    }
  })
}

/** Reads a shop's products: one per line, under headings that name their category. */
export function readGoods(shop: string): Good[] {
  let shelf: string[] = []
  return readFileSync(join(import.meta.dirname, 'goods', `${shop}.txt`), 'utf8')
    .split('\n')
    .flatMap((line) => {
      if (line.startsWith('# ')) shelf = line.slice(2).split(' > ')
      const [name = '', brand = '', money = '', drawing = '', options = '', description = ''] =
        line.split(' | ')
      if (!brand) return []
      const [price, cost] = money.split('/').map(Number)
      const [kind = '', main = '', accent = ''] = drawing.split(' ')
      return {
        name,
        slug: name
          .normalize('NFD')
          .toLowerCase()
          .replace(/[^a-z0-9 ]/g, '')
          .replace(/ +/g, '-'),
        shelf,
        brand,
        price: price ?? 0,
        cost: cost ?? 0,
        picture: { kind, main, accent },
        axes: readAxes(COMMON_OPTIONS[options] ?? options),
        coded: options.startsWith('units'),
        description,
      }
    })
}
