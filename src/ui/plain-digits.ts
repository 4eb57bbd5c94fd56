/** Keyboards in East Asia type digits of full width; Arabic, Persian and some of India have their own, and Arabic its own point. */
export function inPlainDigits(text: string): string {
  return text
    .replace(/[！-～]/g, (wide) => wide.normalize('NFKC'))
    .replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16))
    .replace(/[०-९০-৯]/g, (digit) => String((digit.charCodeAt(0) % 16) - 6))
    .replaceAll('٫', '.')
    .replaceAll('٬', '')
}
