/** What the classrooms need of messaging. */
export interface Channels {
  /** Sends a service's message to everybody in the channel, in order. */
  toChannel(channel: string, text: string): void;
  /** Sends a service's message to one user, wherever it is logged in. */
  toUser(user: string, text: string): void;
  putOut(channel: string, user: string): void;
  /** Whether the user's present client is connected and sits in the channel. */
  holds(channel: string, user: string): boolean;
  /** Puts everybody out. */
  clear(channel: string): void;
}

/** Who decides about the channels of classrooms, and hears who comes and goes. */
export interface ChannelWatcher {
  /** Whether only this watcher's own messages may go to the channel. */
  owns(channel: string): boolean;
  mayEnter(channel: string, user: string): boolean;
  /** Whether this user has come to the class, present or not. */
  isKnownIn(channel: string, user: string): boolean;
  entered(channel: string, user: string): void;
  /** By itself, or because its connection was lost for too long. */
  left(channel: string, user: string): void;
  /** The same client is connected again after it had counted as gone. */
  returned(channel: string, user: string): void;
}
