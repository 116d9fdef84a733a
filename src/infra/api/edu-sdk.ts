import { BizLogger } from '../../services/biz-logger';
import { eduSDKApi } from '../../services/edu-sdk-api';
import { globalConfigs } from '../../services/global-configs';
import { runtimePlatform } from '../../services/runtime';
import { Unanswered } from '../../session-core/base/http';
import { GenericError, GenericErrorWrapper } from '../../session-core/errors';
import type { CoursewareRecord } from '../../wire/resources';
import { type AppController, type ClassroomHandle, controllerRegistry } from './controller';
import { isEmpty, type LaunchOption, LaunchParameterError, validateLaunchOption } from './launch-option';
import { storeParams } from './store-params';

export interface EduSDKConfig {
  /** 32 characters. */
  appId: string;
  /** "CN", "AP", "EU" or "NA". */
  region?: string | null;
  [field: string]: unknown;
}

const APP_ID_LENGTH = 32;

function checkConfig(config: EduSDKConfig): void {
  if (isEmpty(config)) throw new LaunchParameterError('config parameter cannot be empty');
  if (isEmpty(config.appId)) throw new LaunchParameterError('appId parameter cannot be empty');
  if (config.appId.length !== APP_ID_LENGTH) throw new LaunchParameterError('appId parameter is invalid');
}

/** Private endpoints, for installations of their own. */
function applyParameters(json: string): void {
  const { 'edu.apiUrl': domain, reportUrl, reportQos } = JSON.parse(json) as Record<string, string>;
  if (domain) globalConfigs.setSDKDomain(domain);
  const hasReports = reportUrl && reportQos;
  globalConfigs.setReportConfig(hasReports ? { sdkDomain: reportUrl, qos: Number(reportQos) } : undefined);
}

/** "Failed to fetch", as the browser has it, helps nobody to find what is missing. */
function nameServices(cause: unknown): never {
  if (!(cause instanceof Unanswered)) throw cause;
  throw new GenericError({
    message: `the classroom's services don't answer at ${globalConfigs.sdkDomain}`,
    cause,
  });
}

/** The two together in one expression would make the build put a file in their place. */
const ownAddress = import.meta.url;

function nameScripts(cause: unknown): never {
  const folder = new URL('.', ownAddress).href;
  throw new GenericError({ message: `the classroom's scripts can't be loaded from ${folder}`, cause });
}

/** The launch interface: how a page gets a classroom. One for each page, under this name on its global object. */
export class OrvanaEduSDK {
  static readonly version = '1.1.0';
  static courseWares: CoursewareRecord[] = [];
  static appNode: unknown = null;
  private static _config: EduSDKConfig = { appId: '' };

  /** Call it before `launch`. Throws when the application id can't be one. */
  static config(config: EduSDKConfig): void {
    checkConfig(config);
    Object.assign(this._config, config);
    globalConfigs.setRegion(config.region ?? 'GLOBAL');
    BizLogger.info('# set config ', this._config, ' params ', config);
    eduSDKApi.updateConfig({ sdkDomain: globalConfigs.sdkDomain, appId: this._config.appId });
  }

  /** `json` names private endpoints. Call it before `config`. */
  static setParameters(json: string): void {
    try {
      applyParameters(json);
      BizLogger.info('setParameters ', json);
    } catch {
      BizLogger.error('parse private params failed ', json);
    }
  }

  static readonly validateLaunchOption = validateLaunchOption;

  /** Kept for host pages that call them; a launch takes its courseware from its option. */
  static configCourseWares(list: CoursewareRecord[]): void {
    this.courseWares = list;
  }

  static setAppNode(node: unknown): void {
    this.appNode = node;
  }

  /** Puts a classroom into the element. Resolves once it is drawn; every failure rejects with a `GenericError`. */
  static async launch(element: HTMLElement, option: LaunchOption): Promise<ClassroomHandle> {
    BizLogger.info('launch ', element, ' option ', option);
    const controller = controllerRegistry.controllerForLaunch();
    if (controller.hasCalled) throw new GenericError('already launched');
    const release = controller.acquireLock();
    try {
      await this.open(controller, element, option);
      return controller.getClassRoom();
    } catch (error) {
      throw GenericErrorWrapper(error);
    } finally {
      release();
    }
  }

  private static async open(
    controller: AppController,
    element: HTMLElement,
    option: LaunchOption,
  ): Promise<void> {
    validateLaunchOption(element, option);
    if (!this._config.appId) throw new LaunchParameterError('config should be called before launch');
    eduSDKApi.updateRtmInfo({ rtmUid: option.userUuid, rtmToken: option.rtmToken });
    // The classroom's code comes now, not with the page: the host page may never need it.
    const [configuration, classroom] = await Promise.all([
      eduSDKApi.getConfig().catch(nameServices),
      import('../../app/classroom').catch(nameScripts),
    ]);
    if (runtimePlatform === 'desktop') await classroom.prepareDesktop();
    const params = storeParams(this._config.appId, option, configuration);
    BizLogger.info('mainPath ', params.roomPath);
    BizLogger.info('main Path', params.mainPath, ' room Path', params.roomPath);
    controller.create(classroom.classroomTree(params, element, controller), element, option.listener);
  }
}
