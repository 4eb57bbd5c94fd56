/*
 * Times an import of product specifications through the app's own services, then the export, the
 * pre-filled file and a reordering of the fields. The steps build on each other: the session comes
 * before the services are used, the template before the import, and the exports read what the
 * import wrote. The local time function collects a line for each step. The import is timed by
 * hand, because the gaps between its progress reports are measured as well.
 */
import { newId } from '@/foundation/runtime/new-id'
import { actAs, openTestApp } from '../../backend/testing/app-client.ts'
import { figure, PAGE_LIMIT_MS, REQUEST_LIMIT_MS } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillInventory from './large-store/inventory.ts'
import fillSpecifications from './large-store/specifications.ts'

/** An import of 5,000 rows of eight values among 20,000 products, and what is then done with their template. */
export async function benchSpecifications(): Promise<string[]> {
  const { backend, id: storeId, token } = await openLargeStore([fillInventory, fillSpecifications])
  try {
    await openTestApp(backend)
    actAs(backend, token)
    // The catalogue's cache, refreshed after every write, takes the token from the client's own session.
    const { backendClient } = await import('@/foundation/backend/backend-client')
    await backendClient.auth.setSession({ access_token: token, refresh_token: 'unused' })
    // Imported here and not at the top, so that the test app is open before these modules load.
    const templates = await import('@/services/specifications/template-service')
    const transfer = await import('@/services/specifications/values-transfer')

    const lines: string[] = []
    // Passes the result through, so a timed step can feed the next. A step that throws leaves no
    // line and ends the bench.
    async function time<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
      const began = performance.now()
      const result = await work()
      lines.push(`${name}: ${figure(performance.now() - began, PAGE_LIMIT_MS)}`)
      return result
    }

    // The first template is needed just for its category, which the new one borrows.
    const [starter] = await time('The templates', () => templates.listSpecificationTemplates(storeId))
    const names = [...'abcdefgh']
    const fields = names.map((name) => ({ field_name: name, field_label: name, field_type: 'text' }))
    const { id } = await templates.createSpecificationTemplate(storeId, {
      id: newId(),
      name: 'Bench',
      categoryId: starter?.category_id ?? '',
      fields,
    })
    // Row 1 is sku l-1 with the values "a 0", "b 0" and so on to "h 0", so no two rows carry the
    // same data.
    const rows = Array.from({ length: 5000 }, (_, at) => ({
      rowIndex: at + 1,
      sku: `l-${at + 1}`,
      specification_data: Object.fromEntries(names.map((name) => [name, `${name} ${at}`])),
      original: [],
    }))
    let last = performance.now()
    let longest = 0
    // Keeps the longest wait between two reports, the first counted from just before the import:
    // reports after 300, 800 and 1000 ms give waits of 300, 500 and 200, so 500 is kept.
    const onProgress = () => {
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
    }
    const importBegan = performance.now()
    const report = await transfer.importSpecifications(storeId, { rows, defaultTemplateId: id, onProgress })
    lines.push(`The import: ${(performance.now() - importBegan).toFixed(0)} ms`)
    const exportedRows = await time('The export', () => transfer.getTemplateExportRows(storeId, id))
    await time('The pre-filled file', () => transfer.getTemplateSeedRows(storeId, id))
    // reverse changes an array in place, hence the copy. With eight fields, each one moves.
    await time('Reordering the fields', () =>
      templates.updateSpecificationTemplate(storeId, { id, fields: [...fields].reverse() }),
    )
    return [
      ...lines,
      `The longest batch: ${figure(longest, REQUEST_LIMIT_MS)}`,
      `${report.rows_created} imported, ${exportedRows.length} exported`,
    ]
  } finally {
    await backend.close()
  }
}
