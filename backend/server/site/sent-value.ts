/** Hands a value to the page's scripts, as a global variable. */
export const sentValue = (name: string, value: unknown): string =>
  `<script>window.${name} = ${JSON.stringify(value).replaceAll('<', '\\u003c')}</script>`
