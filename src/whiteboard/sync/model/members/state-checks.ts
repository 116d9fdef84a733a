import { ApplianceNames } from '../appliances/appliance-names';
import type { MemberStateRecord } from './member-state';
import { ViewMode, type ViewStateRecord } from './view-state';

/** A member's state is read by everybody's model and screen: what can't be one is refused. */

type Check = (value: unknown) => boolean;

/** A host may keep a few fields of its own there. */
const MAX_FIELDS = 32;
/** Far beyond every screen, in scene units. */
const MAX_SIZE = 10_000;
const MAX_PLACE = 1e12;

const within =
  (min: number, max: number): Check =>
  (value) =>
    typeof value === 'number' && value >= min && value <= max;
const oneOf =
  (names: object): Check =>
  (value) =>
    Object.values(names).includes(value);
const isRecord: Check = (value) => typeof value === 'object' && value !== null && !Array.isArray(value);
/** Each stroke keeps a copy. */
const isShort: Check = (value) => JSON.stringify(value).length <= 200;

const MEMBER_STATE: Record<keyof MemberStateRecord, Check> = {
  currentApplianceName: oneOf(ApplianceNames),
  strokeColor: (value) =>
    Array.isArray(value) && value.length >= 3 && value.length <= 4 && value.every(within(0, 255)),
  strokeWidth: within(0, MAX_SIZE),
  textSize: within(0, MAX_SIZE),
  pencilOptions: (value) => value === undefined || (isRecord(value) && isShort(value)),
  shapeType: (value) => value === undefined || (typeof value === 'string' && isShort(value)),
};

const VIEW_STATE: Record<keyof ViewStateRecord, Check> = {
  mode: oneOf(ViewMode),
  originX: within(-MAX_PLACE, MAX_PLACE),
  originY: within(-MAX_PLACE, MAX_PLACE),
  width: within(0, MAX_PLACE),
  height: within(0, MAX_PLACE),
  pixelWidth: within(0, MAX_PLACE),
  // The model sets it itself.
  page: () => true,
};

function checked<T extends object>(state: T, checks: Record<keyof T, Check>): T {
  if (Object.keys(state).length > MAX_FIELDS) throw new Error('too many fields');
  for (const name of Object.keys(checks) as (keyof T & string)[])
    if (!checks[name](state[name])) throw new Error(`invalid ${name}`);
  return state;
}

export const checkedMemberState = (state: MemberStateRecord) => checked(state, MEMBER_STATE);
export const checkedViewState = (state: ViewStateRecord) => checked(state, VIEW_STATE);
