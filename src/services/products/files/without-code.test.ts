/*
 * Checks `withoutCode` against whole expected strings, so markup and text that must survive are
 * tested along with what is cut.
 */
import { expect, test } from 'vitest'
import { withoutCode } from './without-code.ts'

// An opening is cut only if a closing mark follows, and a closing mark only if an opening precedes
// it: "Wash -->" and "<style>p{" stay.
test.each([
  ['<STYLE type="x">p{color:red}</STYLE><p>Soft</p><script>go()</script>!', '<p>Soft</p>!'],
  ['<style><!-- @font-face {} --></style>Soft', '</style>Soft'],
  ['<!-- wp:paragraph --><p>Soft</p><!-- /wp:paragraph -->', '<p>Soft</p>'],
  ['Wash --> dry, <strong>styled</strong>, 3 < 4', 'Wash --> dry, <strong>styled</strong>, 3 < 4'],
  ['Cut off <style>p{', 'Cut off <style>p{'],
])('%s', (html, text) => {
  expect(withoutCode(html)).toBe(text)
})
