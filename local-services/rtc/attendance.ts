/** What the classes know of those who sit in their media channels. Elsewhere nobody has a name, and all hear all. */
export interface Attendance {
  /** Whether a uid belongs to somebody who isn't in his class now. */
  isAbsent(channel: string, uid: number): boolean;
  userOf(channel: string, uid: number): string | undefined;
  /** Not who is talking in private with others. */
  mayReceive(channel: string, uid: number, publisher: number): boolean;
}

export const NO_CLASS: Attendance = {
  isAbsent: () => false,
  userOf: () => undefined,
  mayReceive: () => true,
};
