import { readFile, writeFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { inTurnOfProcesses } from '../base/living-process.ts'

/** Takes its turn again and again, and says so if somebody else takes his meanwhile. */
const [file = ''] = process.argv.slice(2)
for (;;) {
  await inTurnOfProcesses('the same', async () => {
    await writeFile(file, `${process.pid}`)
    await sleep(Math.random() * 3)
    const isAlone = (await readFile(file, 'utf8')) === `${process.pid}`
    process.stdout.write(isAlone ? 'alone\n' : 'overlap\n')
  })
  await sleep(Math.random() * 4)
}
