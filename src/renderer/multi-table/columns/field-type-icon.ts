/*
 * Picks a field's icon, from its role if it has one and otherwise from its type. Both tables are
 * complete records, so a new type or role without an icon fails to compile.
 */
import {
  CalendarIcon,
  CircleChevronDownIcon,
  CircleDotIcon,
  ClockIcon,
  FlagIcon,
  HashIcon,
  Link2Icon,
  LinkIcon,
  type LucideIcon,
  PaperclipIcon,
  SquareCheckIcon,
  TagsIcon,
  TextIcon,
  UserIcon,
} from 'lucide-react'
import type { MultiTableFieldRole, MultiTableFieldType } from '../../../shared/multi-table/index.ts'

const TYPE_ICONS: Readonly<Record<MultiTableFieldType, LucideIcon>> = {
  boolean: SquareCheckIcon,
  date: CalendarIcon,
  files: PaperclipIcon,
  link: LinkIcon,
  'multi-select': TagsIcon,
  number: HashIcon,
  person: UserIcon,
  select: CircleChevronDownIcon,
  superlink: Link2Icon,
  text: TextIcon,
}

const ROLE_ICONS: Readonly<Record<MultiTableFieldRole, LucideIcon>> = {
  'created-time': ClockIcon,
  priority: FlagIcon,
  status: CircleDotIcon,
}

/**
 * The role wins: select with status gives CircleDotIcon, select alone CircleChevronDownIcon.
 */
export function fieldTypeIcon(type: MultiTableFieldType, role?: MultiTableFieldRole): LucideIcon {
  return role ? ROLE_ICONS[role] : TYPE_ICONS[type]
}
