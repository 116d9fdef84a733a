/** The class list of a widget: its own names, then the caller's; what doesn't apply is left out. */
export const classNames = (...names: (string | false | null | undefined)[]): string =>
  names.filter(Boolean).join(' ');
