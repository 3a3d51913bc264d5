import type { ITheme, Terminal } from '@xterm/xterm'

/** The sixteen colours that programs name by number, readable on the page's own background. */
const LIGHT: ITheme = {
  // Not quite that of the text, which would be taken for reversed and stay unreadable on it.
  black: '#1c1c1c',
  red: '#b42318',
  green: '#1f7a4d',
  yellow: '#8a6400',
  blue: '#2563b0',
  magenta: '#8b3fa0',
  cyan: '#0f7580',
  white: '#707070',
  brightBlack: '#606060',
  brightRed: '#c93a2e',
  brightGreen: '#28865a',
  brightYellow: '#9a7209',
  brightBlue: '#3478c8',
  brightMagenta: '#a157b6',
  brightCyan: '#1c8591',
  brightWhite: '#8a8a8a',
  selectionBackground: '#bfd7f0',
  selectionInactiveBackground: '#d6e4f2',
}

const DARK: ITheme = {
  black: '#4a4a4a',
  red: '#e57f7f',
  green: '#5cba8b',
  yellow: '#d3ab3f',
  blue: '#6ba5e7',
  magenta: '#c08add',
  cyan: '#5bb8c4',
  white: '#d4d4d4',
  brightBlack: '#8a8a8a',
  brightRed: '#f29b9b',
  brightGreen: '#7fd1a7',
  brightYellow: '#e6c566',
  brightBlue: '#93bff0',
  brightMagenta: '#d3a9ea',
  brightCyan: '#82d0da',
  brightWhite: '#ffffff',
  selectionBackground: '#2f4d6e',
  selectionInactiveBackground: '#343f4b',
}

const isDark = () => document.documentElement.classList.contains('dark')

/** The colours of the page around the terminal. */
function terminalColors(surroundings: Element | null): ITheme {
  const style = surroundings && getComputedStyle(surroundings)
  const background = style?.backgroundColor || '#fff'
  const foreground = style?.color || '#18181b'
  return {
    ...(isDark() ? DARK : LIGHT),
    background,
    cursor: foreground,
    // The letter that the cursor stands on.
    cursorAccent: background,
    foreground,
    overviewRulerBorder: background,
  }
}

/** What the kit's types leave out. Its version is pinned. */
interface ThemedTerminal {
  _core: {
    _themeService?: {
      colors: {
        foreground: { rgba: number }
        contrastCache: { setColor(background: number, foreground: number, adjusted: null): void }
      }
    }
  }
}

/**
 * The colours of the page around the terminal, from now on. For reversed text, such as the bars of many programs, the kit
 * compares the text's colour with itself and makes it grey; told that it is fine, it leaves it alone.
 */
export function colorTerminal(terminal: Terminal, surroundings: Element | null): void {
  terminal.options.theme = terminalColors(surroundings)
  const colors = (terminal as unknown as ThemedTerminal)._core._themeService?.colors
  colors?.contrastCache.setColor(colors.foreground.rgba, colors.foreground.rgba, null)
}
