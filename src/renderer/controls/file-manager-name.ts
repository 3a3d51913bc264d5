/** What the system calls the program that shows its files, short enough for one line of a menu. */
export const FILE_MANAGER_NAME = navigator.platform.startsWith('Win') ? 'Explorer' : 'Finder'
