/** The page for an event of an integration, whose record begins with its section, as in "meta-ads:ID". */
export function integrationPage(recordId?: string | null): string {
  const [section] = /^[a-z-]+(?=:|$)/.exec(recordId ?? '') ?? []
  return section ? `/integrations?section=${section}` : '/integrations'
}
