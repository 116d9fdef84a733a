/*
 * Runs whole rooms against the local whiteboard service over real sockets, with a small drawing
 * model in place of the full one. `lesson` starts a service and gives helpers that enter members,
 * cut lines or push messages. The tests then compare what the members' boards and callbacks show.
 * What crosses the wire arrives later, so those checks sit in `vi.waitFor`, while changes to a
 * member's own board are checked at once.
 */
import path from 'node:path';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';
import { noteStanding } from '../../../../../local-services/board/recordings/audience';
import type { Running } from '../../../../../local-services/main';
import { startServices } from '../../../../../local-services/testing/services';
import { NetState, PilvoApp, VennorPhase, type VennorCallbacks, type VennorImplement } from '../index';
import type { LibraryNode } from '../library';
import { Board, Stroke } from '../testing/small-model';

const REGION = 'cn-hz';
/**
 * One logger object serves all rooms, so a test can spy on its `error` to see what was logged.
 */
const quiet = { debug: () => {}, info: () => {}, warn: () => {}, error: () => {} };
const libraryNode = { libraryClass: Board, appVersion: '1' } as unknown as LibraryNode;

type Heard<Name extends keyof VennorCallbacks> = NonNullable<VennorCallbacks[Name]>;

let running: Running | undefined;
const opened: VennorImplement[] = [];
// Rooms leave before their service closes. `splice(0)` also empties the list for the next test,
// and rooms that have ended are passed over because `disconnect` rejects for them.
afterEach(async () => {
  for (const vennor of opened.splice(0))
    if (vennor.phase !== VennorPhase.Disconnected) await vennor.disconnect();
  await running?.close();
  running = undefined;
});

/**
 * Starts a fresh service and an application whose first host can't be reached, so the regions come
 * from the fallback host. The short reconnection delays keep the tests quick.
 */
async function lesson() {
  running = await startServices();
  const { address, host } = running;
  const uuid = 'b'.repeat(32);
  const app = new PilvoApp({
    // The regions of an application are asked for once: each test's service counts as another one.
    appIdentifier: `local/${host.settings.port}`,
    clientVersion: '1',
    // Nobody listens there.
    hosts: ['http://127.0.0.1:9'],
    shuntApiHosts: [address],
    netState: new NetState(),
    enableAnimationFrame: true,
    reconnectionOptions: { firstDelay: 50, maxDelay: 100, giveUpAfter: 1000 },
  });
  // Makes a member without connecting it, for tests that expect `connect` to fail or want a
  // reader. `join` is the shortcut for a member who may write.
  const enter = (user: string, callbacks: VennorCallbacks = {}) => {
    const vennor = app.createVennor({
      logger: quiet,
      userPayload: { name: user },
      libraryNodeFetcher: async () => libraryNode,
      callbacks,
    });
    opened.push(vennor);
    const roomToken = host.tokens.sign('board', { room: uuid, user });
    const connect = (isWritable = true, token = roomToken) =>
      vennor.connect({ uuid, region: REGION, roomToken: token, connectedPayload: 'desktop', isWritable });
    return { vennor, connect, board: () => vennor.trigger as unknown as Board };
  };
  const join = async (user: string, callbacks?: VennorCallbacks) => {
    const member = enter(user, callbacks);
    await member.connect();
    return member;
  };
  // Has the service itself cut a member's line or send it a message, so the client meets the
  // trouble through its socket.
  const stage = (what: 'drop' | 'push', body: object) =>
    fetch(`${address}/test/${what}`, {
      method: 'POST',
      body: JSON.stringify({ service: 'board', room: uuid, ...body }),
    });
  /** As a teacher does it. */
  const remove = (user: string) =>
    noteStanding(path.join(host.settings.dataDir, 'boards', uuid), user, 'removed');
  return { enter, join, stage, remove };
}

const strokes = (board: Board) => board.current.components.map((c) => (c as Stroke).points.length);

describe('a live room', () => {
  it('fetches the whole board again when it is sent a part that it cannot take', async () => {
    const { join, stage } = await lesson();
    const onReconnected = vi.fn<Heard<'onReconnected'>>();
    const onImagePhaseChanged = vi.fn<Heard<'onImagePhaseChanged'>>();
    await join('ann', { onReconnected, onImagePhaseChanged });
    // An empty slice makes `receivedScopeSlices` throw, which the room answers with a
    // reconnection.
    await stage('push', { user: 'ann', message: { t: 'scopes', slices: [{}] } });
    await vi.waitFor(() => expect(onReconnected).toHaveBeenCalledOnce());
    // The image built by `connect` is not announced. The list therefore starts with the end of
    // that first image, followed by the phase of its successor.
    expect(onImagePhaseChanged.mock.calls).toEqual([['destroyed'], ['working']]);
  });

  it('shows the same board to everybody, also to who joins later', async () => {
    const { join, enter } = await lesson();
    const onEventFire = vi.fn<Heard<'onEventFire'>>();
    const ann = await join('ann');
    const bob = await join('bob', { onEventFire });
    const stroke = ann.board().begin({ x: 1, y: 1 });
    ann.board().extend({ x: 2, y: 2 });
    // The own board shows both points at once, without waiting for the service.
    expect(stroke.points).toHaveLength(2);
    await vi.waitFor(() => expect(strokes(bob.board())).toEqual([2]));
    ann.vennor.dispatch('wave', { to: 'bob' });
    await vi.waitFor(() =>
      expect(onEventFire).toHaveBeenCalledWith(
        expect.objectContaining({ event: 'wave', payload: { to: 'bob' }, authorId: 1 }),
      ),
    );
    const cid = enter('cid');
    // A reader gets the strokes with the board that `connect` builds, so the next check needs no
    // waiting.
    await cid.connect(false);
    expect(strokes(cid.board())).toEqual([2]);
    expect(cid.vennor.isWritable).toBe(false);
    expect(() => cid.board().begin({ x: 0, y: 0 })).toThrow('not writable');
  });

  it('keeps what was drawn while the line was cut, once and as the same objects', async () => {
    const { join, stage } = await lesson();
    const phases: VennorPhase[] = [];
    const onReconnected = vi.fn<Heard<'onReconnected'>>();
    const onEventFire = vi.fn<Heard<'onEventFire'>>();
    const ann = await join('ann', {
      onPhaseChanged: (phase) => phases.push(phase),
      onReconnected,
      onEventFire,
    });
    const bob = await join('bob');
    // Lost on the way: the line is cut already, and nobody has noticed.
    const lost = vi.spyOn(WebSocket.prototype, 'send').mockImplementationOnce(() => {});
    // The stroke is on ann's board, but its message is swallowed. It has to reach bob after the
    // reconnection, from the actions that were still waiting.
    const stroke = ann.board().begin({ x: 1, y: 1 });
    lost.mockRestore();
    ann.vennor.reconnectWithError(new Error('cut'));
    expect(() => ann.board().extend({ x: 2, y: 2 })).toThrow('not writable');
    bob.board().begin({ x: 5, y: 5 });
    bob.vennor.dispatch('wave', null);
    await vi.waitFor(() => expect(onReconnected).toHaveBeenCalledOnce());
    ann.board().extend({ x: 3, y: 3 });
    await stage('drop', { user: 'ann', hold: 200 });
    await vi.waitFor(() => expect(onReconnected).toHaveBeenCalledTimes(2));
    ann.board().extend({ x: 4, y: 4 });
    // Bob's stroke of one point comes first because ann's lost action reaches the service after
    // it. Hers has three points: (1,1), (3,3) and (4,4); the attempt at (2,2) threw and left
    // nothing.
    await vi.waitFor(() => expect(strokes(bob.board())).toEqual([1, 3]));
    // `toContain` compares by identity: the stroke must be the very object from before both
    // reconnections, not an equal copy.
    expect(ann.board().current.components).toContain(stroke);
    // Bob's event fell into ann's first absence. It is heard once, and the second reconnection
    // doesn't bring it again.
    expect(onEventFire).toHaveBeenCalledOnce();
    expect(phases).toEqual([
      'connecting',
      'connected',
      ...Array(2).fill(['reconnecting', 'connected']).flat(),
    ]);
  });

  it('goes on when a callback of its owner fails', async () => {
    const { join } = await lesson();
    const error = vi.spyOn(quiet, 'error');
    const failure = new Error('broken');
    const fail = () => {
      throw failure;
    };
    // `onPhaseChanged` throws during `connect` already, so `join` gets through only because
    // failing callbacks are caught and logged.
    const ann = await join('ann', { onPhaseChanged: fail, onEventFire: fail });
    ann.vennor.dispatch('wave', null);
    await vi.waitFor(() => expect(error).toHaveBeenCalledWith('onEventFire', 'failed:', failure));
    expect(ann.vennor.phase).toBe('connected');
  });

  it('gives writing back and takes it again as a new member', async () => {
    const { join } = await lesson();
    const onSelfUserIdUpdate = vi.fn<Heard<'onSelfUserIdUpdate'>>();
    const ann = await join('ann', { onSelfUserIdUpdate });
    const back = ann.vennor.setWritable(false, 'desktop');
    expect(() => ann.board().begin({ x: 0, y: 0 })).toThrow('not writable');
    // This second request replaces the first before its answer counts, and both promises settle
    // with the answer to the second.
    const again = ann.vennor.setWritable(true, 'touch');
    await Promise.all([back, again]);
    expect(ann.board().memberIds()).toEqual([2]);
    // Member number 1 is missing here because it was assigned while connecting, when the callback
    // is still silent.
    expect(onSelfUserIdUpdate.mock.calls).toEqual([[undefined], [2]]);
  });

  it('ends with a reason when the service removes or refuses somebody', async () => {
    const { join, enter, stage, remove } = await lesson();
    const onKickedWithReason = vi.fn<Heard<'onKickedWithReason'>>();
    const ann = await join('ann', { onKickedWithReason });
    await stage('push', { user: 'ann', message: { t: 'kick', reason: 'enough' } });
    await vi.waitFor(() => expect(onKickedWithReason).toHaveBeenCalledWith('enough'));
    expect(ann.vennor.phase).toBe('disconnected');
    // The kick has ended the room already, so there is nothing left to leave.
    await expect(ann.vennor.disconnect()).rejects.toThrow(
      "can't disconnect when Vennor's phase is disconnected",
    );
    remove('ann');
    const again = enter('ann', { onKickedWithReason });
    await expect(again.connect()).rejects.toThrow('kicked by server when connecting: removed from the class');
    // A kick while connecting is told twice: `connect` rejects with it, and the callback hears the
    // bare reason.
    expect(onKickedWithReason.mock.calls).toEqual([['enough'], ['removed from the class']]);
    await expect(enter('eve').connect(true, 'x.y')).rejects.toThrow('token');
  });
});
