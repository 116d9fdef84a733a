// It declares the global: so the compiler holds what host pages are told against what they get.
import type {} from './published-types';
import { offerGlobals } from '../../base/offer-globals';
import '../../services/runtime';
import '../../ui-kit/i18n/language';
import { controllerRegistry } from './controller';
import { OrvanaEduSDK } from './edu-sdk';

declare global {
  /* eslint-disable no-var */
  var controller: typeof controllerRegistry;
  var recordController: typeof controllerRegistry;
  /* eslint-enable no-var */
}

/** Host pages, recorders and the test pages find the classroom here. */
globalThis.OrvanaEduSDK = OrvanaEduSDK;
offerGlobals({ controller: controllerRegistry, recordController: controllerRegistry });
