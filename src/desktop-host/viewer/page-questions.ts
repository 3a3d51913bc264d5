/*
 * Turns what the application asks into elements over the page and sends back what the user chose.
 * A question enters through hear, which opens a box, menu or field and keeps it in covers under
 * its number; closing it removes the cover first and then sends the answer with the same number.
 * Folder listings take a second path: the open file dialog asks for them, and hear hands them to
 * the function that it left in list. The clipboard goes both ways as base64 by type, and a menu
 * entry that pastes sends it before its own answer.
 */
import type {
  Done,
  FieldQuestion,
  FileQuestion,
  FolderListing,
  MenuEntry,
  Question,
  Told,
} from './messages.ts'

/** What the desktop would show over the windows: menus, questions and the choice of files. Runs in the viewer's page. */
export function createQuestions(send: (event: Done) => void, giveKeyboardBack: () => void) {
  const create = <Name extends keyof HTMLElementTagNameMap>(
    name: Name,
    attributes: object = {},
    ...children: (Node | string)[]
  ) => {
    // These are set as properties, not as attributes, which is why className, onclick and tabIndex
    // work here. Strings among the children become text, so a label with angle brackets appears as
    // written.
    const element = Object.assign(document.createElement(name), attributes)
    element.append(...children)
    return element
  }
  const answer = (id: number, value: unknown) => send({ type: 'answer', id, answer: value })

  /** What lies over the windows, by its number. */
  const covers = new Map<number, HTMLElement>()
  /** Only the uppermost can be reached, be it by a key. */
  const arrange = () => {
    // A Map keeps the order of insertion, so the last value is the cover opened most recently.
    // Without one, every part becomes reachable again.
    const top = [...covers.values()].at(-1)
    const others = [...document.querySelectorAll<HTMLElement>('#stage, #keyboard'), ...covers.values()]
    for (const part of others) part.inert = top !== undefined && part !== top
    if (top) (top.querySelector<HTMLElement>('.main') ?? top).focus()
    else giveKeyboardBack()
  }
  const put = (id: number, cover: HTMLElement) => {
    // The cover has to be in the document before arrange runs, as a detached element can't take
    // the focus.
    covers.set(id, cover)
    document.body.append(cover)
    arrange()
  }
  const takeAway = (id: number) => {
    // A number that is no longer there changes nothing, so a withdrawal that crosses an answer
    // doesn't move the focus.
    covers.get(id)?.remove()
    if (covers.delete(id)) arrange()
  }
  const openBox = (id: number, title: string, content: Node[], onKey: (event: KeyboardEvent) => void) => {
    const box = create(
      'div',
      { className: 'box', role: 'dialog', ariaModal: 'true', ariaLabel: title },
      ...content,
    )
    // The tabIndex lets the cover itself take the focus when the box has no main button, so that
    // keys still arrive.
    const cover = create('div', { className: 'cover', tabIndex: -1 }, box)
    cover.addEventListener('keydown', event => {
      onKey(event)
      if (event.key !== 'Tab') return
      event.preventDefault()
      const stops = [...box.querySelectorAll<HTMLElement>('button, input, select')]
      const current = stops.indexOf(document.activeElement as HTMLElement)
      // The focus goes round within the box. With three stops, Tab on the last gives 3 % 3 = 0,
      // the first; Shift+Tab on the first gives -1, which at() reads as the last.
      stops.at((current + (event.shiftKey ? -1 : 1)) % stops.length)?.focus()
    })
    put(id, cover)
  }

  const ask = (id: number, { title, message, detail, buttons, defaultButton, cancelButton }: Question) => {
    const choose = (button: number) => {
      takeAway(id)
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
    openBox(id, message || title, content, ({ currentTarget, key }) => {
      if (key === 'Escape') choose(cancelButton)
      // He writes on, and hasn't seen it: the blank behind his word is no answer.
      else if (/^\S$/u.test(key)) (currentTarget as HTMLElement).focus()
    })
  }

  // Belongs to the file dialog opened last. Closing it puts an empty function back, so a listing
  // that comes late is ignored.
  let list = (_listing: FolderListing) => {}
  // A name, even an empty one, makes this a dialog for saving with one path as its answer. Without
  // it existing files are chosen, or a folder if folders is set.
  const askFiles = (id: number, { title, button, folder, name, folders, several }: FileQuestion) => {
    // The folder whose entries are listed. The place field may already hold something else that
    // was typed, and only a listing without a problem makes the two equal again.
    let here = folder
    const place = create('input', { ariaLabel: 'Folder', value: folder })
    const nameField = create('input', { ariaLabel: 'Name', value: name ?? '' })
    const entries = create('select', { size: 14, multiple: several, ariaLabel: 'Files' })
    const problem = create('p', { role: 'alert' })

    const go = (place: string, create = false) => send({ type: 'folder', id, folder: place, create })
    // What begins with a slash is taken as a whole path. Otherwise one closing slash of the folder
    // is dropped, so that "/" and "a" give "/a" and not "//a".
    const join = (entry: string) => (entry.startsWith('/') ? entry : `${here.replace(/\/$/, '')}/${entry}`)
    const chosen = () => [...entries.selectedOptions].map(option => join(option.value))
    const isFolder = () => entries.selectedOptions[0]?.className === 'folder'
    // Without files it is a cancellation, and the answer is undefined.
    const finish = (files?: string[]) => {
      takeAway(id)
      list = () => {}
      answer(id, files)
    }
    // Remembers that the main button waits for a listing. With "/a" listed and "/b" typed, confirm
    // asks for "/b"; the listing sets both here and the field, and calls confirm again, which now
    // finds them equal and goes on.
    let isConfirmed = false
    const confirm = () => {
      // What was typed counts, not what is still listed. It may not exist.
      isConfirmed = place.value !== here
      if (isConfirmed) return go(place.value)
      const [first] = chosen()
      // An empty name gives no answer, and the dialog stays open.
      if (name !== undefined) return nameField.value && finish([join(nameField.value)])
      if (folders) return finish(first ? [first] : [here])
      if (first) return isFolder() ? go(first) : finish(chosen())
    }
    // A double click enters a folder even where folders are chosen; there the main button picks
    // the selected one.
    const open = () => (isFolder() ? go(chosen()[0]!) : confirm())
    entries.ondblclick = open
    entries.onchange = () => {
      if (!isFolder() && entries.value) nameField.value = entries.value
    }

    const newFolder = create('button', { onclick: () => go(place.value, true) }, 'Create folder')
    const cancel = create('button', { onclick: () => finish() }, 'Cancel')
    const main = create('button', { className: 'main', onclick: confirm }, button)
    const line = create('div', { className: 'line' }, place, newFolder)
    const fields = name === undefined ? [line] : [line, nameField]
    const content = [create('h1', {}, title), ...fields, entries, problem, create('footer', {}, cancel, main)]
    openBox(id, title, content, ({ key, target }) => {
      if (key === 'Escape') finish()
      // A button reacts to Enter by itself. Without this, Enter on Cancel would confirm as well.
      if (key !== 'Enter' || target instanceof HTMLButtonElement) return
      if (target === place) go(place.value)
      else if (target === entries) open()
      else confirm()
    })
    list = listing => {
      problem.textContent = listing.problem ?? (listing.file && folders ? 'This is a file.' : '')
      // A failed request leaves the folder and its entries as they were, so the user can go on
      // from there.
      if (problem.textContent) return
      here = listing.folder
      place.value = here
      const up = create('option', { value: listing.parent, className: 'folder' }, '..')
      const options = listing.entries
        .filter(entry => entry.isFolder || !folders)
        .map(entry =>
          entry.isFolder
            ? create('option', { value: entry.name, className: 'folder' }, `${entry.name}/`)
            : create('option', { value: entry.name }, entry.name),
        )
      // At the top the parent is the folder itself, and the way up is left out.
      entries.replaceChildren(...(listing.parent === here ? [] : [up]), ...options)
      // The typed path named a file. "/a/x.txt" is listed as folder "/a" with "x.txt" selected, so
      // a waiting confirm can answer with it.
      if (listing.file) nameField.value = entries.value = listing.file
      if (isConfirmed) confirm()
    }
    go(folder)
    // Opening the box has put the focus on its main button; it belongs where the choice begins.
    const first = name === undefined ? entries : nameField
    first.focus()
  }

  const openMenu = (id: number, { x, y }: { x: number; y: number }, entries: MenuEntry[], isList = false) => {
    const finish = async (entry?: MenuEntry) => {
      takeAway(id)
      // The clipboard is sent before the answer, so that it goes ahead of the command that pastes
      // it. If reading is refused, an empty one is sent.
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
          // Whatever follows this menu was opened from it, directly or further down, and closes
          // when the pointer enters another row.
          while (menu.nextSibling) menu.nextSibling.remove()
          const { right, top } = row.getBoundingClientRect()
          if (entry.items && entry.enabled) menu.after(build(entry.items, right - 4, top - 4))
        }
        row.onclick = () => entry.enabled && !entry.items && finish(entry)
        return row
      })
      const menu = create('div', { className: 'menu', role: 'menu' }, ...rows)
      // The menu has no size until it is in the document, so it is placed in the next frame. In a
      // window 1000 wide, a menu of 200 asked for at 900 goes to 796; one that is too large begins
      // at 4.
      requestAnimationFrame(() => {
        menu.style.left = `${Math.max(4, Math.min(left, innerWidth - menu.offsetWidth - 4))}px`
        menu.style.top = `${Math.max(4, Math.min(top, innerHeight - menu.offsetHeight - 4))}px`
      })
      return menu
    }
    const cover = create('div', { className: 'menus' }, build(entries, x, y))
    cover.addEventListener('mousedown', ({ target }) => target === cover && finish())
    cover.onkeydown = event => {
      // Keys act on the submenu opened last. Separators and disabled entries are not among the
      // rows.
      const rows = [
        ...cover.lastElementChild!.querySelectorAll<HTMLElement>('[role=menuitem]:not([aria-disabled])'),
      ]
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
      const current = rows.indexOf(document.activeElement as HTMLElement)
      if (step) rows.at((current + step) % rows.length)?.focus()
      else if (event.key === 'Enter' || event.key === ' ') rows[current]?.click()
      else if (event.key === 'Escape') finish()
      // This holds for all keys, so Tab can't carry the focus out of the menu.
      event.preventDefault()
    }
    cover.tabIndex = -1
    put(id, cover)
    // A list begins with what is chosen.
    const current = isList ? entries.findIndex(entry => entry.checked) : -1
    // Separators have an element of their own, so the index of an entry is also that of its row.
    if (current >= 0) (cover.firstElementChild!.children[current] as HTMLElement).focus()
  }

  /** The browser that somebody looks at opens its own calendar for such a field. */
  const openField = (id: number, { x, y }: { x: number; y: number }, question: FieldQuestion) => {
    const { label, ...attributes } = question
    const finish = (value?: string) => {
      takeAway(id)
      answer(id, value)
    }
    // Who types changes it with every figure.
    let isTyping = false
    const field = create('input', {
      ...attributes,
      ariaLabel: label,
      onkeydown: () => {
        isTyping = true
      },
      onmousedown: () => {
        isTyping = false
      },
      // A value picked with the mouse is the answer at once; a typed one waits for Enter or OK.
      onchange: () => isTyping || finish(field.value),
    })
    const done = create('button', { className: 'main', onclick: () => finish(field.value) }, 'OK')
    const box = create('div', { className: 'menu field' }, field, done)
    const cover = create('div', { className: 'menus' }, box)
    cover.addEventListener('mousedown', ({ target }) => target === cover && finish())
    cover.onkeydown = ({ key, target }) => {
      if (key === 'Escape') finish()
      // Only for the field: Enter on the button clicks it already, and a second answer would
      // follow.
      if (key === 'Enter' && target === field) finish(field.value)
    }
    put(id, cover)
    // The size can be measured only after put has attached the box.
    box.style.left = `${Math.max(4, Math.min(x, innerWidth - box.offsetWidth - 4))}px`
    box.style.top = `${Math.max(4, Math.min(y, innerHeight - box.offsetHeight - 4))}px`
    field.focus()
    try {
      field.showPicker()
    } catch {
      // The click that asked for it is too long ago; another one opens it.
    }
  }

  const inBase64 = async (content: Blob): Promise<string> => {
    const reader = new FileReader()
    reader.readAsDataURL(content)
    await new Promise((resolve, reject) => Object.assign(reader, { onload: resolve, onerror: reject }))
    // Only what follows the comma is kept: "data:text/plain;base64,aGk=" becomes "aGk=". Without a
    // comma nothing remains.
    return String(reader.result).replace(/^[^,]*,?/, '')
  }
  /** The desktop's clipboard, as far as the application can read it. */
  const sendClipboard = async (source: DataTransfer | ClipboardItem[]) => {
    const found: [string, Blob][] = []
    // The data of a paste event can be read only while the event is handled, so all of it is
    // collected here before the first await.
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
    for (const [type, content] of found) parts[type] = await inBase64(content)
    send({ type: 'clipboard', parts })
  }

  /** Browsers take the usual formats, and only while the user is here. */
  const fillClipboard = async (parts: Record<string, string>) => {
    const blobs: [string, Blob][] = []
    for (const type of ['text/plain', 'text/html', 'image/png']) {
      if (parts[type] === undefined) continue
      // atob gives one character for each byte, so the character codes are the bytes.
      const bytes = Uint8Array.from(atob(parts[type]), character => character.charCodeAt(0))
      blobs.push([type, new Blob([bytes], { type })])
    }
    if (blobs.length === 0) return
    // One item holds all formats of the same content, and the program that pastes takes the one it
    // prefers. A refusal by the browser is ignored.
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]).catch(() => {})
  }

  const hear = (told: Told, pointer: { x: number; y: number }) => {
    if (told.type === 'folder') return list(told.listing)
    // This has to come before the check below, which would take the number of an open cover for a
    // repetition and drop the withdrawal.
    if (told.type === 'withdrawn') return takeAway(told.id)
    // What still waits for its answer is told again after the connection was cut.
    if ('id' in told && covers.has(told.id)) return
    if (told.type === 'question') ask(told.id, told.question)
    if (told.type === 'files') askFiles(told.id, told.question)
    if (told.type === 'field') openField(told.id, told.place ?? pointer, told.question)
    if (told.type === 'menu') openMenu(told.id, told.place ?? pointer, told.entries, told.isList)
  }
  return { fillClipboard, hear, sendClipboard }
}
