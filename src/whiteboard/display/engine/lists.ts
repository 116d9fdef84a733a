/** Lists that hold each item once. */

export function arrayPut<T>(list: T[], item: T): void {
  if (!list.includes(item)) list.push(item);
}

export function arrayRemove<T>(list: T[], item: T): void {
  const index = list.indexOf(item);
  if (index >= 0) list.splice(index, 1);
}
