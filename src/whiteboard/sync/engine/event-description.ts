import { EventScope, type EventPhase } from './context';
import type { FiredEvent } from './model-image';

/** A custom event as its listeners get it. */
export interface EventWithDescription extends FiredEvent {
  scope: EventScope;
  phase: EventPhase;
}

/** The room's own events are the model's business: only those of members are fired. */
export const getEventWithDescription = (event: FiredEvent, phase: EventPhase): EventWithDescription => ({
  ...event,
  scope: EventScope.Custom,
  phase,
});
