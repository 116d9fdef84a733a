/** What Electron's program starts with. */
import { app } from 'electron';
import { MainProcess } from '../main';
import { readBridgeScript } from '../main/built-files';
import { readShellSettings } from '../main/settings';
import { ElectronRuntime } from './runtime';

// Before any path is asked for: the folders of profile and logs are named after it.
app.setName('Classroom');

// Not awaited: Electron gets ready only when this module has ended.
new MainProcess(new ElectronRuntime(), readShellSettings(process.env), readBridgeScript())
  .start()
  .catch((error: Error) => {
    console.error(`The window can't be opened: ${error.message}`);
    app.exit(1);
  });
