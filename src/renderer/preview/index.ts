export { PreviewSurface } from './PreviewSurface.tsx'

export const loadPdfView = () => import('./PdfView.tsx').then(({ PdfView }) => PdfView)

export const loadPdfPages = () => import('./pdf-reader.ts').then(({ drawPdfPages }) => drawPdfPages)
