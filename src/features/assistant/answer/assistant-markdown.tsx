// biome-ignore-all lint/suspicious/noArrayIndexKey: the pieces of a finished text never move.
import { cn } from '@/ui/cn'
import { type MarkdownBlock, parseMarkdownBlocks } from './markdown-blocks'

/**
 * The capturing group makes `split` keep the marked pieces: "a **b** c" becomes "a ", "**b**" and
 * " c". A marker that is never closed matches nothing and stays as plain text.
 */
function renderAssistantInline(text: string) {
  return text.split(/(\*\*[^*]+\*\*|`[^`]+`)/).map((piece, index) => {
    if (/^\*\*.+\*\*$/.test(piece)) {
      return (
        <strong key={index} className="font-semibold">
          {piece.slice(2, -2)}
        </strong>
      )
    }
    // A bold piece has already returned by now, so backticks inside it are shown as they are.
    if (!/^`.+`$/.test(piece)) return piece
    return (
      <code key={index} className="rounded-sm bg-ink/6 px-1 py-0.5 font-mono text-xs">
        {piece.slice(1, -1)}
      </code>
    )
  })
}

/**
 * Indexed by level minus one, so a level 1 heading takes the first style.
 */
const HEADING_STYLES = ['font-semibold text-base', 'font-semibold', 'font-medium', 'font-medium']

/**
 * The presence of `text` separates headings and paragraphs from lists, which carry `items`
 * instead.
 */
function Block({ block }: { block: MarkdownBlock }) {
  if ('text' in block) {
    const style = block.kind === 'heading' ? HEADING_STYLES[block.level - 1] : undefined
    return <p className={style}>{renderAssistantInline(block.text)}</p>
  }
  const List = block.kind === 'bullets' ? 'ul' : 'ol'
  return (
    <List className={cn('space-y-1 pl-5', block.kind === 'bullets' ? 'list-disc' : 'list-decimal')}>
      {block.items.map((item, index) => (
        <li key={index}>{renderAssistantInline(item)}</li>
      ))}
    </List>
  )
}

export function AssistantMarkdown({ content }: { content: unknown }) {
  return (
    <div className="space-y-1.5">
      {parseMarkdownBlocks(content).map((block, index) => (
        <Block key={index} block={block} />
      ))}
    </div>
  )
}
