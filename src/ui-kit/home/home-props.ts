export type Scenario = '1v1' | 'mid-class' | 'big-class';
export type HomeRole = 'teacher' | 'student' | 'assistant' | 'incognito';
export type HomeLanguage = 'zh' | 'en';
export type HomeRegion = 'NA' | 'AP' | 'CN' | 'EU';

/** Names of rooms and people go into ids, where other characters are refused. */
export const HOME_NAME = /^[a-zA-Z0-9]{1,20}$/;

export interface HomeProps {
  roomId?: string;
  userId?: string;
  roomName?: string;
  userName?: string;
  scenario?: Scenario;
  role?: HomeRole;
  /** Minutes. */
  duration?: number;
  language?: HomeLanguage;
  region?: HomeRegion;
  /** Shows the ids, and language and region in the form too. */
  debug?: boolean;
  version?: string;
  SDKVersion?: string;
  publishDate?: string;
  onChangeRoomId?: (roomId: string) => unknown;
  onChangeUserId?: (userId: string) => unknown;
  onChangeRoomName?: (roomName: string) => unknown;
  onChangeUserName?: (userName: string) => unknown;
  onChangeScenario?: (scenario: Scenario) => unknown;
  onChangeRole?: (role: HomeRole) => unknown;
  onChangeLanguage?: (language: HomeLanguage) => unknown;
  onChangeRegion?: (region: HomeRegion) => unknown;
  onChangeDuration?: (duration: number) => unknown;
  onChangeDebug?: (debug: boolean) => unknown;
  onClick?: () => unknown;
}
