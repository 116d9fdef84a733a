/** Takes the first element equal to `item` out of the list itself. */
export function removeItem<T>(list: T[], item: T): void {
  const at = list.indexOf(item);
  if (at >= 0) list.splice(at, 1);
}

/** A new list without repeats; first occurrences keep their order. */
export const uniqueItems = <T>(list: readonly T[]): T[] => [...new Set(list)];
