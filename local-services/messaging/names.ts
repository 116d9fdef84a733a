const MAX_LENGTH = 1024;

/** Whether something may be kept under this name of a user or a channel, who need not exist. */
export const isName = (name: string): boolean => name.length <= MAX_LENGTH && /^[!-~]+$/.test(name);
