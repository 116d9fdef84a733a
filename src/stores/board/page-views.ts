import {
  AnimationMode,
  authorOf,
  cameraShowing,
  CameraTransformation,
  pathOfText,
  RoomPhase,
  shownPartOf,
  ViewMode,
  type CameraStateRecord,
  type Rectangle,
  type Room,
  type Size,
} from '../../whiteboard/types';
import { reloadStorage } from '../../services/storage';
import { cameraFor, clamp, movedView, viewOf, type PageView } from './page-view';

type Page = Room['applianceManager']['scene'];

interface KeptView {
  view: PageView;
  /** What stood on the page when it was chosen. That of an earlier visit is chosen anew when it is shown. */
  shapes?: Page['components'];
}

/** Where the views of the last class wait for a page that is loaded again. The storage is the host page's. */
const STORED = 'OrvanaBoardViews';

interface StoredViews {
  board: string;
  userUuid: string;
  views: [path: string, view: PageView][];
}

const START: CameraStateRecord = { centerX: 0, centerY: 0, scale: 1 };

function around(a: Rectangle, b: Rectangle): Rectangle {
  const [originX, originY] = [Math.min(a.originX, b.originX), Math.min(a.originY, b.originY)];
  const right = Math.max(a.originX + a.width, b.originX + b.width);
  const bottom = Math.max(a.originY + a.height, b.originY + b.height);
  return { originX, originY, width: right - originX, height: bottom - originY };
}

interface Viewer {
  userUuid: string;
  /** All others see each page as the teacher shows it, until they look around on it. */
  isTeacher: boolean;
}

/**
 * How the local user sees the pages while nobody leads her. What she chose by wheel, hand, fingers or zoom
 * buttons is kept for each page; the board's size and the turning of pages only ask for the camera that shows
 * it now.
 */
export class PageViews {
  private readonly kept: Map<string, KeptView>;
  private path: string;
  private page: Page;
  private size: Size | undefined;
  private leader: number | undefined;
  private wasLed = false;
  /** Her hand is on the camera. */
  private isMoving = false;

  constructor(
    private readonly room: Room,
    private readonly viewer: Viewer,
  ) {
    this.kept = new Map(this.storedViews().map(([path, view]) => [path, { view }]));
    this.page = room.applianceManager.scene;
    this.path = room.state.sceneState.scenePath;
    globalThis.addEventListener?.('pagehide', this.store);
    const { callbacks } = this.main;
    callbacks.on('onCameraUpdated', () => this.isMoving && this.choose());
    callbacks.on('onCameraTransform', (phase) => {
      // It may still glide there.
      if (this.isMoving) this.choose();
      this.isMoving = phase === CameraTransformation.Begin;
    });
    this.onLeader();
  }

  /** Whoever comes back goes on with what she saw, and so does a class that she leads. */
  release(): void {
    this.store();
    globalThis.removeEventListener?.('pagehide', this.store);
  }

  /** To be called whenever a page is turned to, also when it is the same again. */
  turnTo(path: string): void {
    if (path !== this.path) {
      if (this.isLed) this.takeOver();
      this.isMoving = false;
      this.path = path;
      this.followAgain();
    }
    this.page = this.room.applianceManager.scene;
    this.show();
  }

  resize(size: Size): void {
    this.size = size;
    this.show();
  }

  /** Who shows the board to whom has changed. Whoever is left alone goes on with what was shown. */
  onLeader(): void {
    const { broadcasterId } = this.room.state.broadcastState;
    const isNew = broadcasterId !== this.leader;
    this.leader = broadcasterId;
    if (isNew) this.followAgain();
    const { wasLed, isLed } = this;
    this.wasLed = isLed;
    if (!wasLed || isLed) return;
    // Without a teacher, all of a slide is of more use than the detail that she showed last.
    if (this.leader === undefined && this.page.ppt) this.forget();
    else this.takeOver();
    this.show();
  }

  /** By a button: the middle stays where it is. */
  zoomTo(scale: number): void {
    if (this.room.phase !== RoomPhase.Connected) return;
    if (this.isLed) this.room.setViewMode(ViewMode.Freedom);
    this.room.moveCamera({ scale });
    if (!this.isLed) this.choose();
  }

  /** Moves the camera to where it belongs on the shown page. While the line is broken it stays. */
  show(): void {
    if (this.isLed || this.room.phase !== RoomPhase.Connected) return;
    const { isMoving } = this;
    this.isMoving = false;
    this.room.moveCamera({ ...this.camera, animationMode: AnimationMode.Immediately });
    this.isMoving = isMoving;
  }

  /** A page begins anew, or all pages of a directory. */
  forget(path = this.path): void {
    for (const key of this.kept.keys()) if (`${key}/`.startsWith(`${path}/`)) this.kept.delete(key);
  }

  private storedViews(): StoredViews['views'] {
    const stored = reloadStorage.read(STORED) as StoredViews | null;
    const isOwn = stored?.board === this.room.uuid && stored.userUuid === this.viewer.userUuid;
    // JSON knows no infinity.
    return isOwn
      ? stored.views.map(([path, view]) => [path, { ...view, largest: view.largest ?? Infinity }])
      : [];
  }

  private readonly store = (): void => {
    const { size, room } = this;
    if (!size) return;
    const views = [...this.kept].map(([path, { view, shapes }]): StoredViews['views'][number] => {
      const page = room.applianceManager.scenes.getScene(pathOfText(path));
      const written = this.writtenSince(shapes, page);
      return [path, written ? movedView(view, cameraFor(view, size, written), 1, written) : view];
    });
    const stored: StoredViews = { board: room.uuid, userUuid: this.viewer.userUuid, views };
    reloadStorage.save(STORED, stored);
  };

  private get main() {
    return this.room.views!.views[0]!;
  }

  private get isLed(): boolean {
    const { mode, broadcasterId } = this.room.state.broadcastState;
    return mode === ViewMode.Follower && broadcasterId !== undefined;
  }

  private followAgain(): void {
    if (!this.viewer.isTeacher && this.leader !== undefined && !this.isLed)
      this.room.setViewMode(ViewMode.Follower);
  }

  private get camera(): CameraStateRecord {
    const { size } = this;
    if (!size) return START;
    const kept = this.kept.get(this.path) ?? this.begin(size);
    const { view, shapes } = kept.shapes ? kept : this.keep(kept.view);
    return cameraFor(view, size, this.writtenSince(shapes));
  }

  /** A slide fills every board. A page of the board is seen at its own size. */
  private begin(size: Size): KeptView {
    const { ppt } = this.page;
    return this.keep(ppt ? viewOf(ppt, Infinity) : viewOf(size, START.scale));
  }

  private choose(): void {
    const { size, camera } = this;
    const { screen, cameraman } = this.main;
    // The board has got another size, and its camera isn't yet the one for it.
    if (!size || screen.width !== size.width || screen.height !== size.height) return;
    const { minScale, maxScale } = cameraman.cameraBorder;
    const { targetCamera: now } = screen;
    // A very small board shows a page smaller than hands may make it. They bring it back into their range.
    const zoom = now.scale / clamp(camera.scale, minScale, maxScale);
    const { view, shapes } = this.kept.get(this.path)!;
    this.keep(movedView(view, now, zoom, this.writtenSince(shapes)));
  }

  /** She goes on with what she was shown, which fills a larger board too. */
  private takeOver(): void {
    const { leader, size } = this;
    if (!size) return;
    const shown = leader === undefined ? undefined : this.room.applianceManager.getViewState(leader);
    if (shown?.width) {
      const part = shownPartOf(shown, this.page);
      this.keep(viewOf(part.all, Infinity, cameraShowing(part, size)));
    } else {
      const { targetCamera: camera } = this.main.screen;
      const seen = { width: size.width / camera.scale, height: size.height / camera.scale };
      this.keep(viewOf(seen, Infinity, camera));
    }
  }

  private keep(view: PageView): KeptView {
    const kept = { view, shapes: this.page.components };
    this.kept.set(this.path, kept);
    return kept;
  }

  /** Only by this user: what others write somewhere doesn't move her view. A selection's frame is no writing. */
  private writtenSince(shapes?: Page['components'], page = this.page): Rectangle | undefined {
    // Beside a slide there is nothing to keep in sight.
    if (!shapes || page.ppt || shapes === page.components) return undefined;
    const known = new Set(shapes);
    const author = this.room.applianceManager.getMemberIdWithUserId(this.viewer.userUuid);
    const isOwn = (shape: Page['components'][number]) =>
      'selectable' in shape && authorOf(shape.identifier) === author;
    return page.components
      .filter((shape) => !known.has(shape) && isOwn(shape))
      .reduce<Rectangle | undefined>((all, shape) => (all ? around(all, shape) : shape), undefined);
  }
}
