import BRAND_LOGO_SVG from '../../assets/brand-logo.svg?raw'

/**
 * The first thing that the main window shows, from its smallest script, while the application itself still loads.
 * `BrandLoadingScreen` takes over in the same place and with the same look, so it has to be styled without classes.
 */
export const STARTUP_SCREEN = {
  screen:
    'position:fixed;inset:0;z-index:1000;display:flex;flex-direction:column;align-items:center;justify-content:center;gap:16px;background:var(--background,Canvas);color:var(--muted-foreground,GrayText);font:13px system-ui,sans-serif',
  logo: 'width:46px;height:35px;fill:currentColor;color:var(--foreground,CanvasText)',
  label: 'Restoring your session',
} as const

export function showStartupScreen(): void {
  const root = document.getElementById('app')
  if (!root) return
  const screen = document.createElement('div')
  screen.role = 'status'
  screen.ariaLabel = STARTUP_SCREEN.label
  screen.style.cssText = STARTUP_SCREEN.screen
  const logo = document.createElement('div')
  logo.ariaHidden = 'true'
  logo.style.cssText = STARTUP_SCREEN.logo
  logo.innerHTML = BRAND_LOGO_SVG
  screen.append(logo, STARTUP_SCREEN.label)
  root.replaceChildren(screen)
}
