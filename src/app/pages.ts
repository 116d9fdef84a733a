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

/** Where each page is found. */
export const PagePath: Record<RoutedPage, string> = {
  '1v1': '/classroom/1v1',
  small: '/classroom/mid',
  big: '/classroom/big',
  pretest: '/pretest',
  launch: '/launch',
  test_home: '/',
  test_record: '/record',
};

const roomPaths = new Map<number, string>([
  [EduRoomTypeEnum.Room1v1Class, PagePath['1v1']],
  [EduRoomTypeEnum.RoomSmallClass, PagePath.small],
  [EduRoomTypeEnum.RoomBigClass, PagePath.big],
]);

export const roomPathByType = (roomType: number): string => roomPaths.get(roomType) ?? PagePath['1v1'];
