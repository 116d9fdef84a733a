/**
 * Runs sandboxed and apart from the page, and hands it nothing of Electron but a line for text. The bridge
 * script itself runs in the page's world, for its engine draws into the page's elements.
 */
import { contextBridge, ipcRenderer, webFrame } from 'electron';
import type { ShellPort } from '../messages';
import { Channel } from './channels';

const bridgeScript = ipcRenderer.sendSync(Channel.bridge) as string | null;

if (bridgeScript) {
  const port: ShellPort = {
    platform: process.platform,
    post: (text) => ipcRenderer.send(Channel.message, text),
    listen: (listener) => void ipcRenderer.on(Channel.message, (_event, text: string) => listener(text)),
  };
  const func = (given: ShellPort) => void (globalThis.shellPort = given);
  contextBridge.executeInMainWorld({ func, args: [port] });
  void webFrame.executeJavaScript(bridgeScript);
}
