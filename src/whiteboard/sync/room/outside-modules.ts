import { autorun, observable, reaction, runInAction, untracked } from 'mobx';
import { observer } from 'mobx-react-lite';
import * as pennetPpt from '../../ppt/index';
import * as pilvo from '../engine/toolkit/for-models';
import { defineModulesLoader } from '../engine/index';
import { LOADER_NAME } from '../model/loader/register-unit';
import type { DrawingUnit } from './drawing-unit';

/** The loader of the drawing unit, with what that may ask for. */
export const exportsOfUnit = defineModulesLoader<DrawingUnit>(LOADER_NAME, {
  pilvo,
  'pennet-ppt': pennetPpt,
  // The page shares this library: whole, it would also weigh on the first screen.
  mobx: { autorun, observable, reaction, runInAction, untracked },
  'mobx-react-lite': { observer },
  url: URL,
});
