import type { Done, FileQuestion, FolderListing, MenuEntry, Question, Told } from './messages.ts'

/** What the desktop would show over the windows: menus, questions and the choice of files. Runs in the viewer's page. */
export function createQuestions(send: (event: Done) => void, giveKeyboardBack: () => void) {
  const create = <Name extends keyof HTMLElementTagNameMap>(
    name: Name,
    attributes: object = {},
    ...children: (Node | string)[]
  ) => {
    const element = Object.assign(document.createElement(name), attributes)
    element.append(...children)
    return element
  }
  const answer = (id: number, value: unknown) => send({ type: 'answer', id, answer: value })

  /** A box over everything. Returns what closes it. */
  const openBox = (title: string, content: Node[], onKey: (event: KeyboardEvent) => void) => {
    const box = create(
      'div',
      { className: 'box', role: 'dialog', ariaModal: 'true', ariaLabel: title },
      ...content,
    )
    const cover = create('div', { className: 'cover', onkeydown: onKey }, box)
    document.body.append(cover)
    return () => {
      cover.remove()
      giveKeyboardBack()
    }
  }

  const ask = (id: number, { title, message, detail, buttons, defaultButton, cancelButton }: Question) => {
    const choose = (button: number) => {
      close()
      answer(id, button)
    }
    const choices = buttons.map((label, index) =>
      create(
        'button',
        { className: index === defaultButton ? 'main' : '', onclick: () => choose(index) },
        label,
      ),
    )
    const content = [
      create('h1', {}, message || title),
      create('p', {}, detail),
      create('footer', {}, ...choices),
    ]
    const close = openBox(message || title, content, ({ key }) => key === 'Escape' && choose(cancelButton))
    choices[defaultButton]?.focus()
  }

  let list: ((listing: FolderListing) => void) | undefined
  const askFiles = (id: number, { title, button, folder, name, folders, several }: FileQuestion) => {
    let here = folder
    let chosen = new Set<string>()
    const join = (entry: string) => `${here.replace(/\/$/, '')}/${entry}`
    const finish = (files: string[] | undefined) => {
      close()
      list = undefined
      answer(id, files)
    }
    const confirm = () => {
      if (nameField.isConnected) return nameField.value && finish([join(nameField.value)])
      if (chosen.size > 0) return finish([...chosen].map(join))
      if (folders) finish([here])
    }
    const go = (place: string) => send({ type: 'folder', id, folder: place })
    const place = create('input', { ariaLabel: 'Folder', value: folder })
    const nameField = create('input', { ariaLabel: 'Name', value: name ?? '' })
    const entries = create('ul', { role: 'listbox', ariaLabel: 'Files' })
    const content = [
      create('h1', {}, title),
      place,
      ...(name === undefined ? [] : [nameField]),
      entries,
      create(
        'footer',
        {},
        create('button', { onclick: () => finish(undefined) }, 'Cancel'),
        create('button', { className: 'main', onclick: confirm }, button),
      ),
    ]
    const close = openBox(title, content, event => {
      if (event.key === 'Escape') finish(undefined)
      if (event.key !== 'Enter' || event.target instanceof HTMLButtonElement) return
      if (event.target === place) go(place.value)
      else confirm()
    })
    list = listing => {
      here = listing.folder
      place.value = here
      chosen = new Set()
      const rows = listing.entries
        .filter(entry => entry.isFolder || !folders)
        .map(entry => {
          const row = create(
            'li',
            { role: 'option', ariaSelected: 'false' },
            entry.name + (entry.isFolder ? '/' : ''),
          )
          row.onclick = () => {
            if (entry.isFolder !== folders) {
              if (!entry.isFolder) nameField.value = entry.name
              if (name === undefined && entry.isFolder) return
            }
            if (!several) chosen.clear()
            if (!chosen.delete(entry.name)) chosen.add(entry.name)
            for (const other of rows)
              other.ariaSelected = `${chosen.has(other.textContent!.replace(/\/$/, ''))}`
          }
          row.ondblclick = () => (entry.isFolder ? go(join(entry.name)) : finish([join(entry.name)]))
          return row
        })
      const up = create('li', { ondblclick: () => go(listing.parent) }, '..')
      entries.replaceChildren(...(listing.parent === here ? [] : [up]), ...rows)
    }
    go(folder)
    const first = name === undefined ? place : nameField
    first.focus()
  }

  const openMenu = (id: number, x: number, y: number, entries: MenuEntry[]) => {
    const finish = async (entry?: MenuEntry) => {
      cover.remove()
      giveKeyboardBack()
      if (entry?.pastes) await sendClipboard(await navigator.clipboard.read().catch(() => []))
      answer(id, entry?.id)
    }
    const build = (items: MenuEntry[], left: number, top: number): HTMLElement => {
      const rows = items.map(entry => {
        if (entry.isSeparator) return create('hr')
        const label = create('span', {}, (entry.checked ? '✓ ' : '') + entry.label)
        const row = create(
          'div',
          { role: 'menuitem', tabIndex: -1 },
          label,
          create('kbd', {}, entry.items ? '▸' : entry.keys),
        )
        if (!entry.enabled) row.ariaDisabled = 'true'
        row.onmouseenter = () => {
          while (menu.nextSibling) menu.nextSibling.remove()
          const { right, top } = row.getBoundingClientRect()
          if (entry.items && entry.enabled) menu.after(build(entry.items, right - 4, top - 4))
        }
        row.onclick = () => entry.enabled && !entry.items && finish(entry)
        return row
      })
      const menu = create('div', { className: 'menu', role: 'menu' }, ...rows)
      requestAnimationFrame(() => {
        menu.style.left = `${Math.max(4, Math.min(left, innerWidth - menu.offsetWidth - 4))}px`
        menu.style.top = `${Math.max(4, Math.min(top, innerHeight - menu.offsetHeight - 4))}px`
      })
      return menu
    }
    const cover = create('div', { className: 'menus' }, build(entries, x, y))
    cover.onmousedown = ({ target }) => target === cover && finish()
    cover.onkeydown = event => {
      const rows = [
        ...cover.lastElementChild!.querySelectorAll<HTMLElement>('[role=menuitem]:not([aria-disabled])'),
      ]
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
      const current = rows.indexOf(document.activeElement as HTMLElement)
      if (step) rows.at((current + step) % rows.length)?.focus()
      else if (event.key === 'Enter') rows[current]?.click()
      else if (event.key === 'Escape') finish()
      event.preventDefault()
    }
    document.body.append(cover)
    cover.tabIndex = -1
    cover.focus()
  }

  /** The desktop's clipboard, as far as the application can read it. */
  const sendClipboard = async (source: DataTransfer | ClipboardItem[]) => {
    const found: [string, Blob][] = []
    if (source instanceof DataTransfer) {
      for (const type of ['text/plain', 'text/html']) {
        const text = source.getData(type)
        if (text) found.push([type, new Blob([text])])
      }
      for (const file of source.files) if (file.type === 'image/png') found.push([file.type, file])
    } else {
      for (const item of source) for (const type of item.types) found.push([type, await item.getType(type)])
    }
    const parts: Record<string, string> = {}
    for (const [type, content] of found) {
      const bytes = new Uint8Array(await content.arrayBuffer())
      parts[type] = (bytes as unknown as { toBase64(): string }).toBase64()
    }
    send({ type: 'clipboard', parts })
  }

  const hear = (told: Told, pointer: { x: number; y: number }) => {
    if (told.type === 'question') ask(told.id, told.question)
    if (told.type === 'files') askFiles(told.id, told.question)
    if (told.type === 'folder') list?.(told.listing)
    if (told.type !== 'menu') return
    const isPlaced = told.x >= 0
    openMenu(told.id, isPlaced ? told.x : pointer.x, isPlaced ? told.y : pointer.y, told.entries)
  }
  return { hear, sendClipboard }
}
