import { growingPause } from '../../base/growing-pause';
import { BizLogger } from '../../services/biz-logger';
import { GenericErrorWrapper } from '../../session-core';
import type { EduUserService } from '../../session-core/room/user-service';
import { isLastingRefusal } from '../room/failures';
import { inTime, pause } from '../wait';
import { isUserRefusal } from './device-error';

/** Ms. A dead line answers nothing. */
const SERVICE_PATIENCE = 10_000;
/** Ms between two attempts to tell it of a mute. */
const PAUSE = { first: 2000, longest: 15_000 };

type Medium = keyof Parameters<EduUserService['updateMainStreamState']>[0];

/**
 * Tells the service whether the user wants to be seen and heard. While it hasn't heard of a mute the
 * room goes on saying "on", and that must not switch the device on again.
 */
export class StreamWish {
  private readonly unheardMutes = new Set<Medium>();
  /** What was said last of each. */
  private readonly said = new Map<Medium, Promise<void>>();
  private readonly insisting = new Set<Medium>();

  constructor(private readonly userService: () => EduUserService | undefined) {}

  isMutedUnheard(medium: Medium): boolean {
    return this.unheardMutes.has(medium);
  }

  /** The user wants something else by now, or the room says "off" by itself. */
  forgetMute(medium: Medium): void {
    this.unheardMutes.delete(medium);
  }

  on(medium: Medium): Promise<void> {
    return this.tell(medium, true);
  }

  /** After a failure the caller hears of it, and the service is told again until it has heard. */
  async off(medium: Medium): Promise<void> {
    this.unheardMutes.add(medium);
    try {
      await this.tellOff(medium);
    } catch (error) {
      void this.insist(medium);
      throw error;
    }
  }

  /** Nobody waits for it. */
  sayOff(medium: Medium): void {
    this.off(medium).catch((error: unknown) => BizLogger.warn(GenericErrorWrapper(error).message));
  }

  /**
   * Who refuses the browser a device wants to be off. One that is missing stays wanted: it opens as soon
   * as it is there.
   */
  admitRefusal(medium: Medium, opening: Promise<unknown>): void {
    opening.catch((error: unknown) => {
      if (isUserRefusal(error)) this.sayOff(medium);
    });
  }

  /** Others would see a dark camera as one that is on. */
  private async insist(medium: Medium): Promise<void> {
    if (this.insisting.has(medium)) return;
    this.insisting.add(medium);
    for (let failures = 1; this.isMutedUnheard(medium); failures++) {
      await pause(growingPause(failures, PAUSE));
      if (this.isMutedUnheard(medium))
        await this.tellOff(medium).catch(
          (error: unknown) => isLastingRefusal(error, failures) && this.forgetMute(medium),
        );
    }
    this.insisting.delete(medium);
  }

  private async tellOff(medium: Medium): Promise<void> {
    await this.tell(medium, false);
    this.unheardMutes.delete(medium);
  }

  /** One after the other: what the user wanted last has to arrive last. */
  private tell(medium: Medium, isOn: boolean): Promise<void> {
    const telling = this.tellAfter(this.said.get(medium), { [medium]: isOn });
    this.said.set(medium, telling);
    return telling;
  }

  private async tellAfter(before: Promise<void> | undefined, state: Partial<Record<Medium, boolean>>) {
    await Promise.allSettled([before]);
    const update = this.userService()?.updateMainStreamState(state);
    if (update) await inTime(update, SERVICE_PATIENCE, 'the classroom service does not answer');
  }
}
