import { PagePath, roomPathByType } from '../../app/pages';
import { globalConfigs } from '../../services/global-configs';
import type { AppConfig, AppStoreParams, OssConfig } from '../../stores';
import type { ClientConfiguration } from '../../wire/rest';
import type { LaunchOption } from './launch-option';

function storageOf({ oss }: ClientConfiguration['pennet']): OssConfig {
  const { region, bucket, folder, accessKey, secretKey, endpoint } = oss;
  return { region, bucketName: bucket, folder, accessKey, secretKey, endpoint };
}

function configOf(appId: string, option: LaunchOption, { pennet }: ClientConfiguration): AppConfig {
  const { region, courseWareList, personalCourseWareList, recordUrl, extApps, mediaOptions } = option;
  return {
    ...globalConfigs.sdkArea,
    orvanaAppId: appId,
    orvanaPennetAppId: pennet.appId,
    enableLog: true,
    sdkDomain: globalConfigs.sdkDomain,
    region,
    courseWareList,
    personalCourseWareList,
    oss: storageOf(pennet),
    rtmUid: option.userUuid,
    rtmToken: option.rtmToken,
    recordUrl,
    extApps,
    mediaOptions,
  };
}

/** What the stores of a classroom are built from. */
export function storeParams(
  appId: string,
  option: LaunchOption,
  configuration: ClientConfiguration,
): AppStoreParams {
  const { language, startTime, duration, pretest, roomType } = option;
  const { roomUuid, userUuid, roomName, userName, roleType } = option;
  const roomPath = roomPathByType(roomType);
  return {
    config: configOf(appId, option, configuration),
    language,
    startTime,
    duration,
    roomInfoParams: { roomUuid, userUuid, roomName, userName, userRole: roleType, roomType },
    resetRoomInfo: false,
    roomPath,
    mainPath: pretest ? PagePath.PretestPagePath : roomPath,
    pretest,
  };
}
