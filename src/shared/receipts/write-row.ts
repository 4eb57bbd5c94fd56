import type { PageWriter, TextStyle } from '@/shared/pdf/page-writer'

interface RowStyle {
  label: TextStyle
  value: TextStyle
  leading: number
  indent?: number
}

/** The value at the right: beside the first line of the label, or under a label for which it leaves no room. */
export async function writeRow(
  out: PageWriter,
  label: string,
  value: string,
  style: RowStyle,
): Promise<void> {
  const { leading, indent = 0 } = style
  const x = out.left + indent
  const room = out.right - x
  const rest = room - (await out.widthOf(value, style.value)) - style.label.size / 2
  // A long label may take more lines than one, but not a word to each.
  const isBeside = rest >= Math.min(await out.widthOf(label, style.label), room / 2)
  const labels = await out.wrap(label, { ...style.label, room: isBeside ? rest : room })
  const values = await out.wrap(value, style.value)
  const first = isBeside ? 0 : labels.length
  for (let row = 0; row < Math.max(labels.length, first + values.length); row++) {
    const [atLeft, atRight] = [labels[row], values[row - first]]
    out.keepTogether(0)
    if (atLeft) out.draw(atLeft, { ...style.label, x })
    if (atRight) out.draw(atRight, { ...style.value, align: 'right' })
    out.down(leading)
  }
}
