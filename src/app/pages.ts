import { EduRoomTypeEnum } from '../session-core/enums';

/** The pages of the application by their keys. */
export const PageName = {
  OneToOne: '1v1',
  MidClass: 'small',
  BigClass: 'big',
  PretestPage: 'pretest',
  LaunchPage: 'launch',
  TestHomePage: 'test_home',
  TestRecordPage: 'test_record',
  Setting: 'setting',
} as const;
export type PageName = (typeof PageName)[keyof typeof PageName];

/** The settings are a dialog, without a path. */
export type RoutedPage = Exclude<PageName, typeof PageName.Setting>;

/** The paths that a launch hands to the stores. */
export const PagePath = {
  OneToOnePath: '/classroom/1v1',
  MidClassPath: '/classroom/mid',
  BigClassPath: '/classroom/big',
  PretestPagePath: '/pretest',
} as const;

/** Where each page is found. */
export const pathByPage: Record<RoutedPage, string> = {
  '1v1': PagePath.OneToOnePath,
  small: PagePath.MidClassPath,
  big: PagePath.BigClassPath,
  pretest: PagePath.PretestPagePath,
  launch: '/launch',
  test_home: '/',
  test_record: '/record',
};

const roomPaths = new Map<number, string>([
  [EduRoomTypeEnum.Room1v1Class, PagePath.OneToOnePath],
  [EduRoomTypeEnum.RoomSmallClass, PagePath.MidClassPath],
  [EduRoomTypeEnum.RoomBigClass, PagePath.BigClassPath],
]);

export const roomPathByType = (roomType: number): string => roomPaths.get(roomType) ?? PagePath.OneToOnePath;
