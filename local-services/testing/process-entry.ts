import { once } from 'node:events';
import { run } from '../cli';

/** However a test ends, its end of the pipe closes, and the services with it. */
const testEnded = once(process.stdin.resume(), 'close');

// Run from the sources, nothing more can be imported once this module has come to its end.
if (await run(process.env, process.argv.slice(1))) await testEnded;
process.exit();
