/*
 * Keeps one element in the document for each renderer that has a picture, in step with the stores.
 * `comeToClass` creates the member and starts an autorun, which runs `drawTiles` at once and again
 * whenever something observable that it read changes. `shown` remembers what is drawn, so a
 * renderer that is still wanted keeps its element and plays on undisturbed.
 */
import { autorun } from 'mobx';
import { MediaService } from '../../../src/session-core/media';
import type { LocalUserRenderer, RemoteUserRenderer } from '../../../src/session-core/media/renderers';
import type { StreamInfo } from '../../../src/stores/scene/stream-info';
import { Member } from '../../../src/stores/testing/member';
import type { Role } from '../../../src/wire/rest';

/** A classroom without screens: the real stores, and a bare element for each picture. */

declare global {
  // eslint-disable-next-line no-var
  var member: Member;
  /** Everything but the join itself. */
  // eslint-disable-next-line no-var
  var comeToClass: (name: string, role: Role, room: string) => Promise<void>;
}

type Renderer = LocalUserRenderer | RemoteUserRenderer;

const shown = new Map<Renderer, HTMLElement>();

function show(renderer: Renderer, { account }: StreamInfo): void {
  const element = document.createElement('div');
  element.style.cssText = 'width: 160px; height: 120px';
  // A tile without an account goes by the name 'screen', and the tests find tiles by this name.
  element.dataset.name = account || 'screen';
  document.body.append(element);
  shown.set(renderer, element);
  renderer.play(element, false);
}

function hide(renderer: Renderer): void {
  renderer.stop();
  shown.get(renderer)?.remove();
  shown.delete(renderer);
}

/** Everybody whose picture the class shows now. */
function visibleTiles({ scene, small }: Member): StreamInfo[] {
  const tiles = [scene.teacherStream, ...small.studentStreams, scene.screenShareStream];
  return tiles.filter((tile) => tile !== undefined);
}

function drawTiles(person: Member): void {
  const tiles = visibleTiles(person).filter(({ renderer, video }) => renderer && video);
  const renderers = new Set(tiles.map(({ renderer }) => renderer));
  // `hide` deletes from the map while its keys are walked, which a Map allows: the remaining keys
  // are still visited.
  for (const renderer of shown.keys()) if (!renderers.has(renderer)) hide(renderer);
  for (const tile of tiles) if (!shown.has(tile.renderer!)) show(tile.renderer!, tile);
}

globalThis.comeToClass = async (name, role, room) => {
  globalThis.member = await Member.named(name, {
    role,
    room,
    createMediaService: (config) => new MediaService(config),
  });
  autorun(() => drawTiles(member));
};
