import { copy, freeze } from '../plain';

export { copy as copyValue, copy as deepCopyObject, freeze as deepFreezeObject };

/** The original stays as it was, free to be changed. */
export const copyValueAndFreeze = <T>(value: T): T => freeze(copy(value));

export const valueWithDefault = <T>(value: T | null | undefined, fallback: T): T => value ?? fallback;
