import type { LoggerFace } from '../../contract/screen';
import type { RtcClient } from '../media';
import { EmuToPt, type UserFonts } from '../style';
import { fetchJSON, fetchText, withScheme } from './fetch';
import { loadSubsetFonts, type PackageFont } from './fonts';
import { PptDocument } from './ppt-document';
import { ResourcePreLoader, type PreloadProgress } from './preloader';

export interface LoadParams {
  /** Replaces the scheme of every address that is fetched. */
  scheme?: string;
  /** Unless false, text is drawn as the conversion service laid it out, where it did. */
  useServerWrap?: boolean;
  rtcClient?: RtcClient;
}

interface PackageInfo {
  /** Points. */
  width: number;
  height: number;
  totalPageSize: number;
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
  logger?: LoggerFace,
  { scheme, useServerWrap = true, rtcClient }: LoadParams = {},
): Promise<PptDocument> {
  logger?.info(`Start load ppt ${uuid} resource.`);
  const url = withScheme(packageUrl.replace(/\/$/, ''), scheme);
  const preloader = new ResourcePreLoader(scheme);
  const [info, mainXMLContent, tableStylesXMLContent] = await Promise.all([
    fetchJSON<PackageInfo>(`${url}/info.json`, logger),
    fetchText(`${url}/pptxml/ppt.xml`, logger),
    fetchText(`${url}/table/tableStyles.xml`, logger).catch((error: unknown) => {
      logger?.warn(error);
      return undefined;
    }),
    preloader.loadSildraPSD(preload, logger),
  ]);
  logger?.info(`load ppt ${uuid} resource success`);
  if (useServerWrap) loadSubsetFonts(url, uuid, info.fonts);
  const slidesCount = info.totalPageSize;
  if (preload && preloadProgress) void preloader.preLoad(0, url, slidesCount, { logger, preloadProgress });
  const deck = {
    url,
    uuid,
    slidesCount,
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
  return new PptDocument(deck, info.wrap === true);
}
