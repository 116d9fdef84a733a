import { checkOptions, isOptionOfServices } from './options.js';
import { buildAll, checkNode, installPackages, ROOT } from './prepare.js';

// One process for page and services; see docs/local-services.md for its settings.
checkNode();
checkOptions('npm start', isOptionOfServices);
await installPackages();
await buildAll();
process.chdir(ROOT);
const { run } = await import('../dist/services/cli.js');
await run();
