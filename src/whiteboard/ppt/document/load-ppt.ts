import type { LogWriter } from '../../primitives';
import type { RtcClient } from '../media';
import { EmuToPt, type UserFonts } from '../style';
import { fetchJSON, fetchText, withScheme } from './fetch';
import { loadSubsetFonts, type PackageFont } from './fonts';
import { PptDocument } from './ppt-document';
import { ResourcePreLoader, type PreloadProgress } from './preloader';
import { fetchSlideFiles, type SlideFiles } from './slide-files';

export interface LoadParams {
  /** Replaces the scheme of every address that is fetched. */
  scheme?: string;
  /** Unless false, text is drawn as the conversion service laid it out, where it did. */
  useServerWrap?: boolean;
  rtcClient?: RtcClient;
  /** The slide that will be asked for first, from 0. Its files are fetched beside the deck's. */
  firstIndex?: number;
}

interface PackageInfo {
  /** Points. */
  width: number;
  height: number;
  totalPageSize: number;
  slideNumbers?: number[];
  fonts?: PackageFont[];
  wrap?: boolean;
}

/** With `preload` each slide fetches the next one's pictures ahead; with `preloadProgress` too, the whole deck's. */
export async function loadPPT(
  packageUrl: string,
  uuid: string,
  preload = false,
  preloadProgress?: PreloadProgress,
  userFonts?: UserFonts,
  logger?: LogWriter,
  { scheme, useServerWrap = true, rtcClient, firstIndex }: LoadParams = {},
): Promise<PptDocument> {
  logger?.info(`Start load ppt ${uuid} resource.`);
  const url = withScheme(packageUrl.replace(/\/$/, ''), scheme);
  const preloader = new ResourcePreLoader(scheme);
  const deckFiles = Promise.all([
    fetchJSON<PackageInfo>(`${url}/info.json`, logger),
    fetchText(`${url}/pptxml/ppt.xml`, logger),
    fetchText(`${url}/table/tableStyles.xml`, logger).catch((error: unknown) => {
      logger?.warn(error);
      return undefined;
    }),
    preloader.loadSildraPSD(preload, logger),
  ]);
  const ahead = new Map<number, Promise<SlideFiles>>();
  if (firstIndex !== undefined) {
    const files = fetchSlideFiles(url, firstIndex + 1, preloader, logger);
    // Whoever asks for the slide hears of a failure.
    files.catch(() => {});
    ahead.set(firstIndex + 1, files);
  }
  const [info, mainXMLContent, tableStylesXMLContent] = await deckFiles;
  logger?.info(`load ppt ${uuid} resource success`);
  if (useServerWrap) loadSubsetFonts(url, uuid, info.fonts);
  const slidesCount = info.totalPageSize;
  if (preload && preloadProgress) void preloader.preLoad(0, url, slidesCount, { logger, preloadProgress });
  const deck = {
    url,
    uuid,
    slidesCount,
    slideNumbers: info.slideNumbers,
    userFonts,
    preload,
    logger,
    rtcClient,
    useServerWrap,
    width: info.width * EmuToPt,
    height: info.height * EmuToPt,
    resourceScheme: scheme,
    mainXMLContent,
    tableStylesXMLContent,
  };
  return new PptDocument(deck, info.wrap === true, ahead);
}
