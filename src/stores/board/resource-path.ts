/** The board's own pages stand in the root directory and go by the name of the first one. */
export const OWN_PAGES = '/init';

/** Key of the tab that a directory's pages belong to. */
export function getResourcePath(contextPath: string): string {
  return contextPath.split('/').find(Boolean) ?? OWN_PAGES;
}

export const isBoardKey = (key: string): boolean => ['init', OWN_PAGES, '/', ''].includes(key);
