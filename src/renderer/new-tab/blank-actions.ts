import { FolderPlusIcon, type LucideIcon } from 'lucide-react'
import type { TabKind } from '../../shared/tasks/task-kinds.ts'
import { sendWindowEvent } from '../base/window-events.ts'
import { TASK_KIND_LOOKS } from '../icons/task-kinds.ts'

export interface BlankAction {
  label: string
  description: string
  icon: LucideIcon
  run: (tabId: string) => void
}

const become = (kind: TabKind, label: string, description: string): BlankAction => ({
  label,
  description,
  icon: TASK_KIND_LOOKS[kind].icon,
  run: tabId => void sendWindowEvent('corvana:workspace-tab-transform', { kind, tabId }),
})

/** What the page can become without a word typed; the last one begins beside it. */
export const NEW_TAB_BLANK_ACTIONS: readonly BlankAction[] = [
  become('document', '文档', '新建一个文档'),
  become('canvas', '画布', '新建一个画布'),
  become('multi-table', '多维表格', '新建一个表格'),
  become('browser', '浏览器', '打开空白网页'),
  become('terminal', '终端', '运行命令和脚本'),
  {
    label: 'New task',
    description: '开始一个任务空间',
    icon: FolderPlusIcon,
    run: () => void sendWindowEvent('corvana:workspace-create-group'),
  },
]
