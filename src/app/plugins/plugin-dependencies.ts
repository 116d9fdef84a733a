import { ApplianceNames, createPlugins, DeviceType, TavlaWebSdk, ViewMode } from '../../whiteboard';

/** What extension apps may use of ours, by the package names that they know. */
export const pluginDependencies = new Map<string, unknown>([
  ['tavla-web-sdk', { TavlaWebSdk, DeviceType, createPlugins, ViewMode, ApplianceNames }],
]);
