import { readdirSync } from 'node:fs'
import { sep } from 'node:path'

const ROOTS = ['src', 'backend', 'scripts', 'tests']
const words = (text: string) => `/${text.replace(/[/_.-]+/g, '/').replace(/^\/|\/$/g, '')}/`

/** Whether a path names the area in whole words: `gift-cards` matches `gift_cards.test.ts`, `pos` not `posting.test.ts`. */
export const belongsTo = (area: string, path: string): boolean => words(path).includes(words(area))

/** The test files of these areas, unit and end-to-end. Throws for an area without any, which is most likely a typo. */
export function findAreaTests(areas: string[]): string[] {
  const all = ROOTS.flatMap((root) =>
    readdirSync(root, { recursive: true, encoding: 'utf8' })
      .filter((file) => /\.(test|spec)\.tsx?$/.test(file))
      .map((file) => `${root}/${file.replaceAll(sep, '/')}`),
  )
  const testFiles = areas.flatMap((area) => {
    const files = all.filter((file) => belongsTo(area, file))
    if (files.length === 0) throw new Error(`No test has "${area}" in its path.`)
    return files
  })
  return [...new Set(testFiles)]
}
