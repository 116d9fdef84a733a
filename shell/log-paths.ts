/** Where the logs lie below the shell's logs directory. Both processes work it out alike. */
export function logPathsIn(directory: string, platform: string) {
  const file = (name: string) => [directory, 'log', name].join(platform === 'win32' ? '\\' : '/');
  return {
    engine: file('orvana_sdk.log'),
    archive: file('orvana_sdk.log.zip'),
    videoSource: file('video_source_orvana_sdk.log'),
    videoSourceAddon: file('video_source_addon_orvana_sdk.log'),
  };
}

export type LogPaths = ReturnType<typeof logPathsIn>;
