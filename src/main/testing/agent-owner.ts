import { AgentProcess } from '../agent/programs/agent-process.ts'
import { setAppPaths } from '../base/app-paths.ts'

/** A process that starts an agent, tells its number and never ends by itself. */
const [folder = ''] = process.argv.slice(2)
setAppPaths({ documents: folder, home: folder, temp: folder, userData: folder })
// Like a script around the real program: both have to go.
const args = ['-c', 'sleep 600 & echo $!; wait']
const { child } = new AgentProcess({ args, environment: {}, executable: '/bin/sh', role: 'claude-agent' })
child.stdout.pipe(process.stdout)
setInterval(() => {}, 1000)
