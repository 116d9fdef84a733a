import type { LaunchOption } from '../../../../public/edu_sdk';
import { redact } from '../../../base/redact';
import { Role } from '../../../wire/rest';
import { parseQueryParams } from '../../query-params';

/** What the address says is text, and unchecked: the launch refuses what it can't use. */
function optionOf({ roomType, pretest, ...rest }: Record<string, string>): LaunchOption {
  const { userUuid, userName, roomUuid, roomName, rtmToken, language, startTime, duration, recordUrl } = rest;
  const option = {
    userUuid,
    userName,
    roomUuid,
    roomName,
    rtmToken,
    language,
    startTime,
    duration,
    recordUrl,
    // Whatever the address says: a link that somebody is sent must not switch on his camera in a class.
    roleType: Role.observer,
    roomType: Number.parseInt(roomType ?? '', 10),
    // Any text asks for the device test, "false" too.
    pretest: Boolean(pretest),
    courseWareList: [],
    listener: (event: number) => console.log('evt', event),
  };
  return option as unknown as LaunchOption;
}

/** The page that the recorder opens: its whole launch option stands in its address. */
export async function launchFromAddress(element: HTMLElement): Promise<void> {
  const params = parseQueryParams();
  console.log('urlParams ', redact(params));
  OrvanaEduSDK.config({ appId: params.appId ?? '' });
  await OrvanaEduSDK.launch(element, optionOf(params));
  console.log('start launch');
}
