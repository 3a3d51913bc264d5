export { NewTaskPage } from './NewTaskPage.tsx'
export { parseTypedAddress } from './typed-address.ts'
