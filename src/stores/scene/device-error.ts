import { GenericError, GenericErrorWrapper } from '../../session-core';

export type Device = 'camera' | 'microphone';

/** "busy": another program has it. */
type Fault = 'missing' | 'busy';

const FAULTS = new Map<unknown, Fault>([
  ['DEVICE_NOT_FOUND', 'missing'],
  ['NOT_READABLE', 'busy'],
]);

/** None for whatever doesn't pass by itself: a refusal by the user, or a service that doesn't answer. */
const faultOf = (error: unknown): Fault | undefined => FAULTS.get(GenericErrorWrapper(error).code);

/** The user's own answer to the browser's question, unlike a device that is missing or in use elsewhere. */
export const isUserRefusal = (error: unknown): boolean =>
  GenericErrorWrapper(error).code === 'PERMISSION_DENIED';

/** The device can't be had now, and is wanted all the same: it opens as soon as it is there. */
export const isAwaited = (error: unknown): boolean => faultOf(error) !== undefined;

/** It says which device is at fault, so that the user can do something about it. */
export class DeviceError extends GenericError {
  constructor(
    readonly device: Device,
    readonly fault: Fault,
    cause: unknown,
  ) {
    super(cause);
  }
}

/** Wraps what a camera or microphone failed with. */
export function deviceFailure(device: Device, cause: unknown): GenericError {
  const fault = faultOf(cause);
  return fault ? new DeviceError(device, fault, cause) : GenericErrorWrapper(cause);
}
