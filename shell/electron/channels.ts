/** Between Electron's main process and its preload script. */
export const Channel = {
  /** Answered at once: the bridge script for a page that may have it, else nothing. */
  bridge: 'shell:bridge',
  message: 'shell:message',
};
