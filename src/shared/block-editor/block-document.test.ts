// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { blocksToHtml, editableBlocks, htmlToBlocks } from './block-document'

/**
 * Wraps one block in a document, without the optional time, version and id.
 */
const block = (type: string, data: object) => ({ blocks: [{ type, data }] })

// Each row holds a title, a stored document and the exact HTML expected. The levels show the
// clamping: 9 becomes 4 and -2 becomes 1, while a missing level becomes 2. Blocks that end up
// empty must leave neither tags nor a blank line, but empty table cells have to stay, or the
// columns would shift.
test.each<[string, unknown, string]>([
  ['no document', undefined, ''],
  ['a level given as text', block('header', { text: 'A', level: '3' }), '<h3>A</h3>'],
  ['no level', block('header', { text: 'A' }), '<h2>A</h2>'],
  ['a level too deep', block('header', { text: 'A', level: 9 }), '<h4>A</h4>'],
  ['a level below one', block('header', { text: 'A', level: -2 }), '<h1>A</h1>'],
  ['what the sanitiser removes', block('paragraph', { text: ' <div onclick="x()"></div> ' }), ''],
  [
    'the marks of the editor',
    block('paragraph', { text: '<b>A</b> <mark class="cdx-marker">b</mark>' }),
    '<p><b>A</b> <mark>b</mark></p>',
  ],
  [
    'items of both forms, nested ones left out',
    block('list', {
      style: 'ordered',
      items: ['A', { content: 'B', items: [{ content: 'C' }] }, { content: ' ' }],
    }),
    '<ol><li>A</li><li>B</li></ol>',
  ],
  ['a checklist', block('list', { style: 'checklist', items: [{ content: 'A' }] }), '<ul><li>A</li></ul>'],
  ['a list without words', block('list', { items: ['', ' '] }), ''],
  [
    'a quote',
    block('quote', { text: 'A', caption: 'B' }),
    '<blockquote><p>A</p><figcaption>B</figcaption></blockquote>',
  ],
  ['a caption alone', block('quote', { text: '', caption: 'B' }), ''],
  [
    'a table with a heading row',
    block('table', {
      withHeadings: true,
      content: [
        ['A', ''],
        ['1', null],
      ],
    }),
    '<table><tbody><tr><th>A</th><th></th></tr><tr><td>1</td><td></td></tr></tbody></table>',
  ],
  ['an empty row', block('table', { content: [[]] }), '<table><tbody><tr></tr></tbody></table>'],
  [
    'unknown blocks among others',
    {
      blocks: [
        { type: 'embed', data: { text: 'x' } },
        null,
        { type: 'delimiter' },
        { type: 'paragraph', data: { text: 'A' } },
      ],
    },
    '<hr>\n<p>A</p>',
  ],
])('writes %s', (_, document, html) => {
  expect(blocksToHtml(document)).toBe(html)
})

/**
 * Builds the paragraph blocks that reading is expected to give, one for each text.
 */
const paragraphs = (...texts: string[]) => texts.map((text) => ({ type: 'paragraph', data: { text } }))

// Covers both ways of reading: plain text is split at blank lines, and anything with a tag is
// parsed. In `12&quot; salt` the entity must not be escaped a second time. The script row shows
// that its tag goes but its words remain as a loose text, which becomes a paragraph.
test.each<[string, unknown, unknown]>([
  ['nothing', null, []],
  ['blanks', ' \n\n ', []],
  ['plain text', 'One & two\nthree\n\n\nfour < 5', paragraphs('One &amp; two<br>three', 'four &lt; 5')],
  ['plain text that was sanitised', '12&quot; salt &amp; pepper', paragraphs('12&quot; salt &amp; pepper')],
  ['words beside elements', 'One <b>two</b> <img src="x.png">three', paragraphs('One', 'two', 'three')],
  ['deep headings', '<h6>A</h6>', [{ type: 'header', data: { text: 'A', level: 4 } }]],
  ['an empty list', '<ul><li> </li></ul>', []],
  ['scripts', '<p onclick="x()">A</p><script>x</script>', paragraphs('A', 'x')],
])('reads %s', (_, text, blocks) => {
  expect(htmlToBlocks(text)).toEqual({ blocks })
})

// Holds for documents in the form that reading produces: no ids or times, list items as plain
// strings, and `withHeadings` stated. Others can come back in a different form.
test('what was written is read back the same', () => {
  const document = {
    blocks: [
      { type: 'header', data: { text: 'Beans', level: 2 } },
      ...paragraphs('Washed &amp; <b>sorted</b>'),
      { type: 'list', data: { style: 'unordered', items: ['Plum', '<i>Cocoa</i>'] } },
      { type: 'delimiter', data: {} },
      {
        type: 'table',
        data: {
          withHeadings: true,
          content: [
            ['Size', 'Price'],
            ['250 g', '9'],
          ],
        },
      },
    ],
  }
  expect(htmlToBlocks(blocksToHtml(document))).toEqual(document)
})

test('the editor gets nothing that could run, and emphasis as it knows it', () => {
  // The text sits in an item within an item, so the test fails if the conversion stops at the
  // first depth.
  const list = (content: string) => ({
    type: 'list',
    data: { style: 'ordered', meta: { start: 2 }, items: [{ content: 'A', items: [{ content }] }] },
  })
  const stored = list('<img src="x" onerror="steal()"><strong>B</strong> <mark class="cdx-marker">C</mark>')
  // The image stays without its handler, `strong` turns into `b`, and the highlight that already
  // has its class isn't given another. The list's style and start number pass unchanged.
  expect(editableBlocks({ blocks: [stored] })).toEqual([
    list('<img src="x"><b>B</b> <mark class="cdx-marker">C</mark>'),
  ])
})
