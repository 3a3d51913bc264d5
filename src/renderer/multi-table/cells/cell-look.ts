/** The box in which a cell shows its text, the same whether it is read or edited. */
export const cellTextClass = 'block min-h-10 w-full min-w-0 px-2 py-2.5 text-start leading-5'
