import { buildAll, checkNode, installPackages } from './prepare.js';

// The classroom in a window of its own; see docs/desktop.md for its settings.
checkNode();
await installPackages();
await buildAll();
await import('./open-window.js');
