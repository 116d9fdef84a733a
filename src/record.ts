import { launchFromAddress } from './app/pages/record/launch-from-address';
import { redact } from './base/redact';

launchFromAddress(document.getElementById('root1')!).catch((error: unknown) =>
  console.error('the class could not be opened', redact(error)),
);
