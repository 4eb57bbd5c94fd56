// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { isSafeUrl, sanitizeHtml, stripHtmlTags } from './html-sanitiser.ts'

/**
 * Anchors get this `rel` even when they have no address left.
 */
const link = (attributes: string) => `<a${attributes} rel="noopener noreferrer">x</a>`

// Values that are not strings become empty text. Tags that are not allowed disappear but their
// text stays, so a script is left as plain words. A refused address costs the element that
// attribute and not its content.
test.each<[unknown, string]>([
  [7, ''],
  [null, ''],
  ['  ', ''],
  [`"Salt" & pepper's 1 < 2`, `&quot;Salt&quot; &amp; pepper's 1 &lt; 2`],
  ['<section><p><font color=red>Plain</font></p></section>', '<p>Plain</p>'],
  ['<script>steal()</script>then', 'steal()then'],
  ['<style>p{color:red}</style>', 'p{color:red}'],
  ['<SPAN style="x" onclick="y">a</SPAN><mark class="c">b</mark>', '<span>a</span><mark>b</mark>'],
  ['<a target=_blank title=t href="/x?a=1&b=2">x</a>', link(' href="/x?a=1&amp;b=2" title="t"')],
  ['<a>x</a>', link('')],
  ['<a href="MAILTO:a@b.test">x</a>', link(' href="MAILTO:a@b.test"')],
  ['<a href="JavaScript:steal()">x</a>', link('')],
  ['<a href="jav&#x09;ascript&colon;steal()">x</a>', link('')],
  ['<a href="ftp://x.test">x</a>', link('')],
  ['<img src="data:image/png;base64,AA" alt="A" onerror="steal()">', '<img alt="A">'],
  ['<img src=/a.png>one<br/>two<hr>', '<img src="/a.png">one<br>two<hr>'],
  [
    '<table class=x><tr><td colspan=2 width=9>1</td></tr></table>',
    '<table><tbody><tr><td colspan="2">1</td></tr></tbody></table>',
  ],
  ['<svg><style><img src=x onerror=steal()></style></svg>', '<img src="x">'],
  ['before</div>after<!-- note -->', 'beforeafter'],
])('%j becomes %j', (value, safe) => {
  expect(sanitizeHtml(value)).toBe(safe)
  // Sanitising the result again must change nothing, or text saved repeatedly would be escaped
  // twice. `rel` is removed first to show that it is put back.
  expect(sanitizeHtml(safe.replaceAll(' rel="noopener noreferrer"', ''))).toBe(safe)
})

// "x.test:80/a" is refused because the part before the colon reads as a scheme. Character
// references are decoded before the check, so "&#106;" counts as "j". The number 110000 lies
// beyond the last Unicode character and must not make the check throw.
test.each([
  ['//x.test/a', true],
  ['#top', true],
  ['tel:+254', true],
  ['x.test:80/a', false],
  [' java\nscript:x', false],
  ['&#106;avascript:x', false],
  ['&#x110000;https://x.test', true],
])('the address %j is safe: %s', (url, safe) => {
  expect(isSafeUrl(url)).toBe(safe)
})

test('text without its tags stands on one line', () => {
  // The line break and its spaces shrink to one space, and a "<" that opens no tag stays.
  expect(stripHtmlTags('<p>Two\n  lines</p> 1 < 2')).toBe('Two lines 1 < 2')
})
