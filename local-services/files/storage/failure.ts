/** Why the storage says no: an HTTP status, and the code by which the OSS interface names it. */
export class StorageFailure extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

export const accessDenied = (): StorageFailure =>
  new StorageFailure(403, 'AccessDenied', 'The permission to upload is wrong, used up or has expired');

export const tooLarge = (): StorageFailure =>
  new StorageFailure(413, 'EntityTooLarge', 'The file is larger than announced');

export const invalid = (message: string): StorageFailure =>
  new StorageFailure(400, 'InvalidArgument', message);
