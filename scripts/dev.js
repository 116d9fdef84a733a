import { checkOptions, isOptionOfServices } from './options.js';
import { checkNode, installPackages, ROOT } from './prepare.js';

// The same class with live reload: page and services come from their sources. An edit to the services needs a restart.
checkNode();
checkOptions('npm run dev', isOptionOfServices);
await installPackages();
process.chdir(ROOT);
const { createServer } = await import('vite');
const vite = await createServer({ server: { middlewareMode: true }, appType: 'spa' });
const { run } = await vite.ssrLoadModule('/local-services/cli.ts');
await run(process.env, process.argv.slice(2), vite.middlewares);
