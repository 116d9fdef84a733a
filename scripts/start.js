import { buildAll, checkNode, installPackages, ROOT } from './prepare.js';

// One process for page and services; see docs/local-services.md for its settings.
checkNode();
await installPackages();
await buildAll();
process.chdir(ROOT);
const { run } = await import('../dist/services/cli.js');
await run();
