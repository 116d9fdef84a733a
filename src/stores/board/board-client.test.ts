/*
 * Runs BoardClient against local services that are started for each test. One test makes a short
 * board session and replays it to its end; the other leaves while the board still refuses the
 * join. Both take their room and token from startBoard, which also publishes the services' port in
 * LOCAL_SERVICES.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { startServices } from '../../../local-services/testing/services';
import { WebSocketConnection } from '../../whiteboard/sync/engine/connection/web-socket-connection';
import { BoardClient } from './board-client';

async function startBoard() {
  for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  const services = await startServices();
  onTestFinished(() => services.close());
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
  const room = '1'.repeat(32);
  const roomToken = services.host.tokens.sign('board', { room, user: 'tom' });
  return { address: services.address, room, roomToken };
}

it('replays a board, and passes on what the player tells', async () => {
  const { room, roomToken } = await startBoard();
  const teacher = new BoardClient({ appIdentifier: 'local/classroom' });
  await teacher.join({ uuid: room, roomToken });
  teacher.startFollow();
  await teacher.destroy();

  const viewer = new BoardClient({ appIdentifier: 'local/classroom' });
  const heard = new Map<string, unknown[]>();
  const names = ['onPhaseChanged', 'onLoadFirstFrame', 'onSliceChanged', 'onProgressTimeChanged'] as const;
  for (const name of names) viewer.on(name, (...args: unknown[]) => void heard.set(name, args));
  const changes = vi.fn<() => void>();
  viewer.on('onPlayerStateChanged', changes);
  await viewer.replay({ room, roomToken });
  const player = viewer.player!;
  player.play();
  await vi.waitFor(() => expect(player.phase).toBe('ended'), { timeout: 20_000 });
  // The map keeps the last arguments of each event, so this checks the final phase and the final
  // progress. Events without arguments give empty arrays, while one that was never heard would
  // give undefined.
  expect(names.map((name) => heard.get(name))).toEqual([['ended'], [], [], [player.timeDuration]]);
  expect(changes).toHaveBeenCalledWith(
    expect.objectContaining({ globalState: expect.objectContaining({ follow: true }) }),
  );
  player.stop();
});

it('stops knocking at a board that lets nobody in once it is left', async () => {
  const { address, room, roomToken } = await startBoard();
  const refusal = { service: 'board', room, hold: 600_000 };
  await fetch(`${address}/test/drop`, { method: 'POST', body: JSON.stringify(refusal) });
  const knocks = vi.spyOn(WebSocketConnection, 'open');
  const client = new BoardClient({ appIdentifier: 'local/classroom' });
  const joining = client.join({ uuid: room, roomToken });
  // One attempt has to have failed first, so that the client is left in the middle of its retries
  // and not before they began.
  await vi.waitUntil(() => knocks.mock.settledResults[0]?.type === 'rejected', { timeout: 20_000 });

  // Forgets the attempts so far; from here a single further one means that the join outlived the
  // leave.
  knocks.mockClear();
  await client.destroy();
  await expect(joining).rejects.toThrow('left while it was being joined');
  expect(knocks).not.toHaveBeenCalled();
});
