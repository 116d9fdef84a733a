import type { ScenePath } from '../../../contract';

/** The model keeps the path of a page as a list of names; everybody else says "/chapter/page". */
export const textOfPath = (path: ScenePath): string => `/${path.join('/')}`;

export const pathOfText = (text: string): string[] => text.split('/').filter(Boolean);
