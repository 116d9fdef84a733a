/*
 * Turns an application's choice of areas into a checked list and hands it to the access layer. A
 * choice may be one name, a list, or an object that can also leave an area out; listOf brings
 * these forms to one list. Nothing is applied until every name is known, so a refused choice
 * leaves the earlier areas standing.
 */
import { ErrorCode, logger, OrvanaRTCError } from '../foundation';
import { AREA_NAMES, applyAreas, resolveExcludedArea, type AreaName } from '../signalling/access';
import { reported } from './reported';

export type AreaChoice =
  | AreaName
  | AreaName[]
  | {
      areaCode: AreaName | AreaName[];
      excludedArea?: AreaName;
    };

function listOf(choice: AreaChoice): AreaName[] {
  if (typeof choice === 'string') return [choice];
  if (Array.isArray(choice)) return choice;
  const { areaCode, excludedArea } = choice;
  if (!areaCode) throw new OrvanaRTCError(ErrorCode.INVALID_PARAMS, 'area code is needed');
  // An exclusion is worked out on the list: GLOBAL without CHINA becomes OVERSEA.
  const areas = Array.isArray(areaCode) ? areaCode : [areaCode];
  return excludedArea ? resolveExcludedArea(areas, excludedArea) : areas;
}

/** Keeps the client's requests to the access points of these parts of the world. */
export const setArea = (choice: AreaChoice): void =>
  reported(null, 'SET_AREA', choice, () => {
    const areas = listOf(choice);
    if (!areas.every((area) => AREA_NAMES.includes(area)))
      throw new OrvanaRTCError(ErrorCode.INVALID_PARAMS, 'invalid area code');
    applyAreas(areas);
    logger.debug(`set area success: ${areas.join(',')}`);
  });
