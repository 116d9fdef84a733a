import '../../services/runtime';
import '../../ui-kit/i18n/language';
import { controllerRegistry } from './controller';
import { OrvanaEduSDK } from './edu-sdk';

declare global {
  /* eslint-disable no-var */
  var OrvanaEduSDK: typeof import('./edu-sdk').OrvanaEduSDK;
  var controller: typeof controllerRegistry;
  var recordController: typeof controllerRegistry;
  /* eslint-enable no-var */
}

/** Host pages, recorders and the test pages find the classroom here. */
Object.assign(globalThis, {
  OrvanaEduSDK,
  controller: controllerRegistry,
  recordController: controllerRegistry,
});
