/*
 * Runs real rooms against services started anew for each test, to see what the service lets a
 * member write and how a board is rebuilt. Rooms join through the SDK with a token that carries a
 * user and a role, and collect in a shared list that is emptied before the services close. Changes
 * cross a network, so what another member sees is polled, while a member's own change is expected
 * at once. The last tests write through a bare client instead, which can send a broken snapshot.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Running } from '../../../../local-services/main';
import { BoardClient } from '../../../../local-services/testing/board-client';
import { startServices } from '../../../../local-services/testing/services';
import type { Json } from '../../../wire/board';
import { Role } from '../../../wire/rest';
import { LoggerReportMode, TavlaWebSdk, type RoomImplement } from '../../index';
import { getLibraryWithClass } from '../engine/library';
import { ApplianceManager } from '../model/appliance-manager';

const PATIENCE = { timeout: 15_000 };
const BOARD = 'c'.repeat(32);

let services: Running;
const joined: RoomImplement[] = [];

beforeEach(async () => {
  services = await startServices();
  globalThis.LOCAL_SERVICES = { port: services.host.settings.port };
});
afterEach(async () => {
  // Empties the list while handing out its rooms, so the next test doesn't disconnect them a
  // second time, which would reject.
  for (const room of joined.splice(0)) await room.disconnect();
  await services.close();
});

const tokenOf = (user: string, role: Role) => services.host.tokens.sign('board', { room: BOARD, user, role });

async function enter(user: string, role: Role): Promise<RoomImplement> {
  const sdk = new TavlaWebSdk({
    appIdentifier: `local/${services.host.settings.port}`,
    loggerOptions: {
      reportDebugLogMode: LoggerReportMode.BanReport,
      reportQualityMode: LoggerReportMode.BanReport,
      printLevelMask: 'error',
    },
  });
  const room = await sdk.joinRoom({ uuid: BOARD, roomToken: tokenOf(user, role) });
  joined.push(room);
  return room;
}

const shapesOf = ({ state }: RoomImplement) => state.sceneState.scenes[0]!.componentsCount;
const IMAGE = { uuid: 'a', centerX: 0, centerY: 0, width: 9, height: 9, locked: false };

it('takes back what a student did without permission, and keeps what he did after it', async () => {
  const [tom, amy] = [await enter('tom', Role.teacher), await enter('amy', Role.student)];
  tom.insertImage(IMAGE);
  await expect.poll(() => shapesOf(amy), PATIENCE).toBe(1);

  amy.cleanCurrentScene();
  amy.setGlobalState({ grantUsers: ['amy'] });
  amy.setMemberState({ strokeWidth: 9 });
  // Her own board shows the change before the service has answered; the poll below waits until it
  // is taken back.
  expect(shapesOf(amy)).toBe(0);
  await expect.poll(() => tom.memberState(2).strokeWidth, PATIENCE).toBe(9);
  // Ben joins after the refusal, so his board shows that the refused writes are not in what a
  // newcomer gets either.
  for (const room of [tom, amy, await enter('ben', Role.student)])
    await expect
      .poll(() => [shapesOf(room), room.state.globalState], PATIENCE)
      .toEqual([1, { currentSceneIndex: 0 }]);

  tom.setGlobalState({ grantUsers: ['amy'] });
  await expect.poll(() => amy.state.globalState.grantUsers, PATIENCE).toEqual(['amy']);
  amy.cleanCurrentScene();
  await expect.poll(() => shapesOf(tom), PATIENCE).toBe(0);
});

it.each<[string, Json]>([
  ['of no model', ['model']],
  ['whose root lacks its fields', [[41, '0.0.0', []]]],
])('builds the board from the log when the snapshot is one %s', async (_name, d) => {
  const writer = new BoardClient(services.address, BOARD);
  const schema = getLibraryWithClass(ApplianceManager).descriptor.formatHash;
  await writer.hello(tokenOf('tom', Role.teacher), { schema });
  await writer.write();
  // Counts c from 1 to 4999 without waiting for answers, so the final state must hold 4999.
  for (let c = 1; c < 5000; c++) void writer.send({ t: 'act', c, m: 'setGlobalState', p: [{ c }] });
  await writer.send({ t: 'snap', f: (await writer.next('snap?')).f, d });
  await writer.write();
  expect((await enter('amy', Role.student)).state.globalState).toMatchObject({ c: 4999 });
});
