export { NewTaskPage } from './NewTaskPage.tsx'
export { isHttpUrl, parseTypedAddress } from './typed-address.ts'
