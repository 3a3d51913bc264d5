/** What the system calls the program that shows its files. */
export const FILE_MANAGER_NAME = navigator.platform.startsWith('Win') ? 'File Explorer' : 'Finder'
