import { ErrorCode, errorText, OrvanaRTCError, type VideoEncoderConfiguration } from '../../foundation';
import { mediaDevices } from './media-devices';

export type DesktopSourceType = 'screen' | 'window' | 'application';

/** A screen or window that the desktop shell can capture. */
export interface DesktopSource {
  id: string;
  name: string;
}

type SourcesCallback = (failure: unknown, sources: DesktopSource[]) => void;
interface ShellModule {
  desktopCapturer: {
    getSources(
      options: { types: string[] },
      callback?: SourcesCallback,
    ): Promise<DesktopSource[]> | undefined;
  };
}

const SHELL_MODULE = 'electron';
let shell: ShellModule | undefined;

/** The shell gives its pages a module loader; anywhere else there is none. */
function shellModule(): ShellModule {
  const { require: load } = globalThis as { require?: (name: string) => ShellModule };
  try {
    shell ??= load?.(SHELL_MODULE);
  } catch {
    // A page's own loader that doesn't know the module.
  }
  if (!shell) throw new OrvanaRTCError(ErrorCode.DESKTOP_IS_NULL);
  return shell;
}

function kindsOf(type?: DesktopSourceType): string[] {
  if (type === 'screen') return ['screen'];
  return type === 'window' || type === 'application' ? ['window'] : ['window', 'screen'];
}

/** Old shells answer through a callback and return nothing, or throw for want of one. */
function listSources({ desktopCapturer }: ShellModule, types: string[]): Promise<DesktopSource[]> {
  try {
    const answer = desktopCapturer.getSources({ types });
    if (answer) return answer;
  } catch {
    // Below.
  }
  return new Promise((resolve, reject) => {
    const answer = (failure: unknown, sources: DesktopSource[]) =>
      failure ? reject(failure) : resolve(sources);
    void desktopCapturer.getSources({ types }, answer);
  });
}

export async function getDesktopScreenSources(type?: DesktopSourceType): Promise<DesktopSource[]> {
  const module = shellModule();
  try {
    return await listSources(module, kindsOf(type));
  } catch (failure) {
    throw new OrvanaRTCError(ErrorCode.DESKTOP_CAPTURER_GET_SOURCES_ERROR, errorText(failure));
  }
}

const MAX_WIDTH = 1920;
const MAX_HEIGHT = 1080;

function upperLimit(value: ConstrainULong | undefined, fallback: number): number {
  if (typeof value === 'number') return value;
  return value?.max ?? value?.exact ?? value?.ideal ?? value?.min ?? fallback;
}

function rateLimits(rate: ConstrainDouble | undefined) {
  if (typeof rate === 'number') return { maxFrameRate: rate };
  return {
    ...(rate?.max !== undefined && { maxFrameRate: rate.max }),
    ...(rate?.min !== undefined && { minFrameRate: rate.min }),
  };
}

/** Captures a source of the shell. The browser engine knows these sources by its old, mandatory constraints only. */
export async function getDesktopScreenStream(
  sourceId: string,
  { width, height, frameRate }: VideoEncoderConfiguration,
): Promise<MediaStream> {
  const mandatory = {
    chromeMediaSource: 'desktop',
    chromeMediaSourceId: sourceId,
    maxHeight: upperLimit(height, MAX_HEIGHT),
    maxWidth: upperLimit(width, MAX_WIDTH),
    ...rateLimits(frameRate),
  };
  return mediaDevices().getUserMedia({ audio: false, video: { mandatory } as MediaTrackConstraints });
}
