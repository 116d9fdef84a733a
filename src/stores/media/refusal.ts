import { GenericErrorWrapper } from '../../session-core';

/** The user's own answer to the browser's question, unlike a camera that is missing or in use elsewhere. */
export const isRefusal = (error: unknown): boolean => GenericErrorWrapper(error).code === 'PERMISSION_DENIED';
