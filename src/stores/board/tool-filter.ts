import type { ComponentType } from 'react';
import { EduRoleTypeEnum, EduRoomType } from '../../session-core';

/** An entry of the toolbar as the screens bring it; the store only reads `value`. */
export interface BoardTool {
  value: string;
  /** Key of its text. */
  label: string;
  icon?: string;
  component?: ComponentType<{
    isActive?: boolean;
    hover?: boolean;
    onClick?: (value: string) => void;
  }>;
  hover?: boolean;
}

interface Toolbar {
  /** Removed for everyone. */
  without: readonly string[];
  assistantLoses: readonly string[];
  invisibleLoses: readonly string[];
  /** A student who may write ... */
  studentLoses: readonly string[];
  /** ... and one who may not. */
  readerKeeps: readonly string[];
}

const TOOLBARS = new Map<number, Toolbar>([
  [
    EduRoomType.SceneType1v1,
    {
      without: ['student_list', 'register'],
      assistantLoses: ['blank-page', 'tools'],
      invisibleLoses: ['blank-page', 'cloud', 'tools'],
      studentLoses: ['cloud', 'tools'],
      readerKeeps: [],
    },
  ],
  [
    EduRoomType.SceneTypeBigClass,
    {
      without: ['register'],
      assistantLoses: ['blank-page', 'tools'],
      invisibleLoses: ['blank-page', 'cloud', 'tools'],
      studentLoses: ['cloud', 'tools'],
      readerKeeps: ['student_list'],
    },
  ],
  [
    EduRoomType.SceneTypeMiddleClass,
    {
      without: ['student_list'],
      assistantLoses: ['tools'],
      invisibleLoses: ['blank-page', 'cloud', 'tools'],
      studentLoses: ['blank-page', 'cloud', 'tools'],
      readerKeeps: ['register'],
    },
  ],
]);

/** They open a panel beside the board, so they work before it is there. */
const BESIDE_THE_BOARD = ['cloud', 'tools', 'register', 'student_list'];

interface Viewer {
  roomType: number;
  userRole: number;
  hasPermission: boolean;
}

function isOffered(value: string, toolbar: Toolbar, { userRole, hasPermission }: Viewer): boolean {
  if (toolbar.without.includes(value)) return false;
  if (userRole === EduRoleTypeEnum.assistant) return !toolbar.assistantLoses.includes(value);
  if (userRole === EduRoleTypeEnum.invisible) return !toolbar.invisibleLoses.includes(value);
  if (userRole !== EduRoleTypeEnum.student) return true;
  return hasPermission ? !toolbar.studentLoses.includes(value) : toolbar.readerKeeps.includes(value);
}

/** The tools that somebody sees, and which of them react to the pointer. */
export function toolsFor(viewer: Viewer, all: readonly BoardTool[], ready: boolean): BoardTool[] {
  const toolbar = TOOLBARS.get(Number(viewer.roomType));
  if (!toolbar) return [];
  return all
    .filter(({ value }) => isOffered(value, toolbar, viewer))
    .map((tool) => ({ ...tool, hover: ready || BESIDE_THE_BOARD.includes(tool.value) }));
}
