export type PageId = string | number | null | undefined;

export interface Page {
  /** Unset on the last page. */
  nextId?: PageId;
}

/** Reads page after page. One that names no page after its own ends it, or the loop would never end. */
export async function readPages<P extends Page>(
  read: (nextId: PageId) => Promise<P>,
  first?: PageId,
): Promise<P[]> {
  const pages: P[] = [];
  const asked = new Set<PageId>();
  let next = first;
  do {
    asked.add(next);
    const page = await read(next);
    pages.push(page);
    next = page.nextId;
  } while (next && !asked.has(next));
  return pages;
}

/** Query text of the values that are set, in the order given. */
export const queryOf = (values: Record<string, PageId>): string =>
  Object.entries(values)
    .filter(([, value]) => value !== undefined && value !== null && value !== '')
    .map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`)
    .join('&');
