import { closePage } from './close-page.ts'

// For windows that only draw a page that somebody wrote: they get no bridge.
closePage()
