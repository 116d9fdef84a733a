import { vi } from 'vitest';

/**
 * What a test waits for may take its time on a busy machine. `vi.waitFor` and `vi.waitUntil` give up after
 * one second and have no setting, so this file, which runs before each test file, gives them the limit
 * that `expect.poll` has in vitest.config.ts.
 */
const timeout = 15_000;

type Options = Parameters<typeof vi.waitFor>[1];

const patient = (options: Options) => (typeof options === 'number' ? options : { timeout, ...options });
const { waitFor, waitUntil } = vi;

vi.waitFor = (callback, options) => waitFor(callback, patient(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options));
