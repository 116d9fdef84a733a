import { BoardStore } from '../../src/stores/board';
import type { EduRoleTypeEnum } from '../../src/session-core';
import type { AppStore } from '../../src/stores/root/app-store';

/** Who joins which board. */
export interface Visitor {
  boardId: string;
  boardToken: string;
  userUuid: string;
  userName: string;
  userRole: EduRoleTypeEnum;
  roomType: number;
}

declare global {
  // eslint-disable-next-line no-var
  var board: BoardStore;
  // eslint-disable-next-line no-var
  var openBoard: (visitor: Visitor) => Promise<void>;
  /** Names of what the user was told. */
  // eslint-disable-next-line no-var
  var toasts: string[];
}

/** What the board's store uses of the other stores. */
function appStoreOf(visitor: Visitor): AppStore {
  const { userUuid, userRole, roomType } = visitor;
  return {
    params: { config: { orvanaPennetAppId: 'local/classroom', courseWareList: [] } },
    roomInfo: visitor,
    userUuid,
    userRole,
    roomType,
    uiStore: { fireToast: (name: string) => void toasts.push(name) },
    roomStore: { roomInfo: visitor, isAssistant: false },
  } as unknown as AppStore;
}

globalThis.toasts = [];
globalThis.openBoard = async (visitor) => {
  globalThis.board = new BoardStore(appStoreOf(visitor));
  const { boardId, boardToken } = visitor;
  await board.init({ boardId, boardToken, boardRegion: 'cn-hz' });
  board.mount(document.getElementById('board')!);
};
