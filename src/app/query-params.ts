/** A query may stand before or behind the fragment, and the fragment behind it isn't part of it. */
const query = () => {
  const address = location.href;
  const text = address.slice(address.lastIndexOf('?') + 1);
  return new URLSearchParams(text.replace(/#.*$/, ''));
};

/** The first value of each parameter of the page's address. */
export function parseQueryParams(): Record<string, string>;
export function parseQueryParams(name: string): string | null;
export function parseQueryParams(name?: string): Record<string, string> | string | null {
  const params = query();
  if (name !== undefined) return params.get(name);
  return Object.fromEntries([...params].reverse());
}
