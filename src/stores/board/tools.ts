/*
 * Turns choices in the toolbar into changes of the room's member state, of its pages and of the
 * observable fields that show what is selected. `setTool` sorts a choice by kind; pens, colours,
 * widths and text sizes end in `changeMember`, which either applies them or postpones them while
 * `isWriterAway` holds.
 */
import { actionBound, makeObservable } from 'mobx';
import { applianceToToolMap, toolToApplianceMap } from '../../services/board-tools';
import { FontSize } from '../../services/enums';
import { ApplianceNames, type MemberStateRecord } from '../../whiteboard/types';
import type { AppStore } from '../root/app-store';
import { OWN_PAGES } from './resource-path';
import { BoardPages } from './pages';
import type { BoardTool } from './tool-filter';

/** The laser has a button of its own. */
const isDrawing = (value: string): boolean =>
  Object.hasOwn(toolToApplianceMap, value) && value !== ApplianceNames.laserPointer;

/**
 * Choosing one of these only sets `selector`, and needs no writable room.
 */
const PANELS = ['cloud', 'register', 'student_list', 'laser'];

const FONT_SIZES: string[] = Object.values(FontSize);

const shownTool = (value: string): string =>
  value === ApplianceNames.selector ? 'selection' : (applianceToToolMap[value] ?? value);

/**
 * The byte whose two hex digits start at `at`: in "#ff8000", 1 gives 255 and 3 gives 128.
 */
const byteAt = (hex: string, at: number): number => Number.parseInt(hex.slice(at, at + 2), 16);

/** What the toolbar and its menus do. */
export abstract class BoardTools extends BoardPages {
  constructor(appStore: AppStore) {
    super(appStore);
    makeObservable(this, {
      installTools: actionBound,
      setTool: actionBound,
      updatePen: actionBound,
      changeStroke: actionBound,
      changeHexColor: actionBound,
      changeFontSize: actionBound,
      setLaserPoint: actionBound,
      clearScene: actionBound,
    });
  }

  installTools(tools: BoardTool[]): void {
    this.allTools = tools;
  }

  /**
   * The order matters: the reset and the panels come before the check for writing, so readers can
   * use them too. While the writer is away, the rest passes that check and is postponed further
   * down.
   */
  setTool(value: string): void {
    if (!this.room) return;
    if (value === 'reset') this.selector = '';
    else if (PANELS.includes(value)) this.selector = value;
    else if (!this.writableRoom && !this.isWriterAway) return;
    else if (value === 'blank-page') this.addPage();
    else if (value === 'color') this.selector = value;
    else if (isDrawing(value)) this.takeUp(value);
  }

  /**
   * Leaves `selector` alone, unlike `takeUp`.
   */
  updatePen(pen: string): void {
    this.lineSelector = pen;
    this.takeAppliance(pen);
  }

  changeStroke(strokeWidth: number): void {
    this.changeMember({ strokeWidth });
  }

  /**
   * Expects "#" and six hex digits, because the bytes are read at fixed places.
   */
  changeHexColor(color: string): void {
    if (!this.room) return;
    const [r, g, b] = [byteAt(color, 1), byteAt(color, 3), byteAt(color, 5)];
    this.changeMember({ strokeColor: [r, g, b] });
    this.strokeColor = { r, g, b };
  }

  /**
   * A size that is not in the list becomes `FontSize.size12`.
   */
  changeFontSize(size: string): void {
    this.changeMember({ textSize: Number(FONT_SIZES.includes(size) ? size : FontSize.size12) });
  }

  /**
   * `setTool` only marks the button here, so the appliance has to be set separately.
   */
  setLaserPoint(): void {
    this.setTool('laser');
    this.changeMember({ currentApplianceName: ApplianceNames.laserPointer });
  }

  clearScene(): void {
    this.room?.cleanCurrentScene();
  }

  private takeUp(value: string): void {
    this.takeAppliance(value);
    this.lineSelector = applianceToToolMap[value] ?? this.lineSelector;
    this.selector = shownTool(value);
  }

  private takeAppliance(tool: string): void {
    const currentApplianceName = toolToApplianceMap[tool];
    if (currentApplianceName) this.changeMember({ currentApplianceName });
  }

  /** Behind the last of the board's own pages. */
  private addPage(): void {
    // The count is read after the move to the own pages, or it would be that of an open
    // courseware. With 3 pages, the new one is named "3" and put at index 3, which is then shown.
    const room = this.writableRoom;
    if (!room) return this.postpone('page', () => this.addPage());
    room.setScenePath(OWN_PAGES);
    const count = room.state.sceneState.scenes.length;
    room.putScenes('/', [{ name: String(count) }], count);
    room.setSceneIndex(count);
  }

  /**
   * Postponed under the names of its fields, such as "strokeWidth"; when it runs, it checks again
   * whether the writer is away.
   */
  private changeMember(partial: Partial<MemberStateRecord>): void {
    if (this.isWriterAway) this.postpone(Object.keys(partial).join(), () => this.changeMember(partial));
    else this.room?.setMemberState(partial);
  }
}
