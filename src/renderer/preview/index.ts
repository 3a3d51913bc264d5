export { PreviewSurface } from './PreviewSurface.tsx'

export const loadPdfView = () => import('./PdfView.tsx').then(({ PdfView }) => PdfView)
