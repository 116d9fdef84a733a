/** The board's own pages stand in the root directory and go by the name of the first one. */
export const OWN_PAGES = '/init';

/** Key of the tab that a directory's pages belong to. */
export function getResourcePath(contextPath: string): string {
  return contextPath.split('/').find(Boolean) ?? OWN_PAGES;
}

export const isBoardKey = (key: string): boolean => ['init', OWN_PAGES, '/', ''].includes(key);

const ESCAPED = 'file:';

/**
 * Pages of the board are called "init", "1", "2" and so on, a slash would begin another directory, and a record
 * takes no "__proto__".
 */
const isPlain = (text: string): boolean =>
  !/^$|^init$|^__proto__$|^\d+$|\//.test(text) && !text.startsWith(ESCAPED);

/** The directory for a file's pages, which is also the key of its tab. A host page may give its files any id. */
export const directoryOf = (text: string): string =>
  isPlain(text) ? text : `${ESCAPED}${encodeURIComponent(text)}`;

/** Whether a directory is called by this id or name; older rooms have unescaped ones. */
export const isDirectoryOf = (key: string, text: string): boolean =>
  directoryOf(text) === key || text === key;
