/**
 * Splits an answer line by line. Neighbouring items of one kind share a list, which any other line
 * closes, even an empty one. Null and undefined give no blocks, and other values that are not text
 * are parsed from their JSON.
 */
export type MarkdownBlock =
  | { kind: 'heading'; level: number; text: string }
  | { kind: 'paragraph'; text: string }
  | { kind: 'bullets' | 'numbers'; items: string[] }

/** The small dialect that the assistant writes: headings, flat lists and paragraphs. */
export function parseMarkdownBlocks(content: unknown): MarkdownBlock[] {
  const text = typeof content === 'string' ? content : content == null ? '' : JSON.stringify(content)
  const blocks: MarkdownBlock[] = []
  let openList: Extract<MarkdownBlock, { items: string[] }> | undefined
  for (const line of text.split('\n').map((raw) => raw.trimEnd())) {
    const [, marker, item] = line.match(/^([-*]|\d+[.)])\s+(.*)/) ?? []
    if (item) {
      const kind = marker === '-' || marker === '*' ? 'bullets' : 'numbers'
      // A change of marker kind starts a second list: `* b` followed by `3. c` gives bullets, then
      // numbers.
      if (openList?.kind !== kind) {
        openList = { kind, items: [] }
        blocks.push(openList)
      }
      openList.items.push(item)
      continue
    }
    openList = undefined
    const [, marks, heading] = line.match(/^(#{1,4})\s+(.*)/) ?? []
    if (marks && heading) blocks.push({ kind: 'heading', level: marks.length, text: heading })
    else if (line) blocks.push({ kind: 'paragraph', text: line })
  }
  return blocks
}
