import { localServices } from '../../src/wire/settings';

export interface ShellSettings {
  startAddress: string;
  /** Without one no crash is reported. */
  crashReportAddress?: string;
  companyName: string;
  website: string;
}

export function readShellSettings(env: Record<string, string | undefined>): ShellSettings {
  const startAddress = env.DESKTOP_START_URL ?? '';
  // A file has no origin by which its pages could be told from others.
  if (!/^https?:\/\//.test(startAddress) || !URL.canParse(startAddress))
    throw new Error(`DESKTOP_START_URL must be an http or https address, not "${startAddress}"`);
  return {
    startAddress,
    crashReportAddress: env.DESKTOP_CRASH_URL || undefined,
    companyName: env.DESKTOP_COMPANY || 'Orvana',
    website: env.DESKTOP_WEBSITE || localServices().website!,
  };
}
