import type { OrvanaEduEvent } from '../../services/enums';
import type { EduRoleTypeEnum } from '../../session-core';
import type { AppPlugin, Language, MediaOptions } from '../../stores';
import type { CoursewareRecord } from '../../wire/resources';

/** What a host page says when it starts a classroom. */
export interface LaunchOption {
  userUuid: string;
  userName: string;
  roomUuid: string;
  roomName: string;
  roleType: EduRoleTypeEnum;
  /** 0 one-to-one, 2 big class, 4 small class. */
  roomType: number;
  /** Shows the device test before the room. */
  pretest: boolean;
  language: Language;
  listener: (event: OrvanaEduEvent) => void;
  courseWareList: CoursewareRecord[];
  personalCourseWareList?: CoursewareRecord[];
  rtmToken: string;
  /** Ms since the epoch. */
  startTime?: number;
  /** In seconds. */
  duration?: number;
  /** "CN", "AP", "EU" or "NA". */
  region?: string;
  /** Page that a recording opens. */
  recordUrl?: string;
  extApps?: AppPlugin[];
  mediaOptions?: MediaOptions;
}

/** Tells the host page which of its values can't be used. */
export class LaunchParameterError extends Error {
  override name = 'LaunchParameterError';
}

/** Numbers and booleans count as empty: where a text or a record is wanted, they are none. */
export function isEmpty(value: unknown): boolean {
  if (typeof value === 'string') return value === '';
  return typeof value !== 'object' || value === null || Object.keys(value).length === 0;
}

/** What services take as the id of a user or a room. */
const UUID = /^[A-Za-z0-9!#$%&()+,\-./:;<=>?@[\]^_{|}~]+$/;

type Rule = [
  isBroken: (option: LaunchOption) => boolean,
  message: string | ((option: LaunchOption) => string),
];
type Field = keyof LaunchOption;

const notOfType = (field: Field, type: string, message: string): Rule => [
  (option) => typeof option[field] !== type,
  message,
];
const shouldBe = (field: Field, type: string): Rule =>
  notOfType(field, type, `${field} parameter is invalid should be ${type}`);
const notOneOf = (
  field: 'language' | 'roleType' | 'roomType',
  values: readonly unknown[],
  ending: string,
): Rule => [(option) => !values.includes(option[field]), (option) => `${option[field]}${ending}`];
const cannotBeEmpty = (field: Field): Rule => [
  (option) => isEmpty(option[field]),
  `${field} parameter cannot be empty`,
];
const mustBeList = (field: Field): Rule => [
  (option) => !Array.isArray(option[field]),
  `${field} parameter should be valid array`,
];
const mustBeUuid = (field: 'userUuid' | 'roomUuid'): Rule => [
  (option) => !UUID.test(option[field]),
  `${field} parameter is invalid`,
];

const isRecord = (value: unknown) => typeof value === 'object' && value !== null;
const mustHoldRecords = (field: 'courseWareList' | 'personalCourseWareList' | 'extApps'): Rule => [
  ({ [field]: list }) => Boolean(list) && !(Array.isArray(list) && list.every(isRecord)),
  `${field} parameter should be a list of records`,
];

/** In this order: the first broken rule is the one that the host page hears of. */
const RULES: Rule[] = [
  [isEmpty, 'option parameter cannot is invalid'],
  shouldBe('pretest', 'boolean'),
  shouldBe('roleType', 'number'),
  shouldBe('roomType', 'number'),
  shouldBe('roomName', 'string'),
  shouldBe('roomUuid', 'string'),
  shouldBe('userName', 'string'),
  shouldBe('userUuid', 'string'),
  notOfType('language', 'string', 'language parameter should be string'),
  notOneOf('language', ['zh', 'en'], ' language is not supported'),
  [({ listener }) => !listener, 'listener parameter is invalid cannot be empty'],
  notOfType('listener', 'function', 'listener parameter should be a function'),
  notOneOf('roleType', [0, 1, 2, 3], ', roleType parameter is invalid'),
  notOneOf('roomType', [0, 2, 4], ', roomType parameter is invalid'),
  cannotBeEmpty('roomName'),
  cannotBeEmpty('roomUuid'),
  cannotBeEmpty('userName'),
  cannotBeEmpty('userUuid'),
  mustBeList('courseWareList'),
  [
    ({ personalCourseWareList: list }) => Boolean(list) && !Array.isArray(list),
    'personalCourseWareList parameter should be valid array',
  ],
  mustBeUuid('userUuid'),
  mustBeUuid('roomUuid'),
  cannotBeEmpty('rtmToken'),
  // It may be the text of a number, as from an address.
  [({ startTime }) => Number.isNaN(Number(String(startTime ?? 0))), 'startTime parameter should be a number'],
  mustHoldRecords('courseWareList'),
  mustHoldRecords('personalCourseWareList'),
  mustHoldRecords('extApps'),
];

/** Throws for the first value that can't be used. */
export function validateLaunchOption(element: unknown, option: LaunchOption): void {
  if (!element) throw new LaunchParameterError('dom parameter cannot be empty');
  // Not `instanceof`: the element may be of another frame.
  if ((element as Partial<Node>).nodeType !== Node.ELEMENT_NODE)
    throw new LaunchParameterError(
      'dom parameter should be an element, as document.querySelector returns it',
    );
  const broken = RULES.find(([isBroken]) => isBroken(option));
  if (!broken) return;
  const [, message] = broken;
  throw new LaunchParameterError(typeof message === 'string' ? message : message(option));
}
