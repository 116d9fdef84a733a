/** A scene's path, segment by segment: "/a/b" is ["a", "b"]. */
export type ScenePath = readonly string[];

/** The model keeps the path of a page as a list of names; everybody else says "/chapter/page". */
export const textOfPath = (path: ScenePath): string => `/${path.join('/')}`;

export const pathOfText = (text: string): string[] => text.split('/').filter(Boolean);
