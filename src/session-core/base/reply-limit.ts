/** Ms. Whoever waits for an answer wants to hear by then that there is none. */
export const REPLY_LIMIT_MS = 10_000;

/** How a failure says that the limit has passed. */
export const REPLY_TIMEOUT = { name: 'OrvanaFetch request timeout' };
