/*
 * Helpers that tell from the browser's connections whether media really arrives and by which way.
 * `seesAndHears` compares the totals of `received` over time, so it proves new media and not just
 * a subscription.
 */
import { vi } from 'vitest';
import type { Person } from '../support/browser';
import { usePage } from '../support/use';
import { writeClientPage } from './client-page';

export const useClientPage = () => usePage(writeClientPage);

/**
 * Closed connections are left out, so the totals can fall when one is replaced.
 */
async function received(person: Person) {
  const streams = (await person.connections()).flatMap(({ state, streams }) =>
    state === 'closed' ? [] : streams.filter(({ direction }) => direction === 'in'),
  );
  const sum = (kind: string, field: 'frames' | 'soundEnergy') =>
    streams.reduce((total, stream) => total + (stream.kind === kind ? stream[field] : 0), 0);
  return { frames: sum('video', 'frames'), sound: sum('audio', 'soundEnergy') };
}

const MOVING_FRAMES = 5;

/** Resolves once pictures move and sound is heard that weren't there when it was called. */
export async function seesAndHears(
  person: Person,
  patience = 10_000,
  kinds = 'audio video',
): Promise<boolean> {
  let before = await received(person);
  return vi.waitFor(
    async () => {
      // If either total falls, both start over: after 900 frames, a new connection with 3 makes 3
      // the base, and 8 are needed. Each throw makes `waitFor` try again until the patience runs
      // out.
      const now = await received(person);
      // A new connection counts from 0.
      if (now.frames < before.frames || now.sound < before.sound) before = now;
      const [frames, sound] = [now.frames - before.frames, now.sound - before.sound];
      if (kinds.includes('video') && frames < MOVING_FRAMES) throw new Error(`${frames} new frames`);
      if (kinds.includes('audio') && sound <= 0) throw new Error('no sound');
      return true;
    },
    { timeout: patience, interval: 100 },
  );
}

/** For each connection, the kind of the page's own end of the pair that carries it. */
export const waysOf = ({ page }: Person) =>
  page.evaluate(() =>
    Promise.all(
      keptMedia.connections
        .filter(({ connectionState }) => connectionState === 'connected')
        .map(async (connection) => {
          const reports = (await connection.getStats()) as unknown as Map<string, Record<string, string>>;
          // The stats refer to each other by id: transport, selected pair, local candidate. Its
          // type is `relay` when a TURN server carries the media.
          const transport = [...reports.values()].find(({ type }) => type === 'transport')!;
          const pair = reports.get(transport.selectedCandidatePairId!)!;
          return reports.get(pair.localCandidateId!)!.candidateType;
        }),
    ),
  );
