#!/usr/bin/env node
/** `npm run look -- [steps] out.png`: a picture of the application's window, without a screen. */
import { fileURLToPath } from 'node:url'
import { buildApplication } from './build.mjs'
import { prepare } from './prepare.mjs'

await prepare()
await buildApplication()
const { runnerImport } = await import('vite')
const { module } = await runnerImport(fileURLToPath(new URL('../e2e/support/look.ts', import.meta.url)), {
  configFile: false,
  logLevel: 'error',
})
await module.look(process.argv.slice(2))
