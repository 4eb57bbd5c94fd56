/*
 * Plays a shop that takes random orders. Each order changes the shared revenue and stock, moves
 * the series on by one point, repaints the sparkline and adds a row to the list. Three orders are
 * posted at once so that the panel opens filled, and the clock then posts more at an interval
 * unless motion is reduced.
 */
import { fitCanvasToBox } from '../../kit/fit-canvas-to-box'
import { tween } from '../../kit/tween'
import type { DemoClock } from '../../kit/use-demo'
import { OPENING_REVENUE } from '../home-content'
import { element, findCanvas, findPart, pushRow, randomBelow, wholeDollars, writePart } from './demo-dom'

const CURRENCIES = ['$', '£', '€', '$', '€']
const PRODUCTS = [
  'Wool shell',
  'Trail runner',
  'Linen tote',
  'Ceramic mug',
  'Field jacket',
  'Merino socks',
  'Desk lamp',
  'Canvas pack',
]

function paintSparkline(canvas: HTMLCanvasElement | null, series: number[]): void {
  const surface = canvas && fitCanvasToBox(canvas)
  if (!surface) return
  const { context, width, height } = surface
  const min = Math.min(...series)
  // A flat series has a spread of 0; the fallback of 1 keeps yOf from dividing by zero.
  const range = Math.max(...series) - min || 1
  // Canvas y grows downwards, so larger values get a smaller y. At a height of 60 the lowest value
  // lands at 54 and the highest at 54 - 46 = 8, which leaves room for the line and the end dot.
  const yOf = (value: number) => height - 6 - ((value - min) / range) * (height - 14)
  // Adds to the current path without starting one. After a bare beginPath the first lineTo acts as
  // a moveTo, so the same trace serves both the filled area and the line.
  const trace = () => {
    for (const [index, value] of series.entries())
      context.lineTo((index * width) / (series.length - 1), yOf(value))
  }

  const wash = context.createLinearGradient(0, 0, 0, height)
  wash.addColorStop(0, 'rgba(37,99,235,.16)')
  wash.addColorStop(1, 'rgba(37,99,235,0)')
  context.beginPath()
  context.moveTo(0, height)
  trace()
  // Goes down to the bottom right corner; fill then closes the shape along the bottom edge.
  context.lineTo(width, height)
  context.fillStyle = wash
  context.fill()

  context.beginPath()
  trace()
  Object.assign(context, { strokeStyle: '#2563EB', lineWidth: 2, lineJoin: 'round' })
  context.stroke()

  context.beginPath()
  context.arc(width, yOf(series.at(-1) ?? min), 3.2, 0, 2 * Math.PI)
  Object.assign(context, { fillStyle: '#2563EB', strokeStyle: '#fff', lineWidth: 1.5 })
  context.fill()
  context.stroke()
}

function orderRow(amount: number): HTMLElement {
  const sign = CURRENCIES[randomBelow(CURRENCIES.length)] ?? '$'
  const dot = element('i', 'show-dot')
  dot.style.background = sign === '$' ? '#2563EB' : '#0EA5A4'
  const product = PRODUCTS[randomBelow(PRODUCTS.length)] ?? ''
  return element(
    'div',
    'lp-order-row',
    dot,
    element('span', 'name', product),
    element('span', 'sign', sign),
    element('span', 'amount', `+$${amount}`),
  )
}

export function startSalesSimulator(root: Element, clock: DemoClock): void {
  const figure = findPart(root, 'revenue')
  const orders = findPart(root, 'orders')
  if (!figure || !orders) return
  const series = Array.from(
    { length: 40 },
    (_, index) => 34 + 6 * Math.sin(index / 4) + 0.4 * index + Math.random() * 4,
  )
  let revenue = OPENING_REVENUE
  // The figure on screen, which lags behind revenue while a tween runs. The next tween starts from
  // it, so an order that arrives midway doesn't make the number jump.
  let shownRevenue = revenue
  let stock = 128
  figure.textContent = wholeDollars(revenue)

  const postOrder = () => {
    const amount = 20 + randomBelow(230)
    revenue += amount
    // Falls by one per order from 128 and stays at 40 from the 88th order on.
    stock = Math.max(40, stock - 1)
    const from = shownRevenue
    tween(clock, 500, (progress) => {
      // Reads revenue afresh on each call, so a tween still running when another order lands also
      // heads for the newest total.
      shownRevenue = from + (revenue - from) * progress
      figure.textContent = wholeDollars(shownRevenue)
    })
    writePart(root, 'change', `+${((revenue / OPENING_REVENUE - 1) * 100).toFixed(1)}%`)
    writePart(root, 'stock', String(stock))
    // A $140 order lifts the line by 10. Dropping the oldest point right after keeps the series at
    // 40 points.
    series.push((series.at(-1) ?? 0) + amount / 14)
    series.shift()
    paintSparkline(findCanvas(root, 'sparkline'), series)
    pushRow(orders, orderRow(amount), clock)
  }
  for (let count = 0; count < 3; count++) postOrder()
  if (!clock.reduced) clock.every(2100, postOrder)
}
