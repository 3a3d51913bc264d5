import { TabIcon, type TabIconProps } from '../icons/TabIcon.tsx'
import { useBegunOnThisComputer } from './begun-tasks.ts'

/** The icon of a Task. A site is asked for its own only where its page was opened: the address may be a stranger's. */
export function TaskIcon({ tab }: { tab: TabIconProps['tab'] & { id: string } }) {
  const isBegun = useBegunOnThisComputer(tab.id)
  return <TabIcon tab={isBegun ? tab : { ...tab, faviconUrl: undefined }} />
}
