/** Titles that nobody chose, in the languages that Tasks were ever named in. */
const DEFAULT_TAB_TITLE_PATTERN =
  /^(?:untitled|未命名|新任务|新标签页|new (?:tab|chat|note|canvas|database|browser|terminal|table)|chat|新对话|agent|terminal|终端|canvas|画布|document|文档|note|笔记|table|表格|design system)(?:\s*\d+)?$/i

export function isDefaultTabTitle(title: string): boolean {
  return DEFAULT_TAB_TITLE_PATTERN.test(title.trim())
}

const DEFAULT_GROUP_TITLE_PATTERN =
  /^(?:新任务|新分组|new task group|new group|new task|task|group)(?:\s*\d+)?$/i

export function isDefaultGroupTitle(title: string): boolean {
  return DEFAULT_GROUP_TITLE_PATTERN.test(title.trim())
}
