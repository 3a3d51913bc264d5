export { TerminalSurface } from './TerminalSurface.tsx'
