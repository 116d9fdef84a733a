/** The board has no language of its own: it speaks that of the page around it. */
export const speaksChinese = (element: Element | null): boolean =>
  element?.closest('[lang]')?.getAttribute('lang')?.startsWith('zh') ?? false;
