/*
 * Turns the text of the message box into an offer of skills or task context, and key presses into
 * moves within that offer. The text decides what is offered: queryOf reads a query from it, and
 * the mention and skill offers filter their lists by that. The hook adds the active entry and
 * whether the menu was dismissed. Its takeKey tells the caller whether a key was used up, so that
 * the others can be handled elsewhere.
 */
import { WandSparklesIcon } from 'lucide-react'
import { type KeyboardEvent, useId, useState } from 'react'
import { contextItemDisplayLabel } from '../../../shared/chat-context/index.ts'
import { normalizeGlobalSearchText } from '../../../shared/file-search.ts'
import { type SkillList, skillDetail, skillLabel } from '../messages/skills.ts'
import { ContextItemIcon } from './ContextItemIcon.tsx'
import type { ComposerContext } from './composer-context.tsx'
import type { Suggestion, SuggestionMenuProps } from './SuggestionMenu.tsx'

export interface SuggestionSources {
  text: string
  context: ComposerContext
  /** Absent where the agent has none. */
  skills: SkillList | undefined
  onMention: (itemId: string) => void
  onPickSkill: (name: string) => void
}

export interface Suggestions {
  /** Absent while nothing is offered. */
  menu: Omit<SuggestionMenuProps, 'box'> | undefined
  dismiss: () => void
  /** True for a key that the menu took. */
  takeKey: (event: KeyboardEvent) => boolean
}

interface Offer extends Pick<SuggestionMenuProps, 'emptyText' | 'suggestions' | 'title'> {
  pick: (suggestion: Suggestion) => void
  /** What is typed names the suggestion whole: Enter sends it then. */
  isComplete: (suggestion: Suggestion) => boolean
}

/** Skills for a text like "/rev", and context for one like "@pla". */
export function useSuggestions(sources: SuggestionSources): Suggestions {
  const { text } = sources
  const id = useId()
  // The state carries the text it was made for, so a change is noticed during rendering, without
  // an effect.
  const begun = { index: 0, isDismissed: false, text }
  const [state, setState] = useState(begun)
  // Whatever is typed opens the menu again, at its beginning.
  if (state.text !== text) setState(begun)
  const offer = state.isDismissed ? undefined : (mentionOffer(sources) ?? skillOffer(sources))
  // Holds for this text only, since the next change of it resets the state.
  const dismiss = () => setState({ ...begun, isDismissed: true })
  if (!offer) return { dismiss, menu: undefined, takeKey: () => false }

  const { emptyText, isComplete, pick, suggestions, title } = offer
  const count = suggestions.length
  // The list can shrink while the text stays, for instance when skills are loaded again, so the
  // index is brought back into range. An empty list gives 0.
  const activeIndex = Math.min(state.index, Math.max(count - 1, 0))
  const activate = (index: number) => setState({ ...begun, index })
  // Escape works on an empty menu too. The other keys need a suggestion and no Shift, so
  // Shift+Enter isn't taken. The arrows wrap round: with three entries, up from the first is (0 +
  // 3 - 1) % 3 = 2, the last.
  const takeKey = ({ key, shiftKey }: KeyboardEvent): boolean => {
    const suggestion = suggestions[activeIndex]
    if (key === 'Escape') dismiss()
    else if (!suggestion || shiftKey) return false
    else if (key === 'ArrowDown') activate((activeIndex + 1) % count)
    else if (key === 'ArrowUp') activate((activeIndex + count - 1) % count)
    else if (key === 'Tab' || (key === 'Enter' && !isComplete(suggestion))) pick(suggestion)
    else return false
    return true
  }
  const menu = { activeIndex, emptyText, id, onActivate: activate, onPick: pick, suggestions, title }
  return { dismiss, menu, takeKey }
}

/**
 * The trigger has to come first, and white space anywhere ends the query: "/Rev" gives "rev",
 * "/rev it" gives undefined. A lone trigger gives an empty query, which matches everything, so
 * callers must compare with undefined.
 */
function queryOf(text: string, trigger: '/' | '@'): string | undefined {
  return text.startsWith(trigger) && !/\s/.test(text) ? text.slice(1).toLowerCase() : undefined
}

function mentionOffer({ context, onMention, text }: SuggestionSources): Offer | undefined {
  const query = queryOf(text, '@')
  if (query === undefined || context.mentions.length === 0) return undefined
  return {
    emptyText: 'No matching tasks',
    // Enter picks the active mention, whatever has been typed of it.
    isComplete: () => false,
    pick: ({ id }) => onMention(id),
    suggestions: context.mentions
      .map(item => ({
        icon: <ContextItemIcon item={item} />,
        id: item.id,
        isAdded: context.items.some(({ id }) => id === item.id),
        label: contextItemDisplayLabel(item),
      }))
      .filter(({ label }) => normalizeGlobalSearchText(label).includes(normalizeGlobalSearchText(query))),
    title: 'Task context',
  }
}

function skillOffer({ onPickSkill, skills, text }: SuggestionSources): Offer | undefined {
  const query = queryOf(text, '/')
  // A failed load without commands still opens the menu, with the error as its emptyText.
  const isKnown = skills && (skills.commands.length > 0 || skills.errorText)
  if (query === undefined || !isKnown) return undefined
  return {
    emptyText: skills.errorText ?? 'No matching skills',
    // The case has to match here, unlike in the filter: for a skill "rev", Enter is left alone at
    // "/rev" but picks it at "/Rev".
    isComplete: ({ id }) => text === `/${id}`,
    pick: ({ id }) => onPickSkill(id),
    suggestions: skills.commands
      .filter(({ name }) => name.toLowerCase().includes(query))
      .map(skill => ({
        detail: skillDetail(skill),
        icon: <WandSparklesIcon />,
        id: skill.name,
        label: skillLabel(skill.name),
      })),
    title: 'Skills',
  }
}
