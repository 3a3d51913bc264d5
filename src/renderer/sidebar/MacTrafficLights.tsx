/*
 * Draws the close, minimize and fullscreen buttons of a macOS window in the page, and tells the
 * rest of the page through the root element how much room they take. The sizes come from the
 * bootstrap data when they are complete, otherwise from the constants here. Nothing shows until
 * the platform query answers 'darwin'. From then on the fullscreen state flows from
 * `window.browser` into the third button and a root attribute, while a window event can hide or
 * show the cluster unless `alwaysVisible` is set.
 */
import { useEffect, useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import type { MacWindowControls } from '../../shared/window-records.ts'
import { ipc } from '../base/ipc.ts'
import { onWindowEvent } from '../base/window-events.ts'

/** Where the window's own buttons stand on macOS, in pixels. What stands beside them makes room by these numbers. */
export const MAC_TRAFFIC_LIGHT_METRICS: MacWindowControls = {
  clusterWidth: 52,
  inset: 16,
  lightDiameter: 12,
  lightGap: 8,
  toggleGap: 16,
  toggleTop: 23,
  trafficLightTop: 20,
}

/**
 * Goes by the keys of the fallback, so a field added there is checked here as well.
 * `Number.isFinite` converts nothing: a missing field, the string '12' or NaN rejects the whole
 * record, while zero and negative numbers pass.
 */
export function isMacWindowControlMetrics(value: unknown): value is MacWindowControls {
  if (typeof value !== 'object' || value === null) return false
  return Object.keys(MAC_TRAFFIC_LIGHT_METRICS).every(key =>
    Number.isFinite((value as Record<string, unknown>)[key]),
  )
}

/** The main process knows the system's version and with it the size of its buttons. */
export function macWindowControlMetrics(): MacWindowControls {
  // Taken whole or not at all. A record with one bad field gives way to the fallback entirely, so
  // sizes from two sources never mix.
  const given = window.appBootstrap?.macWindowControls
  return isMacWindowControlMetrics(given) ? given : MAC_TRAFFIC_LIGHT_METRICS
}

type GlyphKind = 'close' | 'enter-fullscreen' | 'exit-fullscreen' | 'minimize'

const LIGHTS: Record<GlyphKind, { inner: string; outer: string; symbol: string; path: string }> = {
  close: {
    inner: '#FC5753',
    outer: '#DF4744',
    symbol: '#7E0508',
    path: 'M50.6 42.9l26.9 26.9 26.9-26.9 7.7 7.7-26.9 26.9 26.9 26.9-7.7 7.7-26.9-26.9-26.9 26.9-7.7-7.7 26.9-26.9-26.9-26.9z',
  },
  minimize: { inner: '#FDBC40', outer: '#DE9F34', symbol: '#985712', path: 'M34 72h87v11H34z' },
  'enter-fullscreen': {
    inner: '#36C84B',
    outer: '#27AA35',
    symbol: '#0B650D',
    path: 'M62 45h48v48zM45 62v48h48z',
  },
  'exit-fullscreen': {
    inner: '#36C84B',
    outer: '#27AA35',
    symbol: '#0B650D',
    path: 'M82 25v48h48zM25 82h48v48z',
  },
}

/** The symbol shows while the pointer is over the buttons or the focus is on this one. */
export function TrafficLightGlyph({ kind }: { kind: GlyphKind }) {
  // The outer circle fills the 155-unit box and the inner one has radius 71, which leaves a rim of
  // 6.5 units, about half a pixel on a 12px button. The symbol depends on the `group/lights` and
  // `group/light` classes of the elements around it.
  const { inner, outer, path, symbol } = LIGHTS[kind]
  return (
    <svg aria-hidden="true" className="block size-full" viewBox="0 0 155 155">
      <circle cx="77.5" cy="77.5" fill={outer} r="77.5" />
      <circle cx="77.5" cy="77.5" fill={inner} r="71" />
      <path
        className="opacity-0 group-hover/lights:opacity-100 group-focus-visible/light:opacity-100"
        d={path}
        fill={symbol}
      />
    </svg>
  )
}

/** The window buttons of macOS, which the page draws itself so that they can stand in the sidebar. */
export function MacTrafficLights({ alwaysVisible = false }: { alwaysVisible?: boolean }) {
  const [onMac, setOnMac] = useState(false)
  const [fullscreen, setFullscreen] = useState(false)
  const [wanted, setWanted] = useState(true)

  // The subscription's return value is the effect's cleanup. Until the first event `wanted` stays
  // true.
  useEffect(
    () => onWindowEvent('corvana:canvas-sidebar-open-change', change => setWanted(change.showWindowControls)),
    [],
  )

  useEffect(() => {
    let stop: (() => void) | undefined
    let mounted = true
    const follow = async () => {
      // Unmounting during this query runs the cleanup while `stop` is still unset, so `mounted`
      // has to be checked before anything is subscribed.
      if ((await ipc.client.app.currentPlatform()) !== 'darwin' || !mounted) return
      setOnMac(true)
      // Listens before asking for the present state, so a change that happens during the question
      // is heard too.
      stop = window.browser.onFullscreenChanged(setFullscreen)
      setFullscreen(await window.browser.getFullscreen())
    }
    // Without an answer there are no buttons, as on every other platform.
    follow().catch(() => undefined)
    return () => {
      mounted = false
      stop?.()
    }
  }, [])

  useEffect(() => {
    document.documentElement.toggleAttribute('data-window-fullscreen', fullscreen)
    return () => document.documentElement.removeAttribute('data-window-fullscreen')
  }, [fullscreen])

  const isShown = onMac && (alwaysVisible || wanted)
  const { clusterWidth, inset, lightDiameter, lightGap, trafficLightTop } = macWindowControlMetrics()
  // A layout effect sets the variables before the browser paints, so the neighbours don't jump
  // from one place to another.
  useLayoutEffect(() => {
    if (!onMac) return
    const { style } = document.documentElement
    // What stands in the same row has its middle where they have theirs, and begins behind them.
    style.setProperty('--workspace-header-height', `${2 * (trafficLightTop + 2) + lightDiameter}px`)
    // With the fallback sizes the height above is 2 * (20 + 2) + 12 = 56px and the lights end at
    // 16 + 52 = 68px. Hidden buttons give 0px.
    style.setProperty('--window-lights-end', `${isShown ? inset + clusterWidth : 0}px`)
  }, [clusterWidth, inset, isShown, lightDiameter, onMac, trafficLightTop])

  // Has to stay below the hooks, which must run in the same order on every render.
  if (!isShown) return null
  const buttons: { act: () => Promise<unknown>; kind: GlyphKind; label: string }[] = [
    { act: () => ipc.client.window.closeWindow(), kind: 'close', label: '关闭窗口' },
    { act: () => ipc.client.window.minimizeWindow(), kind: 'minimize', label: '最小化窗口' },
    {
      // The click leaves `fullscreen` alone. Symbol and label change when `onFullscreenChanged`
      // reports.
      act: () => window.browser.toggleFullscreen(),
      kind: fullscreen ? 'exit-fullscreen' : 'enter-fullscreen',
      label: fullscreen ? '退出全屏' : '进入全屏',
    },
  ]
  // In the body the fixed position is free of the sidebar's own layout and clipping. Three buttons
  // of 12px with two gaps of 8px make the 52px of `clusterWidth`.
  return createPortal(
    <div
      className="group/lights fixed z-[100] flex [app-region:no-drag]"
      style={{ gap: lightGap, left: inset + 1, top: trafficLightTop + 2 }}
    >
      {buttons.map(({ act, kind, label }) => (
        <button
          key={label}
          type="button"
          aria-label={label}
          className="group/light rounded-full outline-offset-2"
          style={{ height: lightDiameter, outlineColor: LIGHTS[kind].inner, width: lightDiameter }}
          title={label}
          onClick={() => act().catch(() => undefined)}
        >
          <TrafficLightGlyph kind={kind} />
        </button>
      ))}
    </div>,
    document.body,
  )
}
