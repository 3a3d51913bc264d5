export { NewTabPage } from './NewTabPage.tsx'
