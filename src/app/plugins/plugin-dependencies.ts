import {
  ApplianceNames,
  audioPlugin2,
  createPlugins,
  DeviceType,
  TavlaWebSdk,
  videoPlugin2,
  ViewMode,
} from '../../whiteboard';

/** What extension apps may use of ours, by the package names that they know. */
export const pluginDependencies = new Map<string, unknown>([
  ['tavla-web-sdk', { TavlaWebSdk, DeviceType, createPlugins, ViewMode, ApplianceNames }],
  ['@pennet/tavla-video-plugin', { videoPlugin: videoPlugin2 }],
  ['@pennet/tavla-audio-plugin', { audioPlugin: audioPlugin2 }],
]);
