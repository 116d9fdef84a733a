/**
 * Types for a search for browser programs, where undefined means none was found.
 */
export declare function findProgram(names: string[]): string | undefined;
export declare function chromiumPath(): string | undefined;
export declare const FAKE_MEDIA: string[];
