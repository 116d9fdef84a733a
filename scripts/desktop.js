import { checkOptions } from './options.js';
import { buildAll, checkNode, installPackages } from './prepare.js';

// The classroom in a window of its own; see docs/desktop.md for its settings.
checkNode();
// The window's program has hundreds of switches, and says nothing of one that it doesn't know.
checkOptions('npm run desktop', (option) => /^--(?!(port|test|help)(=|$))/.test(option));
const switches = process.argv.slice(2);
if (switches.length) console.log(`For the window's program, not for the services: ${switches.join(' ')}`);
await installPackages();
await buildAll();
await import('./open-window.js');
