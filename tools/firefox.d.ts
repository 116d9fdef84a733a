/**
 * Undefined means that neither the setting nor PATH gave a Firefox.
 */
export declare function firefoxPath(): string | undefined;
