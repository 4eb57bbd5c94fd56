/*
 * Places a fixed image of the dashboard in a browser frame, centred and at most 1080 px wide, with
 * its content described in the alt text.
 */
import { BrowserFrame } from '../kit/browser-frame'

export function DashboardScreenshot() {
  return (
    <div className="relative mx-auto max-w-[1080px]">
      <div className="lp-glow lp-glow--top -top-52" />
      <BrowserFrame
        className="relative"
        src="/landing/screens/dashboard.png"
        alt="The Merovant dashboard: revenue, products, customers and items sold, with sales and revenue trends."
        path="dashboard"
      />
    </div>
  )
}
