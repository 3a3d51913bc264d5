export { PreviewSurface } from './PreviewSurface.tsx'
