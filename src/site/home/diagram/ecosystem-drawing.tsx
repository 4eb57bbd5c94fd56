/*
 * Draws the ecosystem as one SVG from the node, wire and tile tables, with the current step
 * deciding what lights up. It holds no playback state: a new step from the parent changes the lit
 * classes and mounts a new packet. Later elements paint over earlier ones, so the background comes
 * first, then the wires and the packet, and the boxes last, which hides the packet where it runs
 * under a box.
 */
import clsx from 'clsx'
import { useEffect, useId, useRef } from 'react'
import { ECOSYSTEM_NODES, ECOSYSTEM_TILES, ECOSYSTEM_WIRES, type EcosystemNode, type Step } from './ecosystem'

/** Runs along its wire once, when it mounts. */
function Packet({ path }: { path: string }) {
  const motion = useRef<SVGAnimationElement>(null)
  const fade = useRef<SVGAnimationElement>(null)
  // Both animations have an indefinite begin, so they wait for these calls. Starting them together
  // ties the fade to the movement: the packet appears in the first third of the 0.95 seconds and
  // vanishes in the last. Neither is frozen at its end, so the circle falls back to opacity 0.
  useEffect(() => {
    motion.current?.beginElement()
    fade.current?.beginElement()
  }, [])
  return (
    <circle r="3.6" fill="#2563EB" opacity="0">
      <animateMotion ref={motion} path={path} dur="0.95s" begin="indefinite" />
      <animate ref={fade} attributeName="opacity" values="0;1;1;0" dur="0.95s" begin="indefinite" />
    </circle>
  )
}

interface BoxProps {
  node: EcosystemNode
  lit: boolean
}

function Box({ node, lit }: BoxProps) {
  const { x, y, width, height } = node
  // The svg sets textAnchor to middle, so a text placed at this x is centred in its box.
  const middle = x + width / 2
  // This node carries no sub in the table; its second line is written out below and needs the same
  // raised label.
  const isModels = node.key === 'models'
  // A label with a second line sits 22 below the top, and a lone label near the middle.
  // Storefront, at y 58 and 46 high, gets 58 + 23 + 4 = 85.
  const baseline = isModels || 'sub' in node ? y + 22 : y + height / 2 + 4
  return (
    <g className={clsx('mv-eco-box', lit && 'on')}>
      <rect x={x} y={y} width={width} height={height} rx={isModels ? 12 : 10} />
      <text x={middle} y={baseline} fontSize={isModels ? 13 : 12.5} fontWeight="600">
        {node.label}
      </text>
      {'sub' in node && (
        <text className="lp-mono" x={middle} y={y + 35} fontSize="9.5" fill="#6B7280">
          {node.sub}
        </text>
      )}
      {isModels && (
        <text className="lp-mono" x={middle} y={y + 40} fontSize="10.5" fill="#6B7280">
          your store · a marketplace you own · your isolated deployment
        </text>
      )}
    </g>
  )
}

/**
 * Moves its group to the node's corner, so everything inside is measured from there, whereas Box
 * uses the drawing's own coordinates. The lit outline stands 7 units off on each side, which makes
 * it 170 wide around a core of 156.
 */
function Core({ node: { x, y, width, height, label }, lit }: BoxProps) {
  // An id in an SVG counts for the whole document, so a generated one keeps two drawings on a page
  // from using each other's gradient.
  const gradient = useId()
  return (
    <g transform={`translate(${x} ${y})`}>
      <linearGradient id={gradient} x2="1" y2="1">
        <stop stopColor="#0B0E14" />
        <stop offset="1" stopColor="#1D3557" />
      </linearGradient>
      {lit && (
        <rect
          x="-7"
          y="-7"
          width={width + 14}
          height={height + 14}
          rx="20"
          fill="none"
          stroke="#2563EB"
          strokeWidth="1.4"
          opacity="0.45"
        />
      )}
      <rect width={width} height={height} rx="16" fill={`url(#${gradient})`} />
      <image href="/branding/mv-bag-white.png" x="22" y="20" width="112" height={(112 * 138) / 340} />
      <text x={width / 2} y="78" fontSize="12" fontWeight="600" fill="#fff">
        {label}
      </text>
      <text className="lp-mono" x={width / 2} y="93" fontSize="8.5" fill="#9BB4E8">
        the engine
      </text>
    </g>
  )
}

/**
 * Lays the tiles out three to a row. Index 4 falls in column 1 of row 1 and is moved to 40 + 61 =
 * 101 and 173 + 37 = 210. The short wire at the end meets the top of the integrations box at y
 * 266; it isn't in the wire table, so no step lights it.
 */
function Tray() {
  return (
    <g>
      <rect x="28" y="160" width="200" height="88" rx="12" fill="#FBFCFD" stroke="#EEF0F3" />
      {ECOSYSTEM_TILES.map((name, index) => (
        <g key={name} transform={`translate(${40 + 61 * (index % 3)} ${173 + 37 * Math.floor(index / 3)})`}>
          <rect width="53" height="28" rx="7" fill="#fff" stroke="#E6E8EC" />
          <text className="lp-mono" x="26.5" y="18" fontSize="8.5" fill="#4B5563">
            {name}
          </text>
        </g>
      ))}
      <path className="mv-eco-wire" d="M128 248V266" />
    </g>
  )
}

/**
 * The packet is keyed by the step's log text, so a new step mounts a new packet and its run begins
 * again. When still is set there is no packet, but wires and boxes light up as usual.
 */
export function EcosystemDrawing({ label, step, still }: { label: string; step: Step; still: boolean }) {
  const dots = useId()
  return (
    <svg
      className="mv-eco-drawing"
      viewBox="0 0 1102 480"
      role="img"
      aria-label={`System diagram: ${label}`}
      textAnchor="middle"
    >
      <pattern id={dots} width="22" height="22" patternUnits="userSpaceOnUse">
        <circle cx="1.5" cy="1.5" r="1.5" fill="#F0F2F5" />
      </pattern>
      <rect width="1102" height="480" fill={`url(#${dots})`} />
      <rect x="322" y="30" width="680" height="102" rx="14" fill="#FBFCFD" stroke="#EEF0F3" />
      <text
        className="lp-mono"
        x="340"
        y="22"
        fontSize="11"
        letterSpacing="1.4"
        fill="#6B7280"
        textAnchor="start"
      >
        WHERE YOU SELL
      </text>
      {Object.entries(ECOSYSTEM_WIRES).map(([key, path]) => (
        <path key={key} d={path} className={clsx('mv-eco-wire', key === step.wire && 'on')} />
      ))}
      {step.wire && !still && <Packet key={step.log} path={ECOSYSTEM_WIRES[step.wire]} />}
      <Tray />
      {ECOSYSTEM_NODES.map((node) => {
        // Both shapes take the same props, so the core needs no other special case in this loop.
        const Shape = node.key === 'core' ? Core : Box
        return <Shape key={node.key} node={node} lit={step.nodes.includes(node.key)} />
      })}
    </svg>
  )
}
